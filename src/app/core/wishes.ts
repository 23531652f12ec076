import { signal } from '@angular/core';
import { type ObservableInput, from } from 'rxjs';

interface WishOptions<A> {
  /** Takes what the server holds now. */
  readonly stored: (answer: A) => void;
  readonly failed: (error: unknown) => void;
}

/**
 * What a page shows before the server has it, such as a flipped switch. Several wishes for the same thing may be
 * under way and answered in any order: the newest one shows until it is answered, and only that one may complain.
 * When it fails, what the server took last is there again.
 */
export class Wishes<T> {
  private readonly shown = signal<ReadonlyMap<string, T>>(new Map());
  private readonly newest = new Map<string, number>();
  private readonly answered = new Map<string, number>();

  /** Nothing when the server's own record holds. */
  of(id: string): T | undefined {
    return this.shown().get(id);
  }

  send<A>(id: string, wish: T, request: ObservableInput<A>, { stored, failed }: WishOptions<A>): void {
    const turn = (this.newest.get(id) ?? 0) + 1;
    this.newest.set(id, turn);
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
        failed(error);
      },
    });
  }

  private fulfil(id: string): void {
    this.shown.update((shown) => new Map([...shown].filter(([other]) => other !== id)));
  }
}
