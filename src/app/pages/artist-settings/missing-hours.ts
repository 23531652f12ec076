import { Component, inject, output, signal } from '@angular/core';
import type { ScheduleBody } from '../../../../contract/calendar.ts';
import { ArtistApi } from '../../core/api/artist-api.ts';
import { Mutation } from '../../core/server-state/mutation.ts';
import { msg } from '../../domain/translate.ts';
import { Button } from '../../ui/button.ts';
import { Callout } from '../../ui/callout.ts';
import { Tr } from '../../ui/tr.ts';
import { ArtistSettingsStore } from './artist-settings-store.ts';
import { HoursSheet } from './hours/hours-sheet.ts';
import { withWeek } from './hours/week.ts';

/** Tells artists without working hours why no dates are free, and opens the sheet for setting them. */
@Component({
  selector: 'vl-missing-hours',
  imports: [Button, Callout, HoursSheet, Tr],
  template: `
    <vl-callout tone="warn">
      {{ 'Non hai ancora detto in che giorni lavori: per questo non trovo date libere.' | tr }}
      <button callout-action type="button" vl-button="link" aria-haspopup="dialog" (click)="open()">
        {{ 'Imposta giorni e orari' | tr }}
      </button>
    </vl-callout>
    @if (isOpen()) {
      <vl-impostazioni-hours-sheet
        [week]="[]"
        [busy]="sending.busy()"
        [error]="sending.error()"
        (save)="save($event)"
        (closed)="isOpen.set(false)"
      />
    }
  `,
})
export class MissingHours {
  readonly saved = output();

  private readonly api = inject(ArtistApi);
  private readonly settings = inject(ArtistSettingsStore);
  protected readonly isOpen = signal(false);
  protected readonly sending = new Mutation();

  protected open(): void {
    this.sending.clearError();
    this.isOpen.set(true);
  }

  /**
   * Saves without checking for appointments outside the new hours. There were no working hours before, so all
   * appointments were already outside them.
   */
  protected save(week: ScheduleBody): void {
    this.sending.send(this.api.setSchedule(week), {
      task: msg('salvare i tuoi orari'),
      fallback: msg('Non siamo riusciti a salvarlo. Controlla la connessione e riprova.'),
      stored: (rules) => this.settings.change((settings) => withWeek(settings, rules)),
      done: () => {
        this.isOpen.set(false);
        this.saved.emit();
      },
    });
  }
}
