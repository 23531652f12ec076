import { intlDateRange, upperCase } from '../intl-formats.ts';
import { isItalianLocale } from '../translate.ts';
import { MONTHS_LONG_IT } from './calendar-names.ts';
import { DAY_MONTH, dayMonthOf, formatFullDate, isFarAway } from './date-texts.ts';
import { DEFAULT_TIME_ZONE, zonedParts, type Instant, type ZonedParts } from './day-keys.ts';

export interface DateRangeOptions {
  /** Month names in capitals. */
  readonly upper?: boolean;
  /** Puts spaces around the dash even within one month. */
  readonly spaced?: boolean;
  /** Adds the year if the last day isn't in the year of `now`. By default, only distant dates have a year. */
  readonly yearIfNotCurrent?: boolean;
  readonly now?: Instant;
}

/** "7 nov", "7–10 nov" or "28 ott – 2 nov". */
export function formatDateRange(
  start: Instant,
  end: Instant | null | undefined,
  zone = DEFAULT_TIME_ZONE,
  { upper = false, spaced = false, yearIfNotCurrent = false, now = Date.now() }: DateRangeOptions = {},
): string {
  const first = zonedParts(zone, start);
  const last = end == null ? first : zonedParts(zone, end);
  let text = shortRange(first, last, spaced);
  const isAnotherYear = yearIfNotCurrent && last.year !== zonedParts(zone, now).year;
  if (isAnotherYear || isFarAway(end ?? start)) text += ` ${last.year}`;
  return upper ? upperCase(text) : text;
}

function shortRange(first: ZonedParts, last: ZonedParts, spaced: boolean): string {
  if (!sameMonth(first, last)) return `${dayMonthOf(first)} – ${dayMonthOf(last)}`;
  if (first.day === last.day) return dayMonthOf(last);
  const dash = spaced ? ' – ' : '–';
  if (isItalianLocale()) return `${first.day}${dash}${dayMonthOf(last)}`;
  return intlDateRange(first, last, DAY_MONTH).replace(/\s*–\s*/, dash);
}

/** "7–10 novembre 2025", "28 ottobre – 2 novembre 2025" */
export function formatDateRangeLong(start: Instant, end: Instant, zone = DEFAULT_TIME_ZONE): string {
  const first = zonedParts(zone, start);
  const last = zonedParts(zone, end);
  const within = sameMonth(first, last);
  if (within && first.day === last.day) return formatFullDate(end, zone);
  if (!isItalianLocale()) {
    return intlDateRange(first, last, { ...DAY_MONTH, month: 'long', year: 'numeric' }).replace(
      /\s*–\s*/,
      within ? '–' : ' – ',
    );
  }
  if (within) return `${first.day}–${formatFullDate(end, zone)}`;
  const from = `${first.day} ${MONTHS_LONG_IT[first.month - 1]}`;
  const year = first.year === last.year ? '' : ` ${first.year}`;
  return `${from}${year} – ${formatFullDate(end, zone)}`;
}

function sameMonth(first: ZonedParts, last: ZonedParts): boolean {
  return first.year === last.year && first.month === last.month;
}
