import { Component, computed, inject, input, signal } from '@angular/core';
import { switchMap } from 'rxjs';
import type { CalendarLink } from '../../../../../contract/calendar.ts';
import { ArtistApi } from '../../../core/api/artist-api.ts';
import { Mutation } from '../../../core/server-state/mutation.ts';
import { formatDateTime } from '../../../domain/dates/date-texts.ts';
import { msg, translate } from '../../../domain/translate.ts';
import { Button } from '../../../ui/button.ts';
import { Callout } from '../../../ui/callout.ts';
import { SheetTitle } from '../../../ui/sheet.ts';
import { Tr } from '../../../ui/tr.ts';
import { ArtistSettingsStore } from '../artist-settings-store.ts';
import { endedLinkText } from '../settings/availability-rows.ts';
import { SettingsDesk } from '../settings/settings-desk.ts';

/** Sheet for the linked Google Calendar: shows the last sync, syncs again and disconnects. */
@Component({
  selector: 'vl-settings-google',
  imports: [Button, Callout, SheetTitle, Tr],
  template: `
    <vl-sheet-title>Google Calendar</vl-sheet-title>
    <p class="vl-p-help">{{ googleLine() }}</p>
    <div class="vl-fields">
      @if (!link().ended && link().lastError; as error) {
        <p class="vl-warn-line">
          {{ 'L’ultima lettura non è andata: {error}' | tr: { error: (error | tr) } }}
        </p>
      }
      @if (isRead()) {
        <p class="line" role="status">{{ 'Fatto: il calendario è aggiornato.' | tr }}</p>
      }
      @if (sending.error(); as text) {
        <vl-callout layout="bar" alert>{{ text }}</vl-callout>
      }
      @if (link().ended) {
        <button type="button" vl-button="primary-md" block (click)="desk.linkGoogleAnew()">
          {{ 'Collega di nuovo' | tr }}
        </button>
      } @else {
        <button type="button" vl-button="primary-md" block [disabled]="sending.busy()" (click)="syncGoogle()">
          {{ 'Leggi adesso' | tr }}
        </button>
      }
      <button type="button" vl-button="danger-outline" [disabled]="sending.busy()" (click)="unlinkGoogle()">
        {{ 'Scollega' | tr }}
      </button>
    </div>
  `,
  styleUrl: './sheet-body.css',
})
export class GoogleCalendarSheet {
  readonly link = input.required<CalendarLink>();

  private readonly api = inject(ArtistApi);
  private readonly store = inject(ArtistSettingsStore);
  protected readonly desk = inject(SettingsDesk);
  protected readonly sending = new Mutation();
  protected readonly isRead = signal(false);
  protected readonly googleLine = computed(() => {
    const { ended, accountEmail: email, lastSyncAt } = this.link();
    if (ended) return endedLinkText(this.link(), this.desk.tz());
    const when = lastSyncAt && formatDateTime(lastSyncAt, this.desk.tz());
    return [
      email ? translate('Collegato come {email}.', { email }) : translate('Collegato.'),
      when && translate('Ultima lettura {when}.', { when }),
      googleSyncText(this.link()),
    ]
      .filter(Boolean)
      .join(' ');
  });

  protected syncGoogle(): void {
    this.isRead.set(false);
    this.sending.send(this.api.syncCalendar().pipe(switchMap(() => this.api.calendarLink())), {
      task: null,
      fallback: msg('Non riesco a leggere il calendario adesso. Riprova tra poco.'),
      stored: (link) => this.show(link),
      done: ({ connected }) => this.isRead.set(connected),
      // The reloaded link contains the reason.
      failed: () => this.store.refreshLink(),
    });
  }

  protected unlinkGoogle(): void {
    this.sending.send(this.api.disconnectCalendar(), {
      task: msg('scollegare Google Calendar'),
      fallback: msg('Non ho scollegato il calendario. Riprova.'),
      stored: (link) => this.show(link),
      done: () => this.desk.closeSheet(),
    });
  }

  private show(link: CalendarLink): void {
    this.store.setLink(link);
    this.desk.markSaved();
  }
}

/** Describes what is synced in which direction. */
export function googleSyncText({ pullBusy, pushEvents }: Pick<CalendarLink, 'pullBusy' | 'pushEvents'>) {
  if (pullBusy) {
    return pushEvents
      ? translate('Legge i tuoi impegni e ci scrive i tuoi appuntamenti.')
      : translate('Legge i tuoi impegni, ma non ci scrive i tuoi appuntamenti.');
  }
  return pushEvents
    ? translate('Ci scrive i tuoi appuntamenti, ma non legge i tuoi impegni.')
    : translate('Per ora non legge i tuoi impegni e non ci scrive niente.');
}
