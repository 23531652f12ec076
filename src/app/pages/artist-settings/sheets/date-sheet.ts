import { Component, computed, inject, input } from '@angular/core';
import type { ArtistSettings } from '../../../../../contract/settings.ts';
import { Button } from '../../../ui/button.ts';
import { FieldLabel } from '../../../ui/field-label.ts';
import { SheetTitle } from '../../../ui/sheet.ts';
import { TextInput } from '../../../ui/text-input.ts';
import { Tr } from '../../../ui/tr.ts';
import { formState } from '../../../ui/form-state.ts';
import { intentFor } from '../settings/settings-rows.ts';
import { SettingsDesk } from '../settings/settings-desk.ts';
import { dateFieldValue, dateIssue, dateMinKey, type BooksDate } from './books-date.ts';

/** Sheet for choosing the last day on which the books are open, or the day on which they reopen. */
@Component({
  selector: 'vl-settings-date',
  imports: [Button, FieldLabel, SheetTitle, TextInput, Tr],
  template: `
    <vl-sheet-title>
      {{ row() === 'until' ? ('Accetta richieste fino al' | tr) : ('Prossima apertura' | tr) }}
    </vl-sheet-title>
    <p class="vl-p-help">
      {{
        row() === 'until'
          ? ('L’ultimo giorno in cui chi ti cerca può mandarti un progetto: il giorno dopo i books si chiudono da soli.'
            | tr)
          : ('Il giorno in cui pensi di riaprire: il profilo lo mostra a chi ti cerca. I books non si riaprono da soli.'
            | tr)
      }}
    </p>
    <form class="vl-fields" novalidate (submit)="saveDate($event)">
      <div>
        <label vl-field-label for="books-date">{{ 'Giorno' | tr }}</label>
        <input
          #field
          vl-input
          type="date"
          id="books-date"
          [min]="earliest()"
          [value]="day()"
          [invalid]="!!issue()"
          [attr.aria-describedby]="issue() ? 'books-date-problem' : null"
          (input)="day.set(field.value)"
        />
        @if (issue(); as text) {
          <p class="vl-problem" role="alert" id="books-date-problem">{{ text }}</p>
        }
      </div>
      <button type="submit" vl-button="primary-md" block [disabled]="!dateReady()">
        {{ 'Salva la data' | tr }}
      </button>
    </form>
  `,
  styleUrl: './sheet-body.css',
})
export class DateSheet {
  readonly settings = input.required<ArtistSettings>();
  readonly row = input.required<BooksDate>();

  private readonly desk = inject(SettingsDesk);
  protected readonly day = formState(() => dateFieldValue(this.row(), this.settings(), this.desk.tz()));
  protected readonly earliest = computed(() => dateMinKey(this.row(), Date.now(), this.desk.tz()));
  protected readonly issue = computed(() => dateIssue(this.day(), this.earliest()));
  protected readonly dateReady = computed(() => this.day() !== '' && !this.issue());

  protected saveDate(event: Event): void {
    event.preventDefault();
    if (!this.dateReady()) return;
    const change = { kind: 'select', id: this.row(), value: this.day() } as const;
    const context = { s: this.settings(), link: null, tz: this.desk.tz() };
    const intent = intentFor(change, context);
    if (intent?.type === 'save') this.desk.save(intent);
    this.desk.closeSheet();
  }
}
