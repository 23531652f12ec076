import { ErrorHandler, computed, inject, signal } from '@angular/core';
import { type ObservableInput, from } from 'rxjs';
import { wordedFailure } from './http.ts';

interface WishOptions<A> {
  /** Takes what the server holds now. */
  readonly stored: (answer: A) => void;
  /** What the person reads when it fails and the server gives no reason. */
  readonly fallback: string;
  /** Words of its own for this failure, or none to keep the usual ones. */
  readonly failed?: (error: unknown, reason: () => string) => (() => string) | void;
}

/**
 * What a page shows before the server has it, such as a flipped switch. Several wishes for the same thing may be
 * under way and answered in any order: the newest one shows until it is answered, and only that one may complain.
 * When it fails, what the server took last is there again. Created while its page is being created.
 */
export class Wishes<T> {
  private readonly errors = inject(ErrorHandler);
  private readonly failure = signal<(() => string) | null>(null);
  private readonly shown = signal<ReadonlyMap<string, T>>(new Map());
  private readonly newest = new Map<string, number>();
  private readonly answered = new Map<string, number>();

  /** Why the last one wasn't granted, in the language that is shown now. */
  readonly error = computed(() => this.failure()?.() ?? null);

  /** Nothing when the server's own record holds. */
  of(id: string): T | undefined {
    return this.shown().get(id);
  }

  send<A>(id: string, wish: T, request: ObservableInput<A>, options: WishOptions<A>): void {
    const { stored, fallback, failed } = options;
    const turn = (this.newest.get(id) ?? 0) + 1;
    this.newest.set(id, turn);
    this.failure.set(null);
    this.shown.update((shown) => new Map(shown).set(id, wish));
    const isNewest = () => this.newest.get(id) === turn;
    from(request).subscribe({
      next: (answer) => {
        if (turn > (this.answered.get(id) ?? 0)) {
          this.answered.set(id, turn);
          stored(answer);
        }
        if (isNewest()) this.fulfil(id);
      },
      error: (error: unknown) => {
        if (!isNewest()) return;
        this.fulfil(id);
        const reason = wordedFailure(error, fallback, this.errors);
        this.failure.set(failed?.(error, reason) ?? reason);
      },
    });
  }

  forgive(): void {
    this.failure.set(null);
  }

  private fulfil(id: string): void {
    this.shown.update((shown) => new Map([...shown].filter(([other]) => other !== id)));
  }
}
