import { computed, signal } from '@angular/core';
import { selectAllLabel, selectAllOrNone, toggleId } from '../bulk-actions.ts';

/** Which rows of a list are chosen, once somebody has begun to choose. */
export class Selection {
  private readonly all: () => readonly string[];
  private readonly isWhole: () => boolean;
  private readonly open = signal(false);
  private readonly chosen = signal<readonly string[]>([]);
  /** Counts selections, so that what was begun with one leaves the next one alone. */
  private readonly count = signal(0);

  readonly isOpen = this.open.asReadonly();
  readonly ids = this.chosen.asReadonly();
  readonly turn = this.count.asReadonly();
  readonly has = computed(() => new Set(this.chosen()));
  readonly allLabel = computed(() => selectAllLabel(this.chosen(), this.isWhole() ? this.all() : []));

  /** `isWhole`: the list has no more rows than these. */
  constructor(all: () => readonly string[], isWhole: () => boolean) {
    this.all = all;
    this.isWhole = isWhole;
  }

  start(...ids: string[]): void {
    this.count.update((count) => count + 1);
    this.open.set(true);
    this.chosen.set(ids);
  }

  toggle(id: string): void {
    this.chosen.update((ids) => toggleId(ids, id));
  }

  toggleEvery(): void {
    this.chosen.update((ids) => selectAllOrNone(ids, this.all()));
  }

  chooseEvery(): void {
    if (this.open()) this.chosen.set(this.all());
  }

  /** What has left the list meanwhile can't be chosen any more. */
  keepListed(): void {
    const listed = new Set(this.all());
    if (!this.chosen().every((id) => listed.has(id)))
      this.chosen.update((ids) => ids.filter((id) => listed.has(id)));
  }

  end(): void {
    this.open.set(false);
    this.chosen.set([]);
  }
}
