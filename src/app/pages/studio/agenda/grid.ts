/** The agenda's table for one day, with rows of two hours and a column for each station or artist. */
import type { HoursRule } from '../../../../../contract/shared.ts';
import type { AgendaEntry, CalendarColumn, StudioCalendar } from '../../../../../contract/studio-agenda.ts';
import { USUAL_HOURS } from '../../../domain/bookings/booking-options.ts';
import { DAY_MIN, DEFAULT_TIME_ZONE, type DateKey, weekdayOfKey } from '../../../domain/dates/day-keys.ts';
import { formatMinutes, formatTimeRange } from '../../../domain/dates/times.ts';
import { firstWord, formatShortName } from '../../../domain/short-texts.ts';
import { stationShortName } from '../../../domain/studios/studio-texts.ts';
import { translate } from '../../../domain/translate.ts';
import { minuteOffsetInDay, openingHoursOf } from './days.ts';
import type { AgendaFilters } from './filters.ts';

const ROW_MIN = 120;

export interface AgendaGridColumn {
  readonly key: string;
  readonly head: string;
  readonly entries: readonly (Pick<AgendaEntry, 'id' | 'kind' | 'startsAt' | 'endsAt' | 'conflict'> & {
    readonly label: string;
    /** The client, if the label is the artist. */
    readonly client?: string;
  })[];
  /** Times at which the artist can't be booked. */
  readonly off: CalendarColumn['off'];
}

export interface AgendaCell {
  /** `taken` means that the time isn't available, although no appointment is shown. */
  readonly state: 'free' | 'booked' | 'taken' | 'conflict';
  readonly label: string;
  /** Client and time of an appointment, such as "Marta 11:00 – 14:00". */
  readonly detail?: string;
}

export interface AgendaGrid {
  readonly heads: readonly { readonly key: string; readonly label: string }[];
  readonly rows: readonly {
    readonly startMin: number;
    readonly time: string;
    readonly cells: readonly AgendaCell[];
  }[];
}

/** A busy time, in minutes from midnight. */
interface Interval {
  readonly start: number;
  readonly end: number;
  readonly label: string;
  readonly detail?: string;
  readonly conflict: boolean;
  /** True for busy time that isn't an appointment shown here. */
  readonly isBlock?: boolean;
}

// Columns

const isBooking = ({ kind }: AgendaEntry) => kind === 'BOOKING';

/** Turns "Guest · Yuki" into "Yuki". */
export const withoutGuestPrefix = (name: string): string => name.replace(/^Guest\s*·\s*/, '').trim();

/** Fields that reduce other artists' appointments to busy time when the agenda shows only one artist. */
const BLOCKED = { kind: 'BLOCK', conflict: false } as const;

const columnOf = ({ columns }: StudioCalendar, memberId: string | null) =>
  columns.find((each) => each.memberId === memberId);

function bookingIdsOf(calendar: StudioCalendar, memberId: string): Set<string> {
  return new Set(
    columnOf(calendar, memberId)
      ?.entries.filter(isBooking)
      .map(({ id }) => id),
  );
}

export function agendaColumns(
  calendar: StudioCalendar | null,
  { memberId, stationId }: AgendaFilters,
): AgendaGridColumn[] {
  if (!calendar) return [];
  if (!calendar.stationsEnabled)
    return artistColumns(calendar).filter(({ key }) => (memberId ?? key) === key);
  const own = memberId && bookingIdsOf(calendar, memberId);
  const artist = columnOf(calendar, memberId);
  return calendar.stationColumns
    .filter(({ station }) => (stationId ?? station.id) === station.id)
    .map(({ station, entries }) => ({
      key: station.id,
      head: stationShortName(station.name).toLocaleUpperCase('it'),
      // An artist who is busy can't be booked at any other station.
      entries: [...entries, ...(artist?.entries ?? []).filter((entry) => entry.stationId !== station.id)].map(
        (entry) => {
          const who = firstWord(withoutGuestPrefix(entry.artistName));
          const isHere = entry.stationId === station.id;
          if (own && !(isHere && own.has(entry.id))) {
            return { ...entry, ...BLOCKED, label: translate('Occupato') };
          }
          const client = firstWord(entry.clientName ?? entry.title);
          return { ...entry, client, label: who || (isBooking(entry) ? '—' : translate('Occupato')) };
        },
      ),
      off: artist?.off ?? [],
    }));
}

/** Columns for everyone who can be booked, and for others who still have appointments. */
function artistColumns({ columns }: StudioCalendar): AgendaGridColumn[] {
  const shown = columns.filter(({ bookable, entries }) => bookable || entries.some(isBooking));
  const heads = artistHeads(shown.map(({ name }) => name));
  return shown.map(({ memberId, entries, off }, place) => ({
    key: memberId,
    head: heads[place],
    entries: entries.map((entry) => ({
      ...entry,
      label: firstWord(entry.clientName ?? entry.title) || translate('Occupato'),
    })),
    off,
  }));
}

/** First names for the column headings. If two artists share one, the initial of the last name is added. */
export function artistHeads(names: readonly string[]): string[] {
  const firstNames = names.map((name) => firstWord(name).toLocaleLowerCase('it'));
  return names.map((name, place) => {
    const [firstName, ...others] = name.trim().split(/\s+/);
    const isShared = firstNames.some((other, index) => index !== place && other === firstNames[place]);
    const lastInitial = isShared ? others.at(-1) : null;
    return formatShortName({ firstName, lastInitial }).toLocaleUpperCase('it');
  });
}

