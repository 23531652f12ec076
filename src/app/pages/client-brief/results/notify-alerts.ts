import { inject, Injectable, signal } from '@angular/core';
import { firstValueFrom } from 'rxjs';
import { DiscoverApi } from '../../../core/api/discover-api.ts';
import { errorText } from '../../../core/http.ts';
import { PushService } from '../../../core/native/push.ts';
import { AuthService } from '../../../core/session/auth.ts';
import { translate } from '../../../domain/translate.ts';
import { ShortOffer } from '../../../ui/short-offer.ts';
import { ALERT_FAILED_TEXT, type NotifyTarget } from './books-notify-sheet.ts';
import { notifyUndoLabel } from './results.ts';

/** An alert older than this was there before the tap. */
const ALERT_EXISTED_MS = 60_000;

interface NotifyUndo {
  readonly label: string;
  readonly alertId: string;
  readonly artistId: string;
  /** Taking it back only pauses it. */
  readonly existed: boolean;
}

interface NotifyError {
  readonly artistId: string;
  readonly text: string;
  readonly retry: () => void;
}

/** The alerts on artists' books that the client sets on one page. Provided by that page. */
@Injectable()
export class NotifyAlerts {
  private readonly api = inject(DiscoverApi);
  private readonly auth = inject(AuthService);
  private readonly push = inject(PushService);

  /** The artists who got one here. */
  readonly alerted = signal<ReadonlySet<string>>(new Set());
  /** The artist whose alert is being set. */
  readonly busy = signal<string | null>(null);
  /** The artist for whom a visitor without an account is asked for an address. */
  readonly asking = signal<NotifyTarget | null>(null);
  readonly error = signal<NotifyError | null>(null);
  readonly undoable = new ShortOffer<NotifyUndo>();

  async notify(artist: NotifyTarget): Promise<void> {
    if (this.busy() !== null) return;
    this.error.set(null);
    if (!this.auth.isAuthenticated()) {
      this.asking.set({ id: artist.id, name: artist.name });
      return;
    }
    this.busy.set(artist.id);
    try {
      const { id, createdAt } = await firstValueFrom(this.api.notifyWhenBooksOpen(artist.id));
      this.mark(artist.id);
      this.undoable.show({
        label: notifyUndoLabel(artist.name),
        alertId: id,
        artistId: artist.id,
        existed: Date.now() - Date.parse(createdAt) > ALERT_EXISTED_MS,
      });
      void this.push.enable();
    } catch (error) {
      const text = errorText(error, translate(ALERT_FAILED_TEXT));
      this.error.set({ artistId: artist.id, text, retry: () => void this.notify(artist) });
    } finally {
      this.busy.set(null);
    }
  }

  mark(artistId: string, isAlerted = true): void {
    const alerted = new Set(this.alerted());
    if (isAlerted) alerted.add(artistId);
    else alerted.delete(artistId);
    this.alerted.set(alerted);
  }

  async undo(taken = this.undoable.take()): Promise<void> {
    if (!taken) return;
    this.mark(taken.artistId, false);
    try {
      if (taken.existed) await firstValueFrom(this.api.setAlertActive(taken.alertId, false));
      else await firstValueFrom(this.api.deleteAlert(taken.alertId));
    } catch (error) {
      this.mark(taken.artistId);
      const text = errorText(error, translate('Non sono riuscito a togliere l’avviso. Lo trovi in Avvisi.'));
      const retry = () => {
        this.error.set(null);
        void this.undo(taken);
      };
      this.error.set({ artistId: taken.artistId, text, retry });
    }
  }
}
