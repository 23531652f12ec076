import { ElementRef, inject } from '@angular/core';

/**
 * Suppresses clicks on the host element while `blocked` returns true, also for router links and forms. The element
 * stays focusable. Call this in the constructor, so that its listener runs first.
 */
export function swallowClicks(blocked: () => boolean): void {
  const host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  host.addEventListener(
    'click',
    (event) => {
      if (!blocked()) return;
      event.preventDefault();
      event.stopImmediatePropagation();
    },
    { capture: true },
  );
}
