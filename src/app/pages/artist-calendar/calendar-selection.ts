import { Location } from '@angular/common';
import { Injectable, computed, inject, signal } from '@angular/core';
import { Router } from '@angular/router';
import { URL_SYNC_NAVIGATION } from '../../core/navigation/url-sync.ts';
import { addMonthsToKey, isDateKey } from '../../domain/dates/calendar-days.ts';
import { type DateKey, addDaysToKey } from '../../domain/dates/day-keys.ts';
import { CalendarTime } from './calendar-time.ts';
import { CALENDAR_VIEWS, type CalendarView, calendarTitle, viewWindow } from './days/calendar-views.ts';

/** Query parameters for the selected day and the view. */
interface CalendarQuery {
  readonly giorno?: string;
  readonly vista?: string;
}

const FIRST_VIEW = '3-giorni';

/** The selected day and the calendar view, both mirrored in the URL. */
@Injectable()
export class CalendarSelection {
  private readonly time = inject(CalendarTime);
  private readonly router = inject(Router);
  private readonly location = inject(Location);
  private readonly picked = signal<DateKey | null>(null);
  private readonly shownView = signal<CalendarView>(FIRST_VIEW);
  private noted: CalendarQuery = {};

  readonly view = this.shownView.asReadonly();
  /** Today, unless the artist has picked another day. */
  readonly selected = computed(() => this.picked() ?? this.time.today());
  readonly shown = computed(() => this.daysAround(this.selected()), { equal: sameList });
  readonly title = computed(() => calendarTitle(this.view(), this.shown(), this.selected()));

  /** Applies the day and the view from the URL, unless this class has just written them there itself. */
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

  /** Changes the view, and resolves once the URL is updated. */
  show(view: CalendarView): Promise<boolean> {
    this.shownView.set(view);
    this.noted = { giorno: this.picked() ?? undefined, vista: view };
    return this.router.navigate([], {
      // Remove `slot` and `appuntamento`. Otherwise they would reopen their sheet when the user comes back to
      // this page.
      queryParams: { ...this.noted, slot: null, appuntamento: null },
      queryParamsHandling: 'merge',
      replaceUrl: true,
      // Keep the history state, which counts the entries that this page has added, for example for sheets.
      state: this.location.getState() as object,
      info: URL_SYNC_NAVIGATION,
    });
  }

  /** The days that are visible in the current view when `day` is selected. */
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
