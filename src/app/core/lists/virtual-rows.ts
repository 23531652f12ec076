import { NgTemplateOutlet } from '@angular/common';
import {
  Component,
  DestroyRef,
  ElementRef,
  TemplateRef,
  afterNextRender,
  contentChild,
  inject,
  input,
  linkedSignal,
} from '@angular/core';
import { ScrollService } from '../navigation/scroll.ts';

/** Distance from the visible area within which rows are rendered. */
const REACH = '1200px';

/**
 * Virtual scrolling for long lists of rows, because hundreds of rendered rows make every change slow on a
 * phone. Split the list with `chunkRows` and put each group into one of these. It renders its rows only
 * while they are near the visible area, and otherwise keeps their space free.
 */
@Component({
  selector: 'vl-virtual-rows',
  imports: [NgTemplateOutlet],
  template: `
    @if (inReach()) {
      <ng-container [ngTemplateOutlet]="rows()" />
    }
  `,
  styles: ':host { display: block }',
  host: { '[style.height.px]': 'inReach() ? null : height()' },
})
export class VirtualRows {
  readonly count = input.required<number>();
  /** Estimated height of a row in pixels, until the rows have been rendered. */
  readonly rowHeight = input(88);
  /** Renders the rows at once. Set it on the first group. */
  readonly first = input(false);

  protected readonly rows = contentChild.required(TemplateRef);
  protected readonly inReach = linkedSignal(() => this.first());
  protected readonly height = linkedSignal(() => this.count() * this.rowHeight());

  constructor() {
    const host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    const scroll = inject(ScrollService);
    const destroyRef = inject(DestroyRef);
    afterNextRender(() => {
      if (typeof IntersectionObserver === 'undefined') {
        this.inReach.set(true);
        return;
      }
      const observer = new IntersectionObserver(
        (entries) => {
          const isNear = entries.at(-1)?.isIntersecting ?? true;
          if (!isNear && this.inReach()) this.height.set(host.offsetHeight);
          // Keep the rows while one of them has the focus, however far the page is scrolled.
          this.inReach.set(isNear || host.matches(':focus-within'));
        },
        { root: host.closest('dialog') ?? scroll.container(), rootMargin: `${REACH} 0px` },
      );
      observer.observe(host);
      destroyRef.onDestroy(() => observer.disconnect());
    });
  }
}

/** Splits a long list into groups for `vl-virtual-rows`, each about one screen high. */
export function chunkRows<T>(rows: readonly T[], size = 10): T[][] {
  const count = Math.ceil(rows.length / size);
  return Array.from({ length: count }, (_, index) => rows.slice(index * size, (index + 1) * size));
}
