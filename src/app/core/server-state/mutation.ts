import { DestroyRef, ErrorHandler, computed, inject, signal } from '@angular/core';
import { type ObservableInput, from } from 'rxjs';
import { type MessageParams, translate } from '../../domain/translate.ts';
import { GlobalErrors, type Task } from '../frame/global-errors.ts';
import { isNoResponseError, isOutdatedError, lazyErrorText, lazyMutationErrorText } from '../http/http.ts';
import { RefetchTrigger } from './refetch-trigger.ts';

interface MutationOptions<T, What> extends Pick<Task, 'values'> {
  /** For whoever has left the page. Null when it was only wanted there, so that nobody elsewhere needs to hear of it. */
  readonly task: Task['task'] | null;
  /** Which one it is, on a page that can send several things. */
  readonly what?: What;
  /** What the person reads when it fails and the server gives no reason. */
  readonly fallback: string;
  /** For what other pages hold: runs even when this one has been left meanwhile. */
  readonly stored?: (answer: T) => void;
  readonly done?: (answer: T) => void;
  /** Words of its own for this failure, or none to keep the usual ones. */
  readonly failed?: (error: unknown) => (() => string) | void;
}

/**
 * What a page or a sheet sends: one thing at a time, and why the last one didn't arrive. What has begun is never
 * cancelled, and the frame says when it fails after the page was left. Created while its page is being created.
 */
export class Mutation<What = true> {
  private readonly errors = inject(ErrorHandler);
  private readonly life = inject(DestroyRef);
  private readonly missed = inject(GlobalErrors);
  private readonly refetch = inject(RefetchTrigger);
  private readonly running = signal<What | true | null>(null);
  private readonly failure = signal<(() => string) | null>(null);
  private readonly isUnanswered = signal(false);
  private readonly isRead: () => unknown;
  /** Goes up when the page turns to something else: answers to what was sent before don't concern it. */
  private turn = 0;

  /** What is being sent. */
  readonly what = this.running.asReadonly();
  readonly busy = computed(() => this.running() !== null);
  /** In the language that is shown now. */
  readonly error = computed(() => this.failure()?.() ?? null);

  /** Where only a sheet of the page shows `error`, `isRead` says whether it is open. */
  constructor(isRead: () => unknown = () => true) {
    this.isRead = isRead;
    this.life.onDestroy(() => this.turn++);
  }

  /** Does nothing while something else is being sent. */
  send<T>(request: ObservableInput<T>, options: MutationOptions<T, What>): void {
    if (this.busy()) return;
    const { what = true, task, values, fallback, stored, done, failed } = options;
    const turn = this.turn;
    const page = this.missed.url();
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
        // What only reads has changed nothing, though nobody answers.
        if (isOutdatedError(error) && (task || !isNoResponseError(error))) this.refetch.next();
        const isMissed = !this.isRead() || this.missed.isLeft(this.life);
        if (task && isMissed) this.missed.report({ task, values }, error, page);
        if (turn !== this.turn) return;
        this.running.set(null);
        this.isUnanswered.set(isNoResponseError(error));
        this.failure.set(words);
        const own = failed?.(error);
        if (own) this.failure.set(own);
      },
    });
  }

  /** What stands over `error`. Nothing does where no answer came: "Non salvato" may not be true. */
  heading(text: string): string {
    return this.isUnanswered() ? '' : text;
  }

  /** Says why nothing was sent. */
  setError(text: string, values?: MessageParams): void {
    this.isUnanswered.set(false);
    this.failure.set(() => translate(text, values));
  }

  clearError(): void {
    this.failure.set(null);
  }

  /** The page turns to something else. What is under way goes on without it. */
  reset(): void {
    this.turn++;
    this.running.set(null);
    this.failure.set(null);
  }
}
