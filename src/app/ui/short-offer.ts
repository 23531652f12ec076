import { DOCUMENT, DestroyRef, inject, signal } from '@angular/core';
import { UndoTime } from './undo-time.ts';

/**
 * Something that stands in the bar at the bottom for a moment, such as the offer to take back what was just
 * done. Created while its page is being created.
 */
export class ShortOffer<T extends object> {
  private readonly offer = signal<T | null>(null);
  readonly current = this.offer.asReadonly();
  private readonly document = inject(DOCUMENT);
  private readonly time = new UndoTime();

  constructor() {
    inject(DestroyRef).onDestroy(() => this.time.stop());
  }

  /** Replaces what stands there. */
  show(offer: T): void {
    this.offer.set(offer);
    this.time.start(this.document, () => this.offer.set(null));
  }

  /** It stays until the page shows or takes something else. */
  hold(): void {
    this.time.stop();
  }

  /** Takes the offer up; null when its time has run out. */
  take(): T | null {
    const offer = this.offer();
    this.time.stop();
    this.offer.set(null);
    return offer;
  }
}
