export interface SwitchOutcome {
  /** What the switch must show now. */
  readonly on: boolean;
  /** Why the flip was not saved. */
  readonly error?: unknown;
}

/**
 * Saves the flips of switches. Several flips of one switch can be under way at once and their answers come in
 * any order: only the newest may still change the switch or show an error.
 */
export class SwitchSaves {
  private readonly newest = new Map<string, number>();
  /** What the server last held, for the switches with a save under way. */
  private readonly stored = new Map<string, boolean>();

  /** Answers nothing when a newer flip of the same switch has taken over. */
  async save(id: string, value: boolean, send: () => Promise<boolean>): Promise<SwitchOutcome | null> {
    const number = (this.newest.get(id) ?? 0) + 1;
    this.newest.set(id, number);
    if (!this.stored.has(id)) this.stored.set(id, !value);
    const outcome = await this.send(id, send);
    if (this.newest.get(id) !== number) return null;
    this.stored.delete(id);
    return outcome;
  }

  private async send(id: string, send: () => Promise<boolean>): Promise<SwitchOutcome> {
    try {
      const on = await send();
      if (this.stored.has(id)) this.stored.set(id, on);
      return { on };
    } catch (error) {
      return { on: this.stored.get(id) ?? false, error };
    }
  }
}
