const AUTOSAVE_DELAY_MS = 600;

/** Saves shortly after the last change, and never runs two saves at once. */
export class Autosave<T> {
  private readonly isDue: () => boolean;
  private readonly save: () => Promise<T | null>;
  private timer?: ReturnType<typeof setTimeout>;
  private running: Promise<unknown> | null = null;

  /** `save` must never reject. It resolves to null if nothing was saved. */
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

  /** Resolves once no save is running. */
  async idle(): Promise<void> {
    while (this.running) await this.running;
  }

  /** Saves pending changes now, after any save that is already running. */
  flush(): Promise<T | null> {
    this.cancel();
    return this.inTurn(async () => (this.isDue() ? this.save() : null));
  }

  /** Runs other work that mustn't overlap with a save. */
  async inTurn<R>(work: () => Promise<R>): Promise<R> {
    // Don't use `idle` here: several waiting callers would all continue before the first of them sets
    // `running`.
    while (this.running) await this.running;
    const result = work().finally(() => (this.running = null));
    this.running = result.catch(() => undefined);
    return result;
  }
}
