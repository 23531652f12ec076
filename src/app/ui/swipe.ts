/** Minimum horizontal distance of a swipe in pixels, and its minimum ratio to the vertical distance. */
const SWIPE_MIN_PX = 48;
const FLAT = 1.5;
/** Clicks within this time after a swipe are part of the swipe. */
const SWIPE_TAP_GUARD_MS = 400;

/** Distinguishes horizontal swipes from taps and scrolling. */
export class Swipe {
  private start: Pick<PointerEvent, 'pointerId' | 'clientX' | 'clientY'> | null = null;
  private swipedAt = -Infinity;

  begin({ pointerId, clientX, clientY }: PointerEvent): void {
    this.start = { pointerId, clientX, clientY };
  }

  forget(): void {
    this.start = null;
  }

  /** Returns 1 for a swipe to the left (forwards), -1 for one to the right (back), and 0 if it wasn't a swipe. */
  end({ pointerId, clientX, clientY }: PointerEvent): 1 | -1 | 0 {
    const { start } = this;
    this.forget();
    if (!start || start.pointerId !== pointerId) return 0;
    const [aside, along] = [clientX - start.clientX, clientY - start.clientY];
    if (Math.abs(aside) < SWIPE_MIN_PX || Math.abs(aside) < FLAT * Math.abs(along)) return 0;
    this.swipedAt = Date.now();
    return aside < 0 ? 1 : -1;
  }

  hasJustEnded(): boolean {
    return Date.now() - this.swipedAt < SWIPE_TAP_GUARD_MS;
  }
}
