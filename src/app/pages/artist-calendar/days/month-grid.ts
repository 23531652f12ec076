import { Component, computed, inject } from '@angular/core';
import { weekdayLabel } from '../../../domain/dates/calendar-days.ts';
import { type DateKey, WEEKDAYS } from '../../../domain/dates/day-keys.ts';
import { Spinner } from '../../../ui/spinner.ts';
import { Swipe } from '../../../ui/swipe.ts';
import { Tr } from '../../../ui/tr.ts';
import { CalendarData } from '../calendar-data.ts';
import { CalendarItems } from '../calendar-items.ts';
import { CalendarSelection } from '../calendar-selection.ts';
import { CalendarLoadError } from './load-error.ts';
import { monthCells } from './month.ts';

/** The month view: a table of days, with up to three dots for the entries of each. */
@Component({
  selector: 'vl-cal-month',
  imports: [CalendarLoadError, Spinner, Tr],
  template: `
    <button
      type="button"
      class="step"
      [attr.aria-label]="'Mese precedente' | tr"
      (click)="selection.shift('month', -1)"
    >
      ‹
    </button>
    @for (day of weekdays; track day) {
      <span class="weekday" aria-hidden="true">{{ label(day) }}</span>
    }
    @if (data.calState() === 'error') {
      <vl-cal-load-error />
    } @else {
      @for (cell of cells(); track $index) {
        @if (cell) {
          <button
            type="button"
            class="day"
            [attr.aria-pressed]="cell.selected"
            [attr.aria-label]="cell.aria"
            (click)="choose(cell.key)"
          >
            {{ cell.n }}
            <span class="dots">
              @for (kind of cell.dots; track $index) {
                <i [attr.data-kind]="kind"></i>
              }
            </span>
          </button>
        } @else {
          <span class="day" aria-hidden="true"></span>
        }
      }
    }
    @if (data.calState() === 'loading') {
      <vl-spinner />
    }
    <button
      type="button"
      class="step is-next"
      [attr.aria-label]="'Mese successivo' | tr"
      (click)="selection.shift('month', 1)"
    >
      ›
    </button>
  `,
  styleUrls: ['./month-grid.css', '../../../ui/turn-buttons.css'],
  host: {
    '(pointerdown)': 'swipe.begin($event)',
    '(pointerup)': 'onSwipeEnd($event)',
    '(pointercancel)': 'swipe.forget()',
  },
})
export class MonthGrid {
  private readonly items = inject(CalendarItems);
  protected readonly data = inject(CalendarData);
  protected readonly selection = inject(CalendarSelection);
  protected readonly swipe = new Swipe();

  protected readonly weekdays = WEEKDAYS;
  protected readonly label = weekdayLabel;
  protected readonly cells = computed(() => monthCells(this.selection.selected(), this.items.byDay()));

  protected choose(day: DateKey): void {
    if (this.swipe.hasJustEnded()) return;
    this.selection.pick(day, 'giorno');
  }

  protected onSwipeEnd(event: PointerEvent): void {
    const step = this.swipe.end(event);
    if (step) this.selection.shift('month', step);
  }
}
