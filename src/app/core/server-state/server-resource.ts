import { DestroyRef, ErrorHandler, computed, effect, inject, signal, untracked } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { type ObservableInput, type Subscription, from } from 'rxjs';
import { msg } from '../../domain/translate.ts';
import { isMissingError, isNoResponseError, lazyErrorText } from '../http/http.ts';
import { USER_CHANGED } from '../session/auth.ts';
import { retryBackoff } from './polling.ts';
import { RefetchTrigger } from './refetch-trigger.ts';

/** The cached response of an earlier visit. See `ResponseCache`. */
export interface CachedResponse<T> {
  last(): T | undefined;
  /** Call it when the request is sent. Returns a function that caches the response. */
  keeper(): (answer: T) => void;
}

type ResourceState = 'loading' | 'ready' | 'missing' | 'error';

/**
 * Loads data for a page, and holds its loading and error state. To send changes, use `Mutation`.
 *
 * - `request` runs again whenever a signal that it reads changes. Only the latest response counts. If
 *   `request` returns null, nothing is loaded.
 * - The data is also reloaded when it may be outdated (see `RefetchTrigger`).
 *
 * Create it in an injection context, such as a field of the page.
 */
export class ServerResource<T> {
  private readonly request: () => ObservableInput<T> | null;
  private readonly fallback: string;
  private readonly errors = inject(ErrorHandler);
  private readonly held = signal<T | null>(null);
  private readonly stage = signal<ResourceState>('loading');
  private readonly asking = signal(false);
  private readonly failure = signal<(() => string) | null>(null);
  private readonly life = inject(DestroyRef);
  private readonly cached?: CachedResponse<T>;
  private running?: Subscription;
  /** Number of retries since the last response. */
  private repeats = 0;

  /** Null until loaded. */
  readonly value = this.held.asReadonly();
  /** `missing` if the record doesn't exist or the user has no access to it. */
  readonly state = this.stage.asReadonly();
  /** True during every request, including a refresh in the background. */
  readonly busy = this.asking.asReadonly();
  /** The error message, in the current language. */
  readonly error = computed(() => this.failure()?.() ?? null);

  /**
   * `fallback` is the error message if the server gives none. `cached` holds a response to show while loading.
   */
  constructor(
    request: () => ObservableInput<T> | null,
    fallback: string = msg('Controlla la connessione e riprova.'),
    cached?: CachedResponse<T>,
  ) {
    this.request = request;
    this.fallback = fallback;
    this.cached = cached;
    this.life.onDestroy(() => this.running?.unsubscribe());
    inject(RefetchTrigger)
      .pipe(takeUntilDestroyed())
      .subscribe(() => this.refresh());
    effect(() => {
      const source = request();
      untracked(() => {
        const last = cached?.last();
        this.held.set(last ?? null);
        if (last !== undefined) this.stage.set('ready');
        this.ask(source, last !== undefined);
      });
    });
  }

  /** Loads again and shows the loading state. */
  load(): void {
    this.ask(untracked(this.request));
  }

  /**
   * Reloads in the background. The current value stays visible even if this fails, unless the record is gone.
   * If there is no response, retries until there is one.
   */
  refresh(): void {
    this.ask(untracked(this.request), this.stage() === 'ready');
  }

  /** Sets the value that a write has returned. Cancels a request in progress, whose response may be older. */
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
    // A response in flight may not include the change.
    if (untracked(this.asking)) this.refresh();
  }

  private ask(source: ObservableInput<T> | null, quiet = false): void {
    // A write that ends after the page was left may still call this.
    if (this.life.destroyed) return;
    this.running?.unsubscribe();
    if (!quiet) this.stage.set('loading');
    this.failure.set(null);
    this.asking.set(source !== null);
    if (source === null) return;
    const keep = this.cached?.keeper();
    this.running = from(source).subscribe({
      next: (value) => {
        keep?.(value);
        this.set(value);
      },
      error: (error: unknown) => {
        // The user has signed out, maybe in another tab. Load again for the current user.
        if (error === USER_CHANGED) return this.ask(untracked(this.request), quiet);
        this.asking.set(false);
        const words = lazyErrorText(error, this.fallback, this.errors);
        const isGone = isMissingError(error);
        if (quiet && !isGone) {
          // Retry: the value on screen may not include the user's own last change.
          if (isNoResponseError(error))
            this.running = retryBackoff(this.repeats++).subscribe(() => this.refresh());
          return;
        }
        if (isGone) this.held.set(null);
        this.failure.set(words);
        this.stage.set(isGone ? 'missing' : 'error');
      },
    });
  }
}
