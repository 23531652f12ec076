import { ElementRef, inject } from '@angular/core';

/**
 * Keeps clicks from everybody while `blocked` holds: the page's handlers, router links and forms. The control
 * itself stays focusable. Call it while the widget is created, so that this listener comes first.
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
