import { Component, computed, inject, input, signal, viewChild } from '@angular/core';
import { RouterLink } from '@angular/router';
import type { UnavailablePeriod } from '../../../../../contract/calendar.ts';
import { PERIOD_NOTE_MAX } from '../../../../../contract/limits.ts';
import type { ArtistSettings } from '../../../../../contract/settings.ts';
import { ArtistApi } from '../../../core/api/artist-api.ts';
import { Mutation } from '../../../core/server-state/mutation.ts';
import { leftOutside } from '../../../domain/bookings/left-outside.ts';
import { changedFields } from '../../../domain/changes.ts';
import { msg } from '../../../domain/translate.ts';
import { Button } from '../../../ui/button.ts';
import { Callout } from '../../../ui/callout.ts';
import { FieldLabel } from '../../../ui/field-label.ts';
import { formState } from '../../../ui/form-state.ts';
import { ListGroup, ListRow } from '../../../ui/list-row.ts';
import { SheetTitle } from '../../../ui/sheet.ts';
import { TextInput } from '../../../ui/text-input.ts';
import { Tr } from '../../../ui/tr.ts';
import type { OutsideAppointmentRow } from '../hours/outside-appointments.ts';
import { patch } from '../settings/intents.ts';
import { SettingsDesk } from '../settings/settings-desk.ts';
import { BookedDays } from './booked-days.ts';
import { DayRange, rangeProblem } from './day-range.ts';

/** Sheet for a period in which nobody can book the artist. */
@Component({
  selector: 'vl-settings-time-off',
  imports: [
    BookedDays,
    Button,
    Callout,
    DayRange,
    FieldLabel,
    ListGroup,
    ListRow,
    RouterLink,
    SheetTitle,
    TextInput,
    Tr,
  ],
  template: `
    @if (left(); as rows) {
      <vl-sheet-title>{{ leftOutside(rows.length) }}</vl-sheet-title>
      <p class="vl-p-help">
        {{ 'I clienti contano ancora su di te: apri ogni appuntamento per spostarlo o annullarlo.' | tr }}
      </p>
      <div class="vl-fields">
        <vl-list-group>
          @for (row of rows; track row.id) {
            <a
              vl-list-row
              chevron
              routerLink="/artista/calendario"
              [queryParams]="{ giorno: row.day, vista: 'giorno', appuntamento: row.id }"
              [label]="row.who"
              [value]="row.when"
              [noBorder]="$last"
            ></a>
          }
        </vl-list-group>
      </div>
    } @else {
      <vl-sheet-title>{{ 'Giorni non disponibili' | tr }}</vl-sheet-title>
      <p class="vl-p-help">
        {{
          'Ferie, fiere, giorni per te: in quel periodo nessuno può prenotarti e il calendario lo mostra bloccato.'
            | tr
        }}
      </p>
      <form class="vl-fields" novalidate (submit)="savePeriod($event)">
        <vl-settings-day-range [(from)]="from" [(to)]="to" [problem]="problem()" />
        <div>
          <label vl-field-label for="period-note" [suffix]="'· facoltativa' | tr">{{ 'Nota' | tr }}</label>
          <input
            #field
            vl-input
            id="period-note"
            [maxLength]="noteMax"
            [placeholder]="'Ferie' | tr"
            [value]="note()"
            (input)="note.set(field.value)"
          />
        </div>
        <vl-settings-booked-days [periods]="problem() ? [] : [[from(), to()]]" />
        @if (sending.error(); as text) {
          <vl-callout layout="bar" alert>{{ text }}</vl-callout>
        }
        <button type="submit" vl-button="primary-md" block [disabled]="!!problem() || sending.busy()">
          {{ sending.busy() ? ('Un attimo…' | tr) : ('Salva il periodo' | tr) }}
        </button>
        @if (editingPeriod(); as period) {
          <button
            type="button"
            vl-button="danger-outline"
            [disabled]="sending.busy()"
            (click)="removePeriod(period)"
          >
            {{ 'Togli il periodo' | tr }}
          </button>
        }
      </form>
    }
  `,
  styleUrl: './sheet-body.css',
})
export class TimeOffSheet {
  readonly settings = input.required<ArtistSettings>();
  readonly itemId = input<string>();

  private readonly api = inject(ArtistApi);
  private readonly desk = inject(SettingsDesk);
  protected readonly sending = new Mutation();
  protected readonly editingPeriod = formState(
    () => this.settings().availability.unavailable.find(({ id }) => id === this.itemId()) ?? null,
  );
  protected readonly from = formState(() => this.editingPeriod()?.startsOn ?? '');
  protected readonly to = formState(() => this.editingPeriod()?.endsOn ?? '');
  protected readonly note = formState(() => this.editingPeriod()?.note ?? '');
  protected readonly problem = computed(() => rangeProblem(this.from(), this.to()));
  protected readonly noteMax = PERIOD_NOTE_MAX;
  private readonly booked = viewChild(BookedDays);
  /** Appointments in the period that has just been saved. The sheet then lists them. */
  protected readonly left = signal<readonly OutsideAppointmentRow[] | null>(null);
  protected readonly leftOutside = leftOutside;

  protected savePeriod(event: Event): void {
    event.preventDefault();
    if (this.problem() || this.sending.busy()) return;
    const old = this.editingPeriod();
    const period = { startsOn: this.from(), endsOn: this.to(), note: this.note().trim() };
    const request = old
      ? this.api.updateUnavailableDays(old.id, changedFields({ ...old, note: old.note ?? '' }, period))
      : this.api.addUnavailableDays(period);
    this.sending.send(request, {
      task: msg('salvare i giorni di assenza'),
      fallback: msg('Non ho salvato il periodo. Riprova.'),
      stored: (saved) => this.show((periods) => [...periods.filter(({ id }) => id !== saved.id), saved]),
      done: () => {
        const booked = this.booked()?.rows() ?? [];
        if (booked.length) this.left.set(booked);
        else this.desk.closeSheet();
      },
    });
  }

  protected removePeriod({ id }: UnavailablePeriod): void {
    this.sending.send(this.api.removeUnavailableDays(id), {
      task: msg('togliere i giorni di assenza'),
      fallback: msg('Non ho tolto il periodo. Riprova.'),
      stored: () => this.show((periods) => periods.filter((period) => period.id !== id)),
      done: () => this.desk.closeSheet(),
    });
  }

  private show(change: (periods: readonly UnavailablePeriod[]) => UnavailablePeriod[]): void {
    this.desk.markSaved((settings) => {
      const unavailable = change(settings.availability.unavailable).sort((one, other) =>
        one.startsOn.localeCompare(other.startsOn),
      );
      return patch('availability', { unavailable })(settings);
    });
  }
}
