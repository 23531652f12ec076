import { ErrorHandler, type Signal, computed, inject, signal } from '@angular/core';
import { type ObservableInput, from } from 'rxjs';
import { wordedFailure } from '../../../core/http.ts';

interface ChoiceOptions<T, A> {
  /** What the server holds. */
  readonly stored: () => T;
  readonly save: (value: T) => ObservableInput<A>;
  readonly saved: (answer: A) => void;
  /** What the person reads when saving fails and the server gives no reason. */
  readonly fallback: (value: T) => string;
}

/**
 * A choice that is saved as it is made and shows at once. One request at a time: a burst of taps sends the first
 * choice and then only the newest. When the newest fails, what the server holds is there again.
 */
export class SavedChoice<T, A> {
  private readonly options: ChoiceOptions<T, A>;
  private readonly faults = inject(ErrorHandler);
  private readonly wish = signal<{ readonly value: T } | null>(null);
  private readonly failure = signal<(() => string) | null>(null);
  private isSending = false;

  readonly value: Signal<T>;
  readonly error = computed(() => this.failure()?.() ?? null);

  constructor(options: ChoiceOptions<T, A>) {
    this.options = options;
    this.value = computed(() => {
      const wish = this.wish();
      return wish ? wish.value : options.stored();
    });
  }

  choose(value: T): void {
    this.failure.set(null);
    this.wish.set({ value });
    if (!this.isSending) this.send({ value });
  }

  private send({ value }: { readonly value: T }): void {
    this.isSending = true;
    from(this.options.save(value)).subscribe({
      next: (answer) => {
        this.options.saved(answer);
        this.settle(value, null);
      },
      error: (error: unknown) =>
        this.settle(value, wordedFailure(error, this.options.fallback(value), this.faults)),
    });
  }

  private settle(value: T, failure: (() => string) | null): void {
    this.isSending = false;
    const wish = this.wish();
    if (wish && wish.value !== value) return this.send(wish);
    this.wish.set(null);
    this.failure.set(failure);
  }
}
