import { DestroyRef, ErrorHandler, inject, signal } from '@angular/core';
import { type ObservableInput, defer } from 'rxjs';
import { UndoBarState } from '../../ui/undo-bar-state.ts';
import { GlobalErrors, type Task } from '../frame/global-errors.ts';
import { isOutdatedError, lazyMutationErrorText } from '../http/http.ts';
import { UnloadQueue } from '../http/unload-queue.ts';
import { AuthService } from '../session/auth.ts';
import { RefetchTrigger } from './refetch-trigger.ts';

/** An action that the page already shows as done, but that the user can still undo. */
interface DeferredAction extends Task {
  /** Text of the undo bar. */
  readonly label: string;
  readonly request: () => ObservableInput<unknown>;
  /**
   * Makes the page show its actual data again, for example a hidden row. Called when the user undoes the
   * action, and also after its request has succeeded or failed.
   */
  readonly undo: () => void;
  /** Error message if the server gives none. */
  readonly fallback: string;
  /**
   * Shows the error on the page. Not called if the user has left the page, because the app frame shows the
   * error then.
   */
  readonly failed: (reason: () => string, error: unknown) => void;
}

/**
 * Delays an action, such as a deletion, so that the user can undo it. Sends it when the time limit is up (see
 * `UndoBarState`), when the next action is held, or when the page is left or closed. Create it in an injection
 * context, such as a field of the page.
 */
export class DeferredMutation {
  private readonly auth = inject(AuthService);
  private readonly errors = inject(ErrorHandler);
  private readonly life = inject(DestroyRef);
  private readonly globalErrors = inject(GlobalErrors);
  private readonly refetch = inject(RefetchTrigger);
  private readonly held = new UndoBarState<DeferredAction & { readonly page: string }>(() => this.flush());
  readonly pending = this.held.current;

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
    this.held.show({ ...action, request: () => request, page: this.globalErrors.url() });
  }

  undo(): void {
    this.held.take()?.undo();
  }

  flush(): void {
    const action = this.held.take();
    if (!action) return;
    defer(action.request).subscribe({
      next: () => action.undo(),
      error: (error: unknown) => {
        const { failed, undo, page } = action;
        const reason = lazyMutationErrorText(error, action, this.errors);
        undo();
        if (isOutdatedError(error)) this.refetch.next();
        if (this.globalErrors.isLeft(this.life)) this.globalErrors.report(action, error, page);
        else failed(reason, error);
      },
    });
  }
}

/** Ids of the rows that a page hides, because their deletion is in progress or can still be undone. */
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
