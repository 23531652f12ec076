import { DestroyRef, ErrorHandler, computed, effect, inject, signal, untracked } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { type ObservableInput, type Subscription, from } from 'rxjs';
import { isMissingError, isUnansweredError, wordedFailure } from './http.ts';
import { timeToAskAgain } from './keep-fresh.ts';
import { Outdated } from './outdated.ts';
import { SENDER_LEFT } from './session/auth.ts';

/** What was read on an earlier visit (`LastShown`). */
export interface Remembered<T> {
  last(): T | undefined;
  /** Takes the answer to what is asked now. */
  keeper(): (answer: T) => void;
}

type ReadingState = 'loading' | 'ready' | 'missing' | 'error';

/**
 * What a page shows of the server. `request` is asked again whenever a signal that it reads has changed, and only
 * the newest answer counts; null asks for nothing. Created while its page is being created.
 */
export class Reading<T> {
  private readonly request: () => ObservableInput<T> | null;
  private readonly fallback: string;
  private readonly errors = inject(ErrorHandler);
  private readonly held = signal<T | null>(null);
  private readonly stage = signal<ReadingState>('loading');
  private readonly asking = signal(false);
  private readonly failure = signal<(() => string) | null>(null);
  private readonly life = inject(DestroyRef);
  private readonly remembered?: Remembered<T>;
  private running?: Subscription;
  /** Since somebody last answered. */
  private repeats = 0;

  /** Null until it is there. */
  readonly value = this.held.asReadonly();
  /** `missing`: there is no such record, or it isn't for this person. */
  readonly state = this.stage.asReadonly();
  /** Also while what is shown is being renewed. */
  readonly busy = this.asking.asReadonly();
  /** Why it isn't there, in the language that is shown now. */
  readonly error = computed(() => this.failure()?.() ?? null);

  /**
   * `fallback` is what the person reads when reading fails and the server gives no reason. What is remembered stands there
   * at once for whoever comes back.
   */
  constructor(request: () => ObservableInput<T> | null, fallback: string, remembered?: Remembered<T>) {
    this.request = request;
    this.fallback = fallback;
    this.remembered = remembered;
    this.life.onDestroy(() => this.running?.unsubscribe());
    inject(Outdated)
      .pipe(takeUntilDestroyed())
      .subscribe(() => this.refresh());
    effect(() => {
      const source = request();
      untracked(() => {
        const last = remembered?.last();
        this.held.set(last ?? null);
        if (last !== undefined) this.stage.set('ready');
        this.ask(source, last !== undefined);
      });
    });
  }

  /** Asks again, and says so. */
  load(): void {
    this.ask(untracked(this.request));
  }

  /**
   * Asks again while what is shown stays, also when that fails: only what is gone goes. When nobody answers, it asks until
   * somebody does.
   */
  refresh(): void {
    this.ask(untracked(this.request), this.stage() === 'ready');
  }

  /** Takes a newer record than any that was asked for: the answer to what the page has just sent. */
  set(value: T): void {
    this.running?.unsubscribe();
    this.repeats = 0;
    this.asking.set(false);
    this.held.set(value);
    this.stage.set('ready');
  }

  update(change: (value: T) => T): void {
    const value = this.held();
    if (value === null) return;
    this.held.set(change(value));
    // An answer that is on its way may not know of the change.
    if (untracked(this.asking)) this.refresh();
  }

  private ask(source: ObservableInput<T> | null, quiet = false): void {
    // What was sent before the page was left may ask for it still.
    if (this.life.destroyed) return;
    this.running?.unsubscribe();
    if (!quiet) this.stage.set('loading');
    this.failure.set(null);
    this.asking.set(source !== null);
    if (source === null) return;
    const keep = this.remembered?.keeper();
    this.running = from(source).subscribe({
      next: (value) => {
        keep?.(value);
        this.set(value);
      },
      error: (error: unknown) => {
        // Somebody has signed out, maybe in another tab: whoever is there now may read it, too.
        if (error === SENDER_LEFT) return this.ask(untracked(this.request), quiet);
        this.asking.set(false);
        const words = wordedFailure(error, this.fallback, this.errors);
        const isGone = isMissingError(error);
        if (quiet && !isGone) {
          // What is shown may be from before the person's own change.
          if (isUnansweredError(error))
            this.running = timeToAskAgain(this.repeats++).subscribe(() => this.refresh());
          return;
        }
        if (isGone) this.held.set(null);
        this.failure.set(words);
        this.stage.set(isGone ? 'missing' : 'error');
      },
    });
  }
}
