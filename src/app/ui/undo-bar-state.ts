import { DOCUMENT, DestroyRef, inject, signal } from '@angular/core';
import { UNDO_TIME } from '../../../contract/limits.ts';

const WINDOW_MS = 10_000;
/** Ends before `UNDO_TIME`, because the undo takes a while to reach the server. */
const LONGEST_MS = UNDO_TIME - 5_000;
const TICK_MS = 1_000;

/**
 * Matches while the user is in the undo bar. Focus on the bar itself only counts for keyboard users, because
 * it may have been set automatically.
 */
const IN_USE = 'vl-undo-bar:hover, vl-undo-bar:focus-visible, vl-undo-bar :focus';

/**
 * Something offered in the bottom bar for a short time, such as an undo. The time limit pauses while the user is in the
 * undo bar, but not indefinitely. Must be created in an injection context.
 */
export class UndoBarState<T extends object> {
  private readonly offer = signal<T | null>(null);
  readonly current = this.offer.asReadonly();
  private readonly document = inject(DOCUMENT);
  private readonly expired: () => void;
  private timer?: ReturnType<typeof setInterval>;

  /** `expired` is called when the time is up. By default, the offer just disappears. */
  constructor(expired: () => void = () => this.take()) {
    this.expired = expired;
    inject(DestroyRef).onDestroy(() => this.hold());
  }

  /** Replaces the current offer, if any. */
  show(offer: T): void {
    this.hold();
    this.offer.set(offer);
    let [left, longest] = [WINDOW_MS, LONGEST_MS];
    this.timer = setInterval(() => {
      longest -= TICK_MS;
      if (!this.document.querySelector(IN_USE)) left -= TICK_MS;
      if (left > 0 && longest > 0) return;
      this.hold();
      this.expired();
    }, TICK_MS);
  }

  /** Keeps the offer until the page replaces or takes it. */
  hold(): void {
    clearInterval(this.timer);
  }

  /** Returns the offer and removes it from the bar. Null if it has expired. */
  take(): T | null {
    const offer = this.offer();
    this.hold();
    this.offer.set(null);
    return offer;
  }
}
