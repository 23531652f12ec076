import { DOCUMENT, DestroyRef, inject, signal } from '@angular/core';
import { UndoTimer } from './undo-timer.ts';

/** Something offered in the bottom bar for a short time, such as an undo. Must be created in an injection context. */
export class UndoBarState<T extends object> {
  private readonly offer = signal<T | null>(null);
  readonly current = this.offer.asReadonly();
  private readonly document = inject(DOCUMENT);
  private readonly time = new UndoTimer();
  private readonly expired: () => void;

  /** `expired` is called when the time is up. By default, the offer just disappears. */
  constructor(expired: () => void = () => this.take()) {
    this.expired = expired;
    inject(DestroyRef).onDestroy(() => this.time.stop());
  }

  /** Replaces the current offer, if any. */
  show(offer: T): void {
    this.offer.set(offer);
    this.time.start(this.document, this.expired);
  }

  /** Keeps the offer until the page replaces or takes it. */
  hold(): void {
    this.time.stop();
  }

  /** Returns the offer and removes it from the bar. Null if it has expired. */
  take(): T | null {
    const offer = this.offer();
    this.time.stop();
    this.offer.set(null);
    return offer;
  }
}
