import { computed, signal } from '@angular/core';
import { selectAllLabel, selectAllOrNone, toggleId } from '../bulk-actions.ts';

/** The selection mode of a list, and the rows that are selected. */
export class Selection {
  private readonly all: () => readonly string[];
  private readonly isWhole: () => boolean;
  private readonly open = signal(false);
  private readonly chosen = signal<readonly string[]>([]);
  /** Counts the selections, so that an action started for an earlier selection doesn't change the current one. */
  private readonly count = signal(0);

  readonly isOpen = this.open.asReadonly();
  readonly ids = this.chosen.asReadonly();
  readonly turn = this.count.asReadonly();
  readonly has = computed(() => new Set(this.chosen()));
  readonly allLabel = computed(() => selectAllLabel(this.chosen(), this.isWhole() ? this.all() : []));

  /** `isWhole` returns whether all rows of the list are loaded. */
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

  /** Deselects rows that are no longer in the list. */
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
