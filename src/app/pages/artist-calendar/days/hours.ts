/** The artist's working hours, and the hours that the calendar grid shows. */
import type { CalendarDay, CalendarRange, DayHours } from '../../../../../contract/calendar.ts';
import { type OpeningHours, USUAL_HOURS } from '../../../domain/bookings/booking-options.ts';
import { DAY_MIN, type DateKey, weekdayOfKey } from '../../../domain/dates/day-keys.ts';
import { formatClockRange } from '../../../domain/dates/times.ts';
import { translate } from '../../../domain/translate.ts';
import type { CalendarItem } from './items.ts';

export interface HoursSource {
  readonly rules: CalendarRange['rules'];
  readonly days: ReadonlyMap<DateKey, CalendarDay>;
  /** Earliest start and latest end in the regular working week. */
  readonly week: DayHours | null;
}

/** Extends the range to full hours. Returns the usual hours if it is empty. */
function wholeHours(openMin: number, closeMin: number): OpeningHours {
  const hours = {
    openMin: Math.max(0, Math.floor(openMin / 60) * 60),
    closeMin: Math.min(DAY_MIN, Math.ceil(closeMin / 60) * 60),
  };
  return hours.closeMin > hours.openMin ? hours : USUAL_HOURS;
}

export function weekHoursOrDefault(week: DayHours | null): OpeningHours {
  return week ? wholeHours(week.startMin, week.endMin) : USUAL_HOURS;
}

/** Whether any working hours have been set yet. */
export function hasHoursInfo({ rules, days }: HoursSource): boolean {
  return rules.length > 0 || [...days.values()].some(({ hours }) => hours !== null);
}

/** Exact working hours on this day. Null on a day off. */
export function dayHours(key: DateKey, source: HoursSource): OpeningHours | null {
  if (!hasHoursInfo(source)) return weekHoursOrDefault(source.week);
  const loaded = source.days.get(key);
  const hours = loaded ? loaded.hours : source.rules.find(({ weekday }) => weekday === weekdayOfKey(key));
  return hours && hours.endMin > hours.startMin ? { openMin: hours.startMin, closeMin: hours.endMin } : null;
}

export function dayHoursOrWeek(key: DateKey, source: HoursSource): OpeningHours {
  return dayHours(key, source) ?? weekHoursOrDefault(source.week);
}

/**
 * Hours of the grid, from the earliest opening to the latest closing of these days. Appointments, blocked times
 * and open slots outside those hours extend them.
 */
export function gridHours(
  shown: readonly DateKey[],
  source: HoursSource,
  items: readonly CalendarItem[],
): OpeningHours {
  const open = shown.flatMap((key) => dayHours(key, source) ?? []);
  const own = items
    .filter(({ source, day, durationMin }) => WIDENING.has(source) && durationMin > 0 && shown.includes(day))
    .map(({ startMin, durationMin }) => ({ openMin: startMin, closeMin: startMin + durationMin }));
  const all = [...(open.length ? open : [weekHoursOrDefault(source.week)]), ...own];
  return wholeHours(
    Math.min(...all.map(({ openMin }) => openMin)),
    Math.max(...all.map(({ closeMin }) => closeMin)),
  );
}

const WIDENING = new Set<CalendarItem['source']>(['appointment', 'blocked', 'open']);

/** "Giornata 10:30 – 19:00" */
export function hoursLine(selected: DateKey, source: HoursSource): string {
  const hours = dayHours(selected, source);
  return hours
    ? translate('Giornata {hours}', { hours: formatClockRange(hours.openMin, hours.closeMin) })
    : translate('Giorno di chiusura');
}
