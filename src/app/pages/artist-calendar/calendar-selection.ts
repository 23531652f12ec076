import { Location } from '@angular/common';
import { Injectable, computed, inject, signal } from '@angular/core';
import { Router } from '@angular/router';
import { NOTE_NAVIGATION } from '../../core/navigation/note-navigation.ts';
import { addMonthsToKey, isDateKey } from '../../domain/calendar-days.ts';
import { type DateKey, addDaysToKey } from '../../domain/day-keys.ts';
import { CalendarTime } from './calendar-time.ts';
import { CALENDAR_VIEWS, type CalendarView, calendarTitle, viewWindow } from './days/window.ts';

/** What the address says of the selection. */
interface CalendarQuery {
  readonly giorno?: string;
  readonly vista?: string;
}

const FIRST_VIEW = '3-giorni';

/** The day that the artist looks at, and how many around it. Both stand in the address too. */
@Injectable()
export class CalendarSelection {
  private readonly time = inject(CalendarTime);
  private readonly router = inject(Router);
  private readonly location = inject(Location);
  private readonly picked = signal<DateKey | null>(null);
  private readonly shownView = signal<CalendarView>(FIRST_VIEW);
  private noted: CalendarQuery = {};

  readonly view = this.shownView.asReadonly();
  /** Today, for as long as nobody picks another day. */
  readonly selected = computed(() => this.picked() ?? this.time.today());
  readonly shown = computed(() => this.daysAround(this.selected()), { equal: sameList });
  readonly title = computed(() => calendarTitle(this.view(), this.shown(), this.selected()));

  /** What was picked here comes back from the address, maybe later than the next pick: that says nothing new. */
  follow(query: CalendarQuery): void {
    const { giorno, vista } = query;
    if (giorno === this.noted.giorno && vista === this.noted.vista) return;
    this.noted = query;
    this.picked.set(giorno && isDateKey(giorno) ? giorno : null);
    this.shownView.set(CALENDAR_VIEWS.find(({ value }) => value === vista)?.value ?? FIRST_VIEW);
  }

  pick(day: DateKey, view = this.view()): Promise<boolean> {
    this.picked.set(day === this.time.today() ? null : day);
    return this.show(view);
  }

  /** Answers once the address says so. */
  show(view: CalendarView): Promise<boolean> {
    this.shownView.set(view);
    this.noted = { giorno: this.picked() ?? undefined, vista: view };
    return this.router.navigate([], {
      // What the address asks to open would lead back to its own day, and open again for whoever comes back.
      queryParams: { ...this.noted, slot: null, appuntamento: null },
      queryParamsHandling: 'merge',
      replaceUrl: true,
      // Sheets that were closed have left their steps in the history: they are still counted.
      state: this.location.getState() as object,
      info: NOTE_NAVIGATION,
    });
  }

  /** What is shown with a day, in this view. */
  daysAround(day: DateKey): DateKey[] {
    return viewWindow(this.view(), day);
  }

  shift(unit: 'week' | 'month', step: 1 | -1): void {
    const day = this.selected();
    this.pick(unit === 'week' ? addDaysToKey(day, 7 * step) : addMonthsToKey(day, step));
  }
}

export function sameList<T>(one: readonly T[], other: readonly T[]): boolean {
  return one.length === other.length && one.every((value, place) => value === other[place]);
}