// Rows and cells

/**
 * Start times of the rows: the opening time, every two hours after it, and the closing time. Appointments
 * outside the opening hours add rows.
 */
export function agendaRowStarts(
  openMin: number,
  closeMin: number,
  intervals: readonly Pick<Interval, 'start' | 'end'>[],
): number[] {
  const low = Math.max(0, Math.min(openMin, closeMin));
  const high = Math.min(DAY_MIN, Math.max(openMin, closeMin));
  let [first, last] = [low, high];
  for (const interval of intervals) {
    const [start, end] = [Math.max(0, interval.start), Math.min(DAY_MIN, interval.end)];
    if (end <= start) continue;
    while (first > start) first -= ROW_MIN;
    while (last + ROW_MIN < end) last += ROW_MIN;
  }
  const starts: number[] = [];
  for (let start = Math.max(0, first); start < high; start += ROW_MIN) starts.push(start);
  for (let start = high; start <= last && start < DAY_MIN; start += ROW_MIN) starts.push(start);
  return starts;
}

export function agendaCell(intervals: readonly Interval[], start: number, end = start + ROW_MIN): AgendaCell {
  const until = Math.max(end, start + 1);
  const touching = intervals.filter((interval) => interval.start < until && interval.end > start);
  const inCell = touching.filter(({ isBlock }) => !isBlock);
  if (!touching.length) return { state: 'free', label: '' };
  if (!inCell.length) return { state: 'taken', label: touching[0].label };
  const overlaps = inCell.some((one, place) =>
    inCell.slice(place + 1).some((other) => one.start < other.end && other.start < one.end),
  );
  if (overlaps || inCell.some(({ conflict }) => conflict)) {
    const detail = inCell.flatMap((each) => each.detail ?? []).join(', ') || undefined;
    return { state: 'conflict', label: translate('CONFLITTO'), detail };
  }
  const covered = (interval: Interval) => Math.min(interval.end, until) - Math.max(interval.start, start);
  const longest = inCell.reduce((best, each) => (covered(each) > covered(best) ? each : best));
  return { state: 'booked', label: longest.label, detail: longest.detail };
}

export function agendaGrid(
  columns: readonly AgendaGridColumn[],
  day: DateKey,
  zone = DEFAULT_TIME_ZONE,
  rules: readonly HoursRule[] | null = null,
): AgendaGrid {
  const minutesOf = ({ startsAt, endsAt }: Pick<AgendaEntry, 'startsAt' | 'endsAt'>) => ({
    start: minuteOffsetInDay(startsAt, day, zone),
    end: minuteOffsetInDay(endsAt, day, zone),
  });
  const taken = columns.map(({ entries }) =>
    entries
      .map(({ kind, label, client = '', conflict, ...time }) => ({
        isBlock: kind === 'BLOCK',
        ...minutesOf(time),
        label,
        detail: `${client} ${formatTimeRange(time.startsAt, time.endsAt, zone)}`.trim(),
        conflict,
      }))
      .filter(({ start, end }) => end > 0 && start < DAY_MIN && end > start),
  );
  const hours = openingHoursOf(rules, weekdayOfKey(day));
  const { openMin, closeMin } = hours ?? USUAL_HOURS;
  const away = { isBlock: true, label: translate('Non lavora'), conflict: false };
  const closed = { ...away, label: translate('Chiuso') };
  const off = columns.map((column) => [
    ...(rules?.length
      ? [
          { ...closed, start: 0, end: hours ? openMin : DAY_MIN },
          { ...closed, start: closeMin, end: DAY_MIN },
        ]
      : []),
    ...column.off.map((time) => ({ ...away, ...minutesOf(time) })),
  ]);
  const booked = taken.flat().filter(({ isBlock }) => !isBlock);
  const starts = agendaRowStarts(openMin, closeMin, booked);
  return {
    heads: columns.map(({ key, head }) => ({ key, label: head })),
    rows: starts.map((startMin, place) => {
      const endMin = starts[place + 1] ?? Math.min(startMin + ROW_MIN, DAY_MIN);
      // A row in which the artist works only some of the time can still be booked.
      const isWhole = ({ start, end }: Interval) => start <= startMin && end >= endMin;
      return {
        startMin,
        time: formatMinutes(startMin),
        cells: taken.map((intervals, column) =>
          agendaCell([...off[column].filter(isWhole), ...intervals], startMin, endMin),
        ),
      };
    }),
  };
}

/** Appointments that no column shows, such as "Nadia 12:30 – 13:30". */
export function unplacedTexts(
  calendar: StudioCalendar,
  { memberId, stationId }: AgendaFilters,
  day: DateKey,
  zone: string,
): string[] {
  if (stationId) return [];
  const own = memberId && bookingIdsOf(calendar, memberId);
  return calendar.noStation
    .filter((entry) => isBooking(entry) && (!own || own.has(entry.id)))
    .filter(
      ({ startsAt, endsAt }) =>
        minuteOffsetInDay(startsAt, day, zone) < DAY_MIN && minuteOffsetInDay(endsAt, day, zone) > 0,
    )
    .map(
      ({ artistName, startsAt, endsAt }) =>
        `${firstWord(artistName)} ${formatTimeRange(startsAt, endsAt, zone)}`,
    );
}
