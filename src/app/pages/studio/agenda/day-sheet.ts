import { Component, computed, input, output, signal } from '@angular/core';
import type { DateKey } from '../../../domain/dates/day-keys.ts';
import { dateKeyLongLabel } from '../../../domain/studios/studio-texts.ts';
import { translate } from '../../../domain/translate.ts';
import { Button } from '../../../ui/button.ts';
import { FieldLabel } from '../../../ui/field-label.ts';
import { formState } from '../../../ui/form-state.ts';
import { Sheet, SheetTitle } from '../../../ui/sheet.ts';
import { TextInput } from '../../../ui/text-input.ts';
import { Tr } from '../../../ui/tr.ts';
import { isAgendaDay } from './days.ts';

/** Lets the user open any day in the agenda, including past ones. */
@Component({
  selector: 'vl-agenda-day-sheet',
  imports: [Button, FieldLabel, Sheet, SheetTitle, TextInput, Tr],
  template: `
    <vl-sheet (closed)="closed.emit()">
      <vl-sheet-title>{{ 'Vai a un giorno' | tr }}</vl-sheet-title>
      <form class="vl-fields" novalidate (submit)="go($event)">
        <div>
          <label vl-field-label for="agenda-day">{{ 'Giorno' | tr }}</label>
          <input
            #field
            vl-input
            type="date"
            id="agenda-day"
            [value]="value()"
            [invalid]="invalid()"
            [attr.aria-describedby]="invalid() ? 'agenda-day-problem' : null"
            (input)="value.set(field.value)"
            (blur)="touched.set(true)"
            (keydown.enter)="go($event)"
          />
          @if (invalid()) {
            <p class="vl-problem" id="agenda-day-problem">
              {{ 'Scrivi il giorno per intero: giorno, mese e anno.' | tr }}
            </p>
          }
        </div>
        <button type="submit" vl-button block disabledLook="d2" [disabled]="!isDay()">{{ cta() }}</button>
      </form>
    </vl-sheet>
  `,
})
export class AgendaDaySheet {
  /** The day shown in the agenda. */
  readonly day = input.required<DateKey>();
  readonly pick = output<DateKey>();
  readonly closed = output();

  protected readonly value = formState(() => this.day());
  protected readonly touched = signal(false);
  protected readonly isDay = computed(() => isAgendaDay(this.value()));
  protected readonly invalid = computed(() => this.touched() && !this.isDay());
  protected readonly cta = computed(() =>
    this.isDay()
      ? translate('Mostra {day}', { day: dateKeyLongLabel(this.value()) })
      : translate('Scegli un giorno'),
  );

  protected go(event: Event): void {
    event.preventDefault();
    if (this.isDay()) this.pick.emit(this.value());
    else this.touched.set(true);
  }
}
