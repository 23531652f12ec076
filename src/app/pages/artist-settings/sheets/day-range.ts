import { Component, computed, input, model } from '@angular/core';
import { PERIOD_MAX_DAYS } from '../../../../../contract/limits.ts';
import { isDateKey } from '../../../domain/dates/calendar-days.ts';
import { daysBetweenKeys, type DateKey } from '../../../domain/dates/day-keys.ts';
import { translate } from '../../../domain/translate.ts';
import { FieldLabel } from '../../../ui/field-label.ts';
import { TextInput } from '../../../ui/text-input.ts';
import { Tr } from '../../../ui/tr.ts';
import { uniqueId } from '../../../ui/unique-id.ts';

/**
 * Returns an error message, or an empty string for a valid period. If a day is missing, returns "missing",
 * which isn't shown as an error.
 */
export function rangeProblem(from: DateKey | '', to: DateKey | ''): string {
  if (!from || !to) return 'missing';
  // Also rejects years typed with two digits, which end up in the first century.
  if (!isDateKey(from) || !isDateKey(to)) return translate('Scegli un giorno dal calendario.');
  if (to < from) return translate('Il periodo finisce prima di cominciare: controlla le date.');
  return daysBetweenKeys(from, to) > PERIOD_MAX_DAYS ? translate('Al massimo un anno alla volta.') : '';
}

/** Date fields for the first and the last day of a period. */
@Component({
  selector: 'vl-settings-day-range',
  imports: [FieldLabel, TextInput, Tr],
  template: `
    <div class="vl-pair">
      <div>
        <label vl-field-label [attr.for]="id + '-from'">{{ 'Dal' | tr }}</label>
        <input
          #first
          vl-input
          type="date"
          [id]="id + '-from'"
          [value]="from()"
          (input)="from.set(first.value)"
        />
      </div>
      <div>
        <label vl-field-label [attr.for]="id + '-to'">{{ 'Al' | tr }}</label>
        <input
          #last
          vl-input
          type="date"
          [id]="id + '-to'"
          [min]="from()"
          [value]="to()"
          [invalid]="!!message()"
          [attr.aria-describedby]="message() ? id + '-p' : null"
          (input)="to.set(last.value)"
        />
      </div>
    </div>
    @if (message(); as text) {
      <p class="vl-problem" role="alert" [id]="id + '-p'">{{ text }}</p>
    }
  `,
})
export class DayRange {
  readonly from = model<DateKey | ''>('');
  readonly to = model<DateKey | ''>('');
  readonly problem = input('');

  protected readonly id = uniqueId('days');
  protected readonly message = computed(() => (this.problem() === 'missing' ? '' : this.problem()));
}
