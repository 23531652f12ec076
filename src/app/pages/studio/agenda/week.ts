/** The agenda's week: the strip of days, and the list of appointments. */
import type { HoursRule } from '../../../../../contract/shared.ts';
import type { AgendaEntry, CalendarColumn, StudioCalendar } from '../../../../../contract/studio-agenda.ts';
import { type OpeningHours, USUAL_HOURS } from '../../../domain/bookings/booking-options.ts';
import { dayAriaLabel, weekOf, weekdayLabel } from '../../../domain/dates/calendar-days.ts';
import { type DateKey, parseDateKey, toDateKey, weekdayOfKey } from '../../../domain/dates/day-keys.ts';
import { formatTimeRange } from '../../../domain/dates/times.ts';
import { joinParts } from '../../../domain/short-texts.ts';
import { dateKeyUpperLabel, stationShortName } from '../../../domain/studios/studio-texts.ts';
import { currentLocale, translate } from '../../../domain/translate.ts';
import type { StripDay } from '../../../ui/week-strip.ts';
import { type AgendaView, isClosedOn, minuteOffsetInDay, openingHoursOf } from './days.ts';
import type { AgendaFilters } from './filters.ts';
import { withoutGuestPrefix } from './grid.ts';

export interface AgendaWeekDay {
  readonly key: DateKey;
  readonly label: string;
  readonly today: boolean;
  readonly status: string;
  readonly aria: string;
  readonly rows: readonly {
    readonly id: string;
    readonly name: string;
    readonly sub: string;
    readonly time: string;
    readonly conflict: boolean;
  }[];
}

type DayMark = NonNullable<StripDay['mark']>;

/** The appointments that match the filters, sorted by start. */
export function agendaBookings(
  calendar: StudioCalendar | null,
  { memberId, stationId }: AgendaFilters,
): AgendaEntry[] {
  const entries = (calendar?.columns ?? [])
    .filter((column) => (memberId ?? column.memberId) === column.memberId)
    .flatMap((column) => column.entries)
    .filter((entry) => entry.kind === 'BOOKING' && (!stationId || entry.stationId === stationId));
  const locale = currentLocale();
  return [...new Map(entries.map((entry) => [entry.id, entry])).values()].sort((one, other) =>
    one.startsAt === other.startsAt
      ? one.artistName.localeCompare(other.artistName, locale)
      : one.startsAt < other.startsAt
        ? -1
        : 1,
  );
}

/** An appointment that lasts past midnight counts for both days. */
const isOnDay = ({ startsAt, endsAt }: AgendaEntry, day: DateKey, zone: string) =>
  toDateKey(zone, startsAt) <= day && day <= toDateKey(zone, Date.parse(endsAt) - 1);

/** Marks the days with appointments, and those with conflicts. */
export function agendaDayMarks(
  bookings: readonly AgendaEntry[],
  week: readonly DateKey[],
  zone: string,
): Map<DateKey, DayMark> {
  const marks = new Map<DateKey, DayMark>();
  for (const booking of bookings) {
    for (const day of week) {
      if (!isOnDay(booking, day, zone) || marks.get(day) === 'conflict') continue;
      marks.set(day, booking.conflict ? 'conflict' : 'busy');
    }
  }
  return marks;
}

export function agendaStrip(
  day: DateKey,
  view: AgendaView,
  today: DateKey,
  marks: ReadonlyMap<DateKey, DayMark>,
): StripDay[] {
  return weekOf(day).map((key) => {
    const mark = marks.get(key) ?? null;
    return {
      key,
      dow: weekdayLabel(weekdayOfKey(key)),
      n: parseDateKey(key).day,
      selected: key === day,
      inWindow: view === 'settimana' || key === day,
      today: key === today,
      mark,
      aria: markedDayLabel(dayAriaLabel(key), mark),
    };
  });
}

function markedDayLabel(day: string, mark: DayMark | null): string {
  if (mark === 'conflict') return translate('{day}: c’è un conflitto', { day });
  return mark ? translate('{day}: ci sono prenotazioni', { day }) : day;
}

export function agendaWeekList(
  bookings: readonly AgendaEntry[],
  people: StudioCalendar['columns'],
  week: readonly DateKey[],
  today: DateKey,
  zone: string,
  rules: readonly HoursRule[] | null,
): AgendaWeekDay[] {
  return week.map((key) => {
    const ofDay = bookings.filter((booking) => isOnDay(booking, key, zone));
    const weekday = weekdayOfKey(key);
    const hours = openingHoursOf(rules, weekday) ?? USUAL_HOURS;
    const isFull =
      people.length > 0 &&
      people.every(({ entries, off }) => isTaken([...entries, ...off], key, zone, hours));
    const isOff = people.length === 1 && isTaken(people[0].off, key, zone, hours);
    const status = statusText(ofDay.length, isClosedOn(rules, weekday), isFull, isOff);
    return {
      key,
      label: dateKeyUpperLabel(key),
      today: key === today,
      status,
      aria: translate('{day}, {status}: apri il giorno', { day: dayAriaLabel(key), status }),
      rows: ofDay.map(({ id, artistName, clientName, title, stationName, startsAt, endsAt, conflict }) => ({
        id,
        name: withoutGuestPrefix(artistName) || '—',
        sub: joinParts(clientName?.trim() || title?.trim(), stationShortName(stationName)),
        time: formatTimeRange(startsAt, endsAt, zone),
        conflict,
      })),
    };
  });
}

function statusText(count: number, isClosed: boolean, isFull: boolean, isOff: boolean): string {
  if (count) {
    return count === 1
      ? translate('{n} prenotazione', { n: count })
      : translate('{n} prenotazioni', { n: count });
  }
  if (isClosed) return translate('Chiuso');
  if (isOff) return translate('Non lavora');
  return isFull ? translate('Occupato') : translate('Libero');
}

/** Whether `times` leave no free time during the opening hours. */
function isTaken(
  times: CalendarColumn['off'],
  day: DateKey,
  zone: string,
  { openMin, closeMin }: OpeningHours,
): boolean {
  let until = openMin;
  for (const { startsAt, endsAt } of times.toSorted((one, other) =>
    one.startsAt < other.startsAt ? -1 : 1,
  )) {
    if (minuteOffsetInDay(startsAt, day, zone) > until) break;
    until = Math.max(until, minuteOffsetInDay(endsAt, day, zone));
  }
  return until >= closeMin;
}
