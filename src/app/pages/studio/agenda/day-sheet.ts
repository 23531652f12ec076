import { Component, booleanAttribute, computed, input, linkedSignal, output } from '@angular/core';
import type { DateKey } from '../../../domain/day-keys.ts';
import { dateKeyLongLabel } from '../../../domain/studio-texts.ts';
import { translate } from '../../../domain/translate.ts';
import { Button } from '../../../ui/button.ts';
import { FieldLabel } from '../../../ui/field-label.ts';
import { Sheet, SheetContent, SheetTitle } from '../../../ui/sheet.ts';
import { TextInput } from '../../../ui/text-input.ts';
import { Tr } from '../../../ui/tr.ts';
import { isAgendaDay } from './days.ts';

/** Leads to any day, also one that has passed. */
@Component({
  selector: 'vl-agenda-day-sheet',
  imports: [Button, FieldLabel, Sheet, SheetContent, SheetTitle, TextInput, Tr],
  template: `
    <vl-sheet [open]="open()" (closed)="closed.emit()">
      <ng-template vlSheetContent>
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
      </ng-template>
    </vl-sheet>
  `,
})
export class AgendaDaySheet {
  readonly open = input(false, { transform: booleanAttribute });
  readonly day = input.required<DateKey>();
  readonly pick = output<DateKey>();
  readonly closed = output();

  /** Each opening begins with the day that is shown. */
  private readonly opening = computed(() => (this.open() ? this.day() : ''));
  protected readonly value = linkedSignal(() => this.opening());
  protected readonly touched = linkedSignal({ source: this.opening, computation: () => false });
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
