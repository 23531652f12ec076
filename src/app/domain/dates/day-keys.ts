/**
 * Dates and times in a named time zone, never in that of the device. The key of a day is the string "YYYY-MM-DD", which
 * can be compared and sorted as text.
 */
export const DEFAULT_TIME_ZONE = 'Europe/Rome';

export type DateKey = string;

/** A date, milliseconds since the epoch, or an ISO 8601 string. */
export type Instant = Date | number | string;

export interface ZonedParts {
  readonly year: number;
  /** 1 to 12 */
  readonly month: number;
  readonly day: number;
  readonly hour: number;
  readonly minute: number;
  readonly second: number;
  /** 1 (Monday) to 7 (Sunday) */
  readonly weekday: number;
}

export const MINUTE_MS = 60_000;
export const HOUR_MS = 60 * MINUTE_MS;
export const DAY_MS = 24 * HOUR_MS;
/** Monday first. */
export const WEEKDAYS = [1, 2, 3, 4, 5, 6, 7] as const;

/** Minutes in a day. Also the end of the day, in minutes from midnight. */
export const DAY_MIN = 24 * 60;

const formatters = new Map<string, Intl.DateTimeFormat>();

function formatterOf(zone: string): Intl.DateTimeFormat {
  let formatter = formatters.get(zone);
  if (!formatter) {
    formatter = new Intl.DateTimeFormat('en-US', {
      timeZone: zone,
      hourCycle: 'h23',
      year: 'numeric',
      month: '2-digit',
      day: '2-digit',
      hour: '2-digit',
      minute: '2-digit',
      second: '2-digit',
    });
    formatters.set(zone, formatter);
  }
  return formatter;
}

/** Returns the zone's offset from UTC at that time, in milliseconds. */
function readOffset(zone: string, time: number): number {
  const read = new Map(
    formatterOf(zone)
      .formatToParts(time)
      .map(({ type, value }) => [type, Number(value)]),
  );
  const number = (type: Intl.DateTimeFormatPartTypes) => read.get(type) ?? 0;
  const wallClock = Date.UTC(
    number('year'),
    number('month') - 1,
    number('day'),
    number('hour') % 24,
    number('minute'),
    number('second'),
  );
  return wallClock - Math.floor(time / 1000) * 1000;
}

/** Offsets by time zone and UTC day. Null on days when the clocks change. */
const offsets = new Map<string, Map<number, number | null>>();

/** Caches the offsets, because `readOffset` would take up most of the time needed for a studio's calendar. */
function offsetAt(zone: string, time: number): number {
  const known = offsets.get(zone) ?? new Map<number, number | null>();
  offsets.set(zone, known);
  const day = Math.floor(time / DAY_MS);
  let offset = known.get(day);
  if (offset === undefined) {
    const atStart = readOffset(zone, day * DAY_MS);
    offset = atStart === readOffset(zone, (day + 1) * DAY_MS) ? atStart : null;
    known.set(day, offset);
  }
  return offset ?? readOffset(zone, time);
}

export function zonedParts(zone: string, instant: Instant): ZonedParts {
  const time = new Date(instant).getTime();
  const shown = new Date(time + offsetAt(zone, time));
  return {
    year: shown.getUTCFullYear(),
    month: shown.getUTCMonth() + 1,
    day: shown.getUTCDate(),
    hour: shown.getUTCHours(),
    minute: shown.getUTCMinutes(),
    second: shown.getUTCSeconds(),
    weekday: shown.getUTCDay() || 7,
  };
}

export function toDateKey(zone: string, instant: Instant): DateKey {
  const { year, month, day } = zonedParts(zone, instant);
  return writeKey(year, month, day);
}

export function minutesOfDay(zone: string, instant: Instant): number {
  const { hour, minute } = zonedParts(zone, instant);
  return hour * 60 + minute;
}

export function weekdayOf(zone: string, instant: Instant): number {
  return zonedParts(zone, instant).weekday;
}

/** Minutes ahead of UTC at that instant: 60 for Rome in winter, 120 in summer. */
export function zoneOffsetMinutes(zone: string, instant: Instant): number {
  return Math.round(offsetAt(zone, new Date(instant).getTime()) / MINUTE_MS);
}

/** Returns the end of something that lasts `minutes`, in milliseconds since the epoch. */
export function endOf(startsAt: Instant, minutes: number): number {
  return new Date(startsAt).getTime() + minutes * MINUTE_MS;
}

export function parseDateKey(key: DateKey): { year: number; month: number; day: number } {
  const match = /^(\d{4})-(\d{2})-(\d{2})$/.exec(key);
  if (!match) throw new Error(`Invalid date key: ${key}`);
  return { year: Number(match[1]), month: Number(match[2]), day: Number(match[3]) };
}

/**
 * Returns the instant at which the zone's clock shows `minutes` after midnight. Minutes outside the day carry over into
 * the neighbouring days. If the clock shows the time twice in autumn, the first occurrence counts. If it skips the time
 * in spring, the result is an hour later.
 */
export function dateKeyToInstant(zone: string, key: DateKey, minutes = 0): Date {
  const wallClock = midnightUtc(key) + minutes * MINUTE_MS;
  const candidates = [wallClock - DAY_MS, wallClock + DAY_MS].map(
    (near) => wallClock - zoneOffsetMinutes(zone, near) * MINUTE_MS,
  );
  const shown = candidates.filter(
    (candidate) => candidate + zoneOffsetMinutes(zone, candidate) * MINUTE_MS === wallClock,
  );
  return new Date(shown.length ? Math.min(...shown) : candidates[0]);
}

export function addDaysToKey(key: DateKey, days: number): DateKey {
  const date = new Date(midnightUtc(key) + days * DAY_MS);
  return writeKey(date.getUTCFullYear(), date.getUTCMonth() + 1, date.getUTCDate());
}

/** Calendar days from one day to the other. Negative if `to` is earlier. */
export function daysBetweenKeys(from: DateKey, to: DateKey): number {
  return Math.round((midnightUtc(to) - midnightUtc(from)) / DAY_MS);
}

/** 1 (Monday) to 7 (Sunday) */
export function weekdayOfKey(key: DateKey): number {
  return new Date(midnightUtc(key)).getUTCDay() || 7;
}

function midnightUtc(key: DateKey): number {
  const { year, month, day } = parseDateKey(key);
  return Date.UTC(year, month - 1, day);
}

function writeKey(year: number, month: number, day: number): DateKey {
  return `${year}-${twoDigits(month)}-${twoDigits(day)}`;
}

export function twoDigits(value: number): string {
  return String(value).padStart(2, '0');
}
