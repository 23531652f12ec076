import { Component, computed, inject, input, output } from '@angular/core';
import { BUDGET_BANDS, TIMINGS } from '../../../domain/brief/brief-options.ts';
import { Button } from '../../../ui/button.ts';
import { OptionButton } from '../../../ui/option-buttons.ts';
import { OptionList, OptionRow } from '../../../ui/option-list.ts';
import { Tr } from '../../../ui/tr.ts';
import { uniqueId } from '../../../ui/unique-id.ts';
import { BriefStore } from '../brief-store.ts';
import { dayPartChips, weekdayChips } from '../timing-chips.ts';

/** Asks for budget and timing, in separate steps or in one. */
@Component({
  selector: 'vl-budget-timing',
  imports: [Button, OptionButton, OptionList, OptionRow, Tr],
  templateUrl: './budget-timing.html',
  styleUrl: './budget-timing.css',
})
export class BudgetTiming {
  readonly parts = input.required<'budget' | 'timing' | 'both'>();
  readonly later = output();

  protected readonly store = inject(BriefStore);
  protected readonly prefDays = computed(() => weekdayChips(this.store.answers().prefDays));
  protected readonly prefTimes = computed(() => dayPartChips(this.store.answers().prefTime));

  protected readonly budgets = BUDGET_BANDS;
  protected readonly timings = TIMINGS;
  protected readonly daysId = uniqueId('days');
  protected readonly timesId = uniqueId('times');
}
