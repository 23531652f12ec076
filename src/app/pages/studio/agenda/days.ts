/** The days that the agenda can show, and the navigation between them. */
import type { HoursRule } from '../../../../../contract/shared.ts';
import type { OpeningHours } from '../../../domain/bookings/booking-options.ts';
import { dayNumberText, isDateKey, noonOfKey, weekOf } from '../../../domain/dates/calendar-days.ts';
import { formatDayMonth } from '../../../domain/dates/date-texts.ts';
import {
  DAY_MIN,
  type DateKey,
  type Instant,
  addDaysToKey,
  daysBetweenKeys,
  minutesOfDay,
  parseDateKey,
  toDateKey,
} from '../../../domain/dates/day-keys.ts';

export type AgendaView = 'giorno' | 'settimana';

export function isAgendaDay(text: string | null | undefined): text is DateKey {
  return typeof text === 'string' && isDateKey(text) && text >= '2000' && text < '2101';
}

/** The day from the URL, or today if that is missing or invalid. */
export function agendaDay(query: string | undefined, today: DateKey): DateKey {
  return isAgendaDay(query) ? query : today;
}

/** Value for the URL. Null for today, which is the default. */
export function dayQueryValue(day: DateKey, today: DateKey): DateKey | null {
  return day === today ? null : day;
}

export const mondayOf = (day: DateKey): DateKey => weekOf(day)[0];

export const viewStep = (view: AgendaView): number => (view === 'settimana' ? 7 : 1);

export function isOnToday(view: AgendaView, day: DateKey, today: DateKey): boolean {
  return view === 'settimana' ? mondayOf(day) === mondayOf(today) : day === today;
}

/** "21 – 27 DIC", "28 DIC – 3 GEN" */
export function weekRangeLabel(monday: DateKey): string {
  const sunday = addDaysToKey(monday, 6);
  const label = (day: DateKey) => formatDayMonth(noonOfKey(day), 'UTC', true);
  const isOneMonth = monday.slice(0, 7) === sunday.slice(0, 7);
  const first = isOneMonth ? dayNumberText(parseDateKey(monday).day) : label(monday);
  return `${first} – ${label(sunday)}`;
}

/** The studio's opening hours on this weekday. Null if it is closed. */
export function openingHoursOf(rules: readonly HoursRule[] | null, weekday: number): OpeningHours | null {
  const rule = rules?.find((each) => each.weekday === weekday);
  return rule && rule.endMin > rule.startMin ? { openMin: rule.startMin, closeMin: rule.endMin } : null;
}

/** A studio without any opening hours never counts as closed. */
export function isClosedOn(rules: readonly HoursRule[] | null, weekday: number): boolean {
  return Boolean(rules?.length) && !openingHoursOf(rules, weekday);
}

/** Minutes since the day's midnight, by the clock. Negative for earlier days, 1440 or more for later ones. */
export function minuteOffsetInDay(instant: Instant, day: DateKey, zone: string): number {
  return daysBetweenKeys(day, toDateKey(zone, instant)) * DAY_MIN + minutesOfDay(zone, instant);
}
