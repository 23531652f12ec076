import { DOCUMENT, DestroyRef, ErrorHandler, inject, signal } from '@angular/core';
import { type ObservableInput, defer } from 'rxjs';
import { UndoTimer } from '../../ui/undo-timer.ts';
import { GlobalErrors, type Task } from '../frame/global-errors.ts';
import { isOutdatedError, lazyMutationErrorText } from '../http/http.ts';
import { UnloadQueue } from '../http/unload-queue.ts';
import { AuthService } from '../session/auth.ts';
import { RefetchTrigger } from './refetch-trigger.ts';

/** Something that the page already shows as done, and that can still be taken back. */
export interface DeferredAction extends Task {
  /** What the undo bar says. */
  readonly label: string;
  readonly request: () => ObservableInput<unknown>;
  /** The page shows again what it holds: after an undo as after any answer. */
  readonly undo: () => void;
  /** What the person reads when it fails and the server gives no reason. */
  readonly fallback: string;
  /** Says why on the page. */
  readonly failed: (reason: () => string, error: unknown) => void;
}

/**
 * Sends an action only when nobody can take it back any more: when its time is up, when the next one begins,
 * when the page is left or closed. Created while its page is being created.
 */
export class DeferredMutation {
  private readonly auth = inject(AuthService);
  private readonly held = signal<DeferredAction | null>(null);
  readonly pending = this.held.asReadonly();
  private readonly document = inject(DOCUMENT);
  private readonly errors = inject(ErrorHandler);
  private readonly life = inject(DestroyRef);
  private readonly missed = inject(GlobalErrors);
  private readonly refetch = inject(RefetchTrigger);
  private readonly time = new UndoTimer();
  private page = '';

  constructor() {
    const forget = inject(UnloadQueue).add(() => this.flush());
    this.life.onDestroy(() => {
      forget();
      this.flush();
    });
  }

  hold(action: DeferredAction): void {
    this.flush();
    const request = defer(action.request).pipe(this.auth.whileSameUser());
    this.held.set({ ...action, request: () => request });
    this.page = this.missed.url();
    this.time.start(this.document, () => this.flush());
  }

  undo(): void {
    this.take()?.undo();
  }

  flush(): void {
    const action = this.take();
    if (!action) return;
    const { page } = this;
    defer(action.request).subscribe({
      next: () => action.undo(),
      error: (error: unknown) => {
        const { failed, undo } = action;
        const reason = lazyMutationErrorText(error, action, this.errors);
        undo();
        if (isOutdatedError(error)) this.refetch.next();
        if (this.missed.isLeft(this.life)) this.missed.report(action, error, page);
        else failed(reason, error);
      },
    });
  }

  private take(): DeferredAction | null {
    this.time.stop();
    const action = this.held();
    this.held.set(null);
    return action;
  }
}

/** Which rows a page leaves out: those that are being taken away, or will be unless somebody thinks better of it. */
export class HiddenRows {
  private readonly ids = signal<ReadonlySet<string>>(new Set());

  has(id: string): boolean {
    return this.ids().has(id);
  }

  hide(id: string): void {
    this.ids.update((ids) => new Set([...ids, id]));
  }

  show(id: string): void {
    this.ids.update((ids) => new Set([...ids].filter((other) => other !== id)));
  }
}
