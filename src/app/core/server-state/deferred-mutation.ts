import { DestroyRef, ErrorHandler, inject, signal } from '@angular/core';
import { type ObservableInput, defer } from 'rxjs';
import { withMember } from '../../domain/changes.ts';
import { UndoBarState } from '../../ui/undo-bar-state.ts';
import { GlobalErrors, type Task } from '../frame/global-errors.ts';
import { isOutdatedError, lazyMutationErrorText } from '../http/http.ts';
import { UnloadQueue } from '../http/unload-queue.ts';
import { AuthService } from '../session/auth.ts';
import { RefetchTrigger } from './refetch-trigger.ts';

/** An action that the page already shows as done, but that the user can still undo. */
interface DeferredAction extends Task {
  /** Id of the record that it changes. See `DeferredMutation.has`. */
  readonly id: string;
  /** Text of the undo bar. */
  readonly label: string;
  readonly request: () => ObservableInput<unknown>;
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
  private readonly ids = signal<readonly string[]>([]);
  readonly pending = this.held.current;

  constructor() {
    const unregister = inject(UnloadQueue).add(() => this.flush());
    this.life.onDestroy(() => {
      unregister();
      this.flush();
    });
  }

  /**
   * Whether an action on this record can still be undone, or its request is in progress. The page then shows the
   * action as done, for example by hiding a row.
   */
  has(id: string): boolean {
    return this.ids().includes(id);
  }

  hold(action: DeferredAction): void {
    this.flush();
    const request = defer(action.request).pipe(this.auth.whileSameUser());
    this.held.show({ ...action, request: () => request, page: this.globalErrors.url() });
    this.ids.update((ids) => withMember(ids, action.id, true));
  }

  undo(): void {
    const action = this.held.take();
    if (action) this.forget(action);
  }

  flush(): void {
    const action = this.held.take();
    if (!action) return;
    defer(action.request).subscribe({
      next: () => this.forget(action),
      error: (error: unknown) => {
        const { failed, page } = action;
        const reason = lazyMutationErrorText(error, action, this.errors);
        this.forget(action);
        if (isOutdatedError(error)) this.refetch.next();
        if (this.globalErrors.isLeft(this.life)) this.globalErrors.report(action, error, page);
        else failed(reason, error);
      },
    });
  }

  private forget({ id }: DeferredAction): void {
    this.ids.update((ids) => withMember(ids, id, false));
  }
}
