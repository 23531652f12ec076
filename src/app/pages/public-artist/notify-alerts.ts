import { ErrorHandler, Injectable, inject, signal } from '@angular/core';
import type { Observable } from 'rxjs';
import { DiscoverApi } from '../../core/api/discover-api.ts';
import { lazyMutationErrorText } from '../../core/http/http.ts';
import { PushService } from '../../core/native/push.ts';
import { Mutation } from '../../core/server-state/mutation.ts';
import { AuthService } from '../../core/session/auth.ts';
import { msg, translate } from '../../domain/translate.ts';
import { UndoBarState } from '../../ui/undo-bar-state.ts';

export interface NotifyTarget {
  /** Id or slug of the artist. With `design`, the id of the design. */
  readonly id: string;
  readonly name: string;
  /** Title of the flash design, if the alert is for a design that isn't available now. */
  readonly design?: string;
}

export const ALERT_FAILED_TEXT = msg('L’avviso non è partito. Controlla la connessione e riprova.');

/** An alert older than this already existed before the tap. */
const ALERT_EXISTED_MS = 60_000;

interface NotifyUndo {
  readonly label: string;
  readonly alertId: string;
  readonly targetId: string;
  /** The alert existed before this tap, so undo pauses it instead of deleting it. */
  readonly existed: boolean;
}

interface NotifyError {
  readonly targetId: string;
  readonly text: () => string;
  readonly retry: () => void;
}

/**
 * Sets alerts for when an artist opens the books or a design becomes available, with undo and errors. Each
 * page provides its own instance.
 */
@Injectable()
export class NotifyAlerts {
  private readonly api = inject(DiscoverApi);
  private readonly auth = inject(AuthService);
  private readonly push = inject(PushService);
  private readonly faults = inject(ErrorHandler);

  /** Ids of the artists and designs for which an alert was set on this page. */
  readonly alerted = signal<ReadonlySet<string>>(new Set());
  /** The request in progress, by the id of its artist or design. */
  readonly setting = new Mutation<string>();
  /** The alert for which a visitor without an account is being asked for an email address. */
  readonly asking = signal<NotifyTarget | null>(null);
  readonly error = signal<NotifyError | null>(null);
  readonly undoable = new UndoBarState<NotifyUndo>();

  notify(target: NotifyTarget): void {
    if (this.setting.busy()) return;
    this.error.set(null);
    if (!this.auth.isAuthenticated()) {
      this.asking.set(target);
      return;
    }
    const { id: targetId, name, design } = target;
    const request = design
      ? this.api.notifyWhenFlashAvailable(targetId)
      : this.api.notifyWhenBooksOpen(targetId);
    this.setting.send(request, {
      what: targetId,
      task: msg('salvare l’avviso'),
      fallback: ALERT_FAILED_TEXT,
      done: ({ id, createdAt }) => {
        this.mark(targetId);
        this.undoable.show({
          label: design
            ? translate('Ti avviso se «{title}» torna disponibile', { title: design })
            : translate('Ti avviso quando {artist} apre i books', { artist: name }),
          alertId: id,
          targetId,
          existed: !(Date.now() - Date.parse(createdAt) <= ALERT_EXISTED_MS),
        });
        void this.push.enable();
      },
      failed: () => {
        const text = () => this.setting.error() ?? '';
        this.error.set({ targetId, text, retry: () => this.notify(target) });
      },
    });
  }

  mark(targetId: string, isAlerted = true): void {
    const alerted = new Set(this.alerted());
    if (isAlerted) alerted.add(targetId);
    else alerted.delete(targetId);
    this.alerted.set(alerted);
  }

  undo(taken = this.undoable.take()): void {
    if (!taken) return;
    const { alertId, targetId, existed } = taken;
    this.mark(targetId, false);
    const request: Observable<unknown> = existed
      ? this.api.setAlertActive(alertId, false)
      : this.api.deleteAlert(alertId);
    request.subscribe({
      error: (error: unknown) => {
        this.mark(targetId);
        const undone = {
          task: msg('togliere l’avviso'),
          fallback: msg('Non sono riuscito a togliere l’avviso. Lo trovi in Avvisi.'),
        };
        const retry = () => {
          this.error.set(null);
          this.undo(taken);
        };
        this.error.set({
          targetId,
          text: lazyMutationErrorText(error, undone, this.faults),
          retry,
        });
      },
    });
  }
}
