import { DestroyRef, ErrorHandler, computed, inject, signal } from '@angular/core';
import type { Observable } from 'rxjs';
import { GlobalErrors, type Task } from '../frame/global-errors.ts';
import { isNoResponseError, isOutdatedError, lazyMutationErrorText } from '../http/http.ts';
import { UnloadQueue } from '../http/unload-queue.ts';
import { AuthService } from '../session/auth.ts';
import { RefetchTrigger } from './refetch-trigger.ts';

interface OptimisticUpdateOptions<A> extends Task {
  /** Takes what the server holds now. */
  readonly stored: (answer: A) => void;
  /** What the person reads when it fails and the server gives no reason. */
  readonly fallback: string;
  /** Words of its own for this refusal, or none to keep the usual ones. Without an answer, those hold. */
  readonly failed?: (error: unknown, reason: () => string) => (() => string) | void;
}

/**
 * What a page shows before the server has it, such as a flipped switch. The next wish for the same thing goes out after
 * the answer to the one before, and of several that came meanwhile only the newest: so the server ends with what is
 * shown, whatever its answers take. Only the newest may complain, and then what the server holds is there again:
 * the frame says so when the page has been left, and a page that is being closed sends the newest at once. Created
 * while its page is being created.
 */
export class OptimisticUpdates<T> {
  private readonly auth = inject(AuthService);
  private readonly errors = inject(ErrorHandler);
  private readonly life = inject(DestroyRef);
  private readonly missed = inject(GlobalErrors);
  private readonly refetch = inject(RefetchTrigger);
  private readonly failure = signal<(() => string) | null>(null);
  private readonly isUnanswered = signal(false);
  private readonly shown = signal<ReadonlyMap<string, T>>(new Map());
  /** What is being sent, each with the wish that follows it. */
  private readonly sending = new Map<string, (() => void) | null>();
  private readonly unload = inject(UnloadQueue);
  /** Each calls off what the page sends when it is closed. */
  private readonly lastWords = new Map<string, () => void>();
  private readonly isRead: () => unknown;

  /** Why the last one wasn't granted, in the language that is shown now. */
  readonly error = computed(() => this.failure()?.() ?? null);

  /** See `Mutation`. */
  constructor(isRead: () => unknown = () => true) {
    this.isRead = isRead;
  }

  /** Nothing when the server's own record holds. */
  of(id: string): T | undefined {
    return this.shown().get(id);
  }

  /** `request` goes out once it is subscribed to. */
  send<A>(id: string, wish: T, request: Observable<A>, options: OptimisticUpdateOptions<A>): void {
    const { task, values, stored, fallback, failed } = options;
    const own = request.pipe(this.auth.whileSameUser());
    this.failure.set(null);
    this.shown.update((shown) => new Map(shown).set(id, wish));
    const page = this.missed.url();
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
          const isMissed = !this.isRead() || this.missed.isLeft(this.life);
          if (isMissed) this.missed.report({ task, values }, error, page);
        },
      });
    if (this.sending.has(id)) {
      this.sending.set(id, send);
      return;
    }
    this.sending.set(id, null);
    send();
  }

  /** What stands over `error`: see `Mutation`. */
  heading(text: string): string {
    return this.isUnanswered() ? '' : text;
  }

  clearError(): void {
    this.failure.set(null);
  }

  /** Sends what was wished meanwhile. False when there is nothing: the server's own record holds again. */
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
