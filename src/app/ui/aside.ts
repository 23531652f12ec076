import { afterNextRender, DestroyRef, Directive, ElementRef, inject, signal } from '@angular/core';

/** A panel beside the page that stays in sight while the page scrolls, with its lower end when it is the taller one. */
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
