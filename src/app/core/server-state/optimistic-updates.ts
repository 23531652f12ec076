import { DestroyRef, ErrorHandler, computed, inject, signal } from '@angular/core';
import type { Observable } from 'rxjs';
import { GlobalErrors, type Task } from '../frame/global-errors.ts';
import { isNoResponseError, isOutdatedError, lazyMutationErrorText } from '../http/http.ts';
import { UnloadQueue } from '../http/unload-queue.ts';
import { AuthService } from '../session/auth.ts';
import { RefetchTrigger } from './refetch-trigger.ts';

interface OptimisticUpdateOptions<A> extends Task {
  /**
   * Called with each response. Update the page's data here, because the optimistic value is removed
   * afterwards.
   */
  readonly stored: (answer: A) => void;
  /** Error message if the server gives none. */
  readonly fallback: string;
  /**
   * Called if the latest change fails. Can return an error message that replaces the default one, `reason`.
   * If there was no response, the default is shown anyway.
   */
  readonly failed?: (error: unknown, reason: () => string) => (() => string) | void;
}

/**
 * Shows a change at once, such as a flipped switch, and saves it in the background. Every value that can
 * change has its own `id`.
 *
 * - Requests with the same `id` are sent one after the other. Of the changes made during a request, only the
 *   latest is sent next, so the server ends up with the value on screen.
 * - If the latest change fails, the page shows the server's value again, with an error. After the user has
 *   left the page, the app frame shows the error. Failures of earlier changes aren't shown.
 * - If the page is closed before the latest change is saved, that change is sent at once.
 *
 * Create it in an injection context, such as a field of the page.
 */
export class OptimisticUpdates<T> {
  private readonly auth = inject(AuthService);
  private readonly errors = inject(ErrorHandler);
  private readonly life = inject(DestroyRef);
  private readonly globalErrors = inject(GlobalErrors);
  private readonly refetch = inject(RefetchTrigger);
  private readonly failure = signal<(() => string) | null>(null);
  private readonly isUnanswered = signal(false);
  private readonly shown = signal<ReadonlyMap<string, T>>(new Map());
  /**
   * Ids with a request in progress. The value is a function that sends the next change, or null if there is
   * none.
   */
  private readonly sending = new Map<string, (() => void) | null>();
  private readonly unload = inject(UnloadQueue);
  /** Functions that remove the latest change from `UnloadQueue`, by id. */
  private readonly lastWords = new Map<string, () => void>();
  private readonly isRead: () => unknown;

  /** The last error message, in the current language. Null if there is none. */
  readonly error = computed(() => this.failure()?.() ?? null);

  /** For `isRead`, see the constructor of `Mutation`. */
  constructor(isRead: () => unknown = () => true) {
    this.isRead = isRead;
  }

  /**
   * Returns the unsaved value for this id. Undefined if there is none: the page then shows the server's
   * value.
   */
  of(id: string): T | undefined {
    return this.shown().get(id);
  }

  /**
   * Shows the value `wish` at once, and subscribes to `request` when earlier requests with the same `id` have
   * ended. The observable must be cold.
   */
  send<A>(id: string, wish: T, request: Observable<A>, options: OptimisticUpdateOptions<A>): void {
    const { task, values, stored, fallback, failed } = options;
    const own = request.pipe(this.auth.whileSameUser());
    this.failure.set(null);
    this.shown.update((shown) => new Map(shown).set(id, wish));
    const page = this.globalErrors.url();
    this.lastWords.get(id)?.();
    this.lastWords.set(
      id,
      this.unload.add(() => own.subscribe({ error: () => undefined })),
    );
    const send = () =>
      own.subscribe({
        next: (answer) => {
          stored(answer);
          this.goOn(id);
        },
        error: (error: unknown) => {
          if (isOutdatedError(error)) this.refetch.next();
          if (this.goOn(id)) return;
          const reason = lazyMutationErrorText(error, { task, values, fallback }, this.errors);
          const words = failed?.(error, reason) ?? reason;
          this.isUnanswered.set(isNoResponseError(error));
          this.failure.set(this.isUnanswered() ? reason : words);
          const isMissed = !this.isRead() || this.globalErrors.isLeft(this.life);
          if (isMissed) this.globalErrors.report({ task, values }, error, page);
        },
      });
    if (this.sending.has(id)) {
      this.sending.set(id, send);
      return;
    }
    this.sending.set(id, null);
    send();
  }

  /** See `Mutation.heading`. */
  heading(text: string): string {
    return this.isUnanswered() ? '' : text;
  }

  clearError(): void {
    this.failure.set(null);
  }

  /**
   * Sends the next change after a request has ended. If there is none, returns false, and the page shows the
   * server's value again.
   */
  private goOn(id: string): boolean {
    const next = this.sending.get(id);
    if (next) {
      this.sending.set(id, null);
      next();
      return true;
    }
    this.sending.delete(id);
    this.lastWords.get(id)?.();
    this.shown.update((shown) => new Map([...shown].filter(([other]) => other !== id)));
    return false;
  }
}
