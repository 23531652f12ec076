import { afterNextRender, DestroyRef, Directive, ElementRef, inject, signal } from '@angular/core';

/**
 * A side panel that stays in view as the page scrolls. A panel taller than the window sticks once its end is visible.
 */
@Directive({
  selector: '[vl-aside]',
  host: { class: 'vl-aside', '[style.--vl-aside-height.px]': 'height()' },
})
export class Aside {
  protected readonly height = signal(0);

  constructor() {
    const host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    const destroyed = inject(DestroyRef);
    afterNextRender(() => {
      if (typeof ResizeObserver === 'undefined') return;
      const observer = new ResizeObserver(() => this.height.set(host.offsetHeight));
      observer.observe(host);
      destroyed.onDestroy(() => observer.disconnect());
    });
  }
}
