/** How far a finger must have moved sideways, in pixels, and how much further than up or down. */
const SWIPE_MIN_PX = 48;
const FLAT = 1.5;
/** How long after a swipe a tap still belongs to it. */
const SWIPE_TAP_GUARD_MS = 400;

/** Tells a swipe to the side from a tap and from scrolling. */
export class Swipe {
  private start: Pick<PointerEvent, 'pointerId' | 'clientX' | 'clientY'> | null = null;
  private swipedAt = -Infinity;

  begin({ pointerId, clientX, clientY }: PointerEvent): void {
    this.start = { pointerId, clientX, clientY };
  }

  forget(): void {
    this.start = null;
  }

  /** 1 leads on (to the left), -1 back; 0 when it was no swipe. */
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
