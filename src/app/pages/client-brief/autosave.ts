const AUTOSAVE_DELAY_MS = 600;

/** Saves a while after the last change, and never twice at once. */
export class Autosave<T> {
  private readonly isDue: () => boolean;
  private readonly save: () => Promise<T | null>;
  private timer?: ReturnType<typeof setTimeout>;
  private running: Promise<unknown> | null = null;

  /** `save` never fails: it answers null when nothing was saved. */
  constructor(isDue: () => boolean, save: () => Promise<T | null>) {
    this.isDue = isDue;
    this.save = save;
  }

  schedule(delay = AUTOSAVE_DELAY_MS): void {
    this.cancel();
    this.timer = setTimeout(() => void this.flush(), delay);
  }

  cancel(): void {
    clearTimeout(this.timer);
  }

  /** Until no save is under way. */
  async idle(): Promise<void> {
    while (this.running) await this.running;
  }

  /** Saves now what is unsaved, after a save that is already under way. */
  flush(): Promise<T | null> {
    this.cancel();
    return this.inTurn(async () => (this.isDue() ? this.save() : null));
  }

  /** Does something else that no save may cross. */
  async inTurn<R>(work: () => Promise<R>): Promise<R> {
    // Not `idle`: it would let everybody who waited begin before any of them sees the others'.
    while (this.running) await this.running;
    const result = work().finally(() => (this.running = null));
    this.running = result.catch(() => undefined);
    return result;
  }
}
