import { DestroyRef, inject, signal } from '@angular/core';

export const UNDO_WINDOW_MS = 10_000;

/**
 * Something that stands in the bar at the bottom for a moment, such as the offer to take back what was just
 * done. Created while its page is being created.
 */
export class ShortOffer<T extends object> {
  private readonly offer = signal<T | null>(null);
  readonly current = this.offer.asReadonly();
  private timer?: ReturnType<typeof setTimeout>;

  constructor() {
    inject(DestroyRef).onDestroy(() => clearTimeout(this.timer));
  }

  /** Replaces what stands there. */
  show(offer: T): void {
    clearTimeout(this.timer);
    this.offer.set(offer);
    this.timer = setTimeout(() => this.offer.set(null), UNDO_WINDOW_MS);
  }

  /** It stays until the page shows or takes something else. */
  hold(): void {
    clearTimeout(this.timer);
  }

  /** Takes the offer up; null when its time has run out. */
  take(): T | null {
    const offer = this.offer();
    clearTimeout(this.timer);
    this.offer.set(null);
    return offer;
  }
}
