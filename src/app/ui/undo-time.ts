import { UNDO_TIME } from '../../../contract/limits.ts';

const WINDOW_MS = 10_000;
/** The server hears of an undo a little later. */
const LONGEST_MS = UNDO_TIME - 5_000;
const TICK_MS = 1_000;

/** The bar has the focus by itself when what was tapped is gone: without a keyboard, nobody stands on it yet. */
const IN_USE = 'vl-undo-bar:hover, vl-undo-bar:focus-visible, vl-undo-bar :focus';

/** How long something can be taken back. Time stands still for whoever is in the undo bar, but not for ever. */
export class UndoTime {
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
