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

/** Time limit for an undo. It pauses while the user is in the undo bar, but not indefinitely. */
export class UndoTimer {
  private timer?: ReturnType<typeof setInterval>;

  start(document: Document, end: () => void): void {
    this.stop();
    let [left, longest] = [WINDOW_MS, LONGEST_MS];
    this.timer = setInterval(() => {
      longest -= TICK_MS;
      if (!document.querySelector(IN_USE)) left -= TICK_MS;
      if (left > 0 && longest > 0) return;
      this.stop();
      end();
    }, TICK_MS);
  }

  stop(): void {
    clearInterval(this.timer);
  }
}
