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
import { ScrollService } from './navigation/scroll.ts';

/** How far outside of what is seen rows are drawn already. */
const REACH = '1200px';

/**
 * A few rows of a long list. They exist only while they are near what is seen, and their room is kept free in
 * between: with hundreds of them every change of the list would be slow on a phone.
 */
@Component({
  selector: 'vl-rows-in-reach',
  imports: [NgTemplateOutlet],
  template: `
    @if (inReach()) {
      <ng-container [ngTemplateOutlet]="rows()" />
    }
  `,
  styles: ':host { display: block }',
  host: { '[style.height.px]': 'inReach() ? null : height()' },
})
export class RowsInReach {
  readonly count = input.required<number>();
  /** About as high as one of them, until they have been seen. */
  readonly rowHeight = input(88);
  /** Drawn from the start, without waiting to be found in reach. */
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
          // Whoever stands on one of them stays there, however far the page is scrolled.
          this.inReach.set(isNear || host.matches(':focus-within'));
        },
        { root: host.closest('dialog') ?? scroll.container(), rootMargin: `${REACH} 0px` },
      );
      observer.observe(host);
      destroyRef.onDestroy(() => observer.disconnect());
    });
  }
}

/** A long list in pieces that are drawn together, about a screenful each. */
export function groupsInReach<T>(rows: readonly T[], size = 10): T[][] {
  const count = Math.ceil(rows.length / size);
  return Array.from({ length: count }, (_, index) => rows.slice(index * size, (index + 1) * size));
}
