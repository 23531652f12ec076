import { DestroyRef, ErrorHandler, computed, inject, signal } from '@angular/core';
import { type ObservableInput, from } from 'rxjs';
import { type MessageParams, translate } from '../../domain/translate.ts';
import { GlobalErrors, type Task } from '../frame/global-errors.ts';
import { isNoResponseError, isOutdatedError, lazyErrorText, lazyMutationErrorText } from '../http/http.ts';
import { RefetchTrigger } from './refetch-trigger.ts';

interface MutationOptions<T, What> extends Pick<Task, 'values'> {
  /**
   * The user's action (see `Task`). The app frame needs it to show an error after the user has left the page.
   * Null if that isn't necessary, as when loading data.
   */
  readonly task: Task['task'] | null;
  /** Identifies the request on a page that can send several, such as the id of a row. See `Mutation.what`. */
  readonly what?: What;
  /** Error message if the server gives none. */
  readonly fallback: string;
  /**
   * Called with the response, even if the user has left the page. For updating data that other pages share.
   */
  readonly stored?: (answer: T) => void;
  /** Called after `stored`, but only if the page is still open. */
  readonly done?: (answer: T) => void;
  /**
   * Called if the request fails while the page is still open. Can return an error message that replaces the
   * default one.
   */
  readonly failed?: (error: unknown) => (() => string) | void;
}

/**
 * Sends a page's write requests, and holds their pending and error state. To load a page's data, use
 * `ServerResource`.
 *
 * - Only one request is in progress at a time. `send` does nothing until it has ended, so a double tap is
 *   harmless.
 * - Requests are never cancelled. If one fails after the user has left the page, the app frame shows the
 *   error (see `GlobalErrors`).
 * - If an error means that the data on screen may be outdated, every `ServerResource` reloads (see
 *   `RefetchTrigger`).
 *
 * Create it in an injection context, such as a field of the page or sheet.
 */
export class Mutation<What = true> {
  private readonly errors = inject(ErrorHandler);
  private readonly life = inject(DestroyRef);
  private readonly globalErrors = inject(GlobalErrors);
  private readonly refetch = inject(RefetchTrigger);
  private readonly running = signal<What | true | null>(null);
  private readonly failure = signal<(() => string) | null>(null);
  private readonly isUnanswered = signal(false);
  private readonly isRead: () => unknown;
  /**
   * Incremented by `reset`, and when the page is destroyed. Earlier requests then no longer update the page.
   */
  private turn = 0;

  /** The `what` option of the request in progress, or `true` if it has none. Null if there is no request. */
  readonly what = this.running.asReadonly();
  readonly busy = computed(() => this.running() !== null);
  /** The last error message, in the current language. Null if there is none. */
  readonly error = computed(() => this.failure()?.() ?? null);

  /**
   * `isRead` tells whether the user can see `error`. Pass it if only a sheet shows the error: while the sheet
   * is closed, the app frame shows it instead.
   */
  constructor(isRead: () => unknown = () => true) {
    this.isRead = isRead;
    this.life.onDestroy(() => this.turn++);
  }

  /** Sends the request, unless another one is in progress. */
  send<T>(request: ObservableInput<T>, options: MutationOptions<T, What>): void {
    if (this.busy()) return;
    const { what = true, task, values, fallback, stored, done, failed } = options;
    const turn = this.turn;
    const page = this.globalErrors.url();
    this.running.set(what);
    this.failure.set(null);
    from(request).subscribe({
      next: (answer) => {
        const isStillHere = turn === this.turn;
        if (isStillHere) this.running.set(null);
        stored?.(answer);
        if (isStillHere) done?.(answer);
      },
      error: (error: unknown) => {
        const words = task
          ? lazyMutationErrorText(error, { task, values, fallback }, this.errors)
          : lazyErrorText(error, fallback, this.errors, values);
        // Requests without a `task` count as reads. They haven't changed anything, even if there was no
        // response.
        if (isOutdatedError(error) && (task || !isNoResponseError(error))) this.refetch.next();
        const isMissed = !this.isRead() || this.globalErrors.isLeft(this.life);
        if (task && isMissed) this.globalErrors.report({ task, values }, error, page);
        if (turn !== this.turn) return;
        this.running.set(null);
        this.isUnanswered.set(isNoResponseError(error));
        this.failure.set(words);
        const own = failed?.(error);
        if (own) this.failure.set(own);
      },
    });
  }

  /**
   * Returns the heading to show above `error`. Empty if there was no response: the request may have
   * succeeded, so "Non salvato" could be wrong.
   */
  heading(text: string): string {
    return this.isUnanswered() ? '' : text;
  }

  /** Shows an error that the page has detected itself, such as an empty field. */
  setError(text: string, values?: MessageParams): void {
    this.isUnanswered.set(false);
    this.failure.set(() => translate(text, values));
  }

  clearError(): void {
    this.failure.set(null);
  }

  /**
   * Clears the state when the page moves on to something else. A request in progress continues, but no longer
   * updates the page.
   */
  reset(): void {
    this.turn++;
    this.running.set(null);
    this.failure.set(null);
  }
}
