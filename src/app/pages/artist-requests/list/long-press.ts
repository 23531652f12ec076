import { DestroyRef, ElementRef, inject } from '@angular/core';

const HOLD_MS = 480;
/** How far a finger may move during a long press. */
const SLACK_PX = 10;

/**
 * Calls `onLongPress` when a pointer rests on the host element, and suppresses the click that follows.
 *
 * The listeners are added without Angular, so that scrolling a long list doesn't trigger change detection.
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
    // With a mouse or the keyboard, the browser's context menu opens as usual.
    if (!isTouch) return;
    event.preventDefault();
    // The phone has detected the long press before `HOLD_MS` was over.
    if (timer !== undefined && !isOff()) fire();
  });
  host.addEventListener(
    'click',
    (event) => {
      // `detail` is 0 for clicks by keyboard, which never end a long press.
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
