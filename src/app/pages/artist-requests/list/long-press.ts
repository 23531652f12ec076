import { DestroyRef, ElementRef, inject } from '@angular/core';

const HOLD_MS = 480;
/** A finger that rests still moves a little. */
const SLACK_PX = 10;

/**
 * Tells a pointer that rests on the widget being created from one that taps or scrolls. The click that follows
 * a long press reaches nobody.
 *
 * It listens past the framework: a finger that scrolls over a long list mustn't have it checked for changes.
 */
export function watchLongPress(isOff: () => boolean, onLongPress: () => void): void {
  const host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  let timer: ReturnType<typeof setTimeout> | undefined;
  let start = { x: 0, y: 0 };
  let isTouch = false;
  let swallowsClick = false;

  const cancel = () => {
    clearTimeout(timer);
    timer = undefined;
  };
  const fire = () => {
    cancel();
    swallowsClick = true;
    onLongPress();
  };

  host.addEventListener('pointerdown', ({ pointerType, button, clientX, clientY }) => {
    swallowsClick = false;
    isTouch = pointerType !== 'mouse';
    if (isOff() || (!isTouch && button !== 0)) return;
    start = { x: clientX, y: clientY };
    cancel();
    timer = setTimeout(fire, HOLD_MS);
  });
  host.addEventListener(
    'pointermove',
    ({ clientX, clientY }) => {
      if (timer === undefined) return;
      if (Math.max(Math.abs(clientX - start.x), Math.abs(clientY - start.y)) > SLACK_PX) cancel();
    },
    { passive: true },
  );
  for (const end of ['pointerup', 'pointercancel', 'pointerleave']) host.addEventListener(end, cancel);

  host.addEventListener('contextmenu', (event) => {
    // A mouse and the keyboard ask for the browser's menu.
    if (!isTouch) return;
    event.preventDefault();
    // The phone's own idea of a long press came first.
    if (timer !== undefined && !isOff()) fire();
  });
  host.addEventListener(
    'click',
    (event) => {
      // Only a pointer lets go of something: a click without one comes from the keyboard.
      const isRelease = swallowsClick && event.detail > 0;
      swallowsClick = false;
      if (!isRelease) return;
      event.preventDefault();
      event.stopImmediatePropagation();
    },
    { capture: true },
  );
  inject(DestroyRef).onDestroy(cancel);
}
