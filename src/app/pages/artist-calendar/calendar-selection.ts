import { Injectable, computed, inject, signal } from '@angular/core';
import { addMonthsToKey } from '../../domain/calendar-days.ts';
import { type DateKey, addDaysToKey } from '../../domain/day-keys.ts';
import { CalendarTime } from './calendar-time.ts';
import { type CalendarView, calendarTitle, viewWindow } from './days/window.ts';

/** The day that the artist looks at, and how many around it. */
@Injectable()
export class CalendarSelection {
  private readonly time = inject(CalendarTime);
  private readonly picked = signal<DateKey | null>(null);

  readonly view = signal<CalendarView>('3-giorni');
  /** Today, for as long as nobody picks another day. */
  readonly selected = computed(() => this.picked() ?? this.time.today());
  readonly shown = computed(() => viewWindow(this.view(), this.selected()), { equal: sameList });
  readonly title = computed(() => calendarTitle(this.view(), this.shown(), this.selected()));

  pick(day: DateKey): void {
    this.picked.set(day);
  }

  shift(unit: 'week' | 'month', step: 1 | -1): void {
    const day = this.selected();
    this.pick(unit === 'week' ? addDaysToKey(day, 7 * step) : addMonthsToKey(day, step));
  }
}

export function sameList<T>(one: readonly T[], other: readonly T[]): boolean {
  return one.length === other.length && one.every((value, place) => value === other[place]);
}
