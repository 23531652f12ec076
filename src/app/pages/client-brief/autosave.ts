const AUTOSAVE_DELAY_MS = 600;

/** Saves a while after the last change, and never twice at once. */
export class Autosave<T> {
  private readonly isDue: () => boolean;
  private readonly save: () => Promise<T | null>;
  private timer?: ReturnType<typeof setTimeout>;
  private running: Promise<T | null> | null = null;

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
  async flush(): Promise<T | null> {
    this.cancel();
    // Not `idle`: it would let everybody who waited begin a save before any of them sees the others'.
    while (this.running) await this.running;
    if (!this.isDue()) return null;
    this.running = this.save().finally(() => (this.running = null));
    return this.running;
  }
}
