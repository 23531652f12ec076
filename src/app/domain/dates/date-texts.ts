import { type CalendarDay, intlDate, upperCase, upperFirst } from '../intl-formats.ts';
import { DOT_SEPARATOR } from '../short-texts.ts';
import { currentLocale, isItalianLocale, msg, translate } from '../translate.ts';
import {
  monthLongName,
  MONTHS_LONG_IT,
  MONTHS_SHORT_IT,
  WEEKDAYS_LONG_IT,
  WEEKDAYS_SHORT_IT,
  weekdayShortName,
} from './calendar-names.ts';
import { DAY_MS, DEFAULT_TIME_ZONE, type Instant, zonedParts } from './day-keys.ts';
import { formatTime } from './times.ts';

export const DAY_MONTH = { day: 'numeric', month: 'short' } as const;
const DAY_LONG_MONTH = { day: 'numeric', month: 'long' } as const;

/** Dates more than eleven months away are ambiguous without their year. */
const FAR_MS = 335 * DAY_MS;

type DayFields = Pick<Intl.DateTimeFormatOptions, 'weekday' | 'month'>;

function writeDay(instant: Instant, zone: string, { weekday, month }: DayFields): string {
  const parts = zonedParts(zone, instant);
  const year = isFarAway(instant) ? 'numeric' : undefined;
  if (!isItalianLocale()) return intlDate(parts, { weekday, day: 'numeric', month, year });
  const [weekdays, months] =
    month === 'long' ? [WEEKDAYS_LONG_IT, MONTHS_LONG_IT] : [WEEKDAYS_SHORT_IT, MONTHS_SHORT_IT];
  const words = [
    weekday && weekdays[parts.weekday - 1],
    parts.day,
    months[parts.month - 1],
    year && parts.year,
  ];
  return words.filter(Boolean).join(' ');
}

export function isFarAway(instant: Instant): boolean {
  return Math.abs(Date.now() - new Date(instant).getTime()) > FAR_MS;
}

/** "3 mag", or "3 MAG" with `upper`. Like most functions here, it adds the year to a distant date: "3 mag 2024". */
export function formatDayMonth(instant: Instant, zone = DEFAULT_TIME_ZONE, upper = false): string {
  const text = writeDay(instant, zone, DAY_MONTH);
  return upper ? upperCase(text) : text;
}

/** "3 mag". Never adds the year. */
export function dayMonthOf(date: CalendarDay): string {
  return isItalianLocale() ? `${date.day} ${MONTHS_SHORT_IT[date.month - 1]}` : intlDate(date, DAY_MONTH);
}

/** "3 DIC", or "3 DIC 2025" if the year isn't that of `now`. */
export function formatDayUpper(instant: Instant, now: Instant, zone = DEFAULT_TIME_ZONE): string {
  const day = zonedParts(zone, instant);
  const text = upperCase(dayMonthOf(day));
  return day.year === zonedParts(zone, now).year ? text : `${text} ${day.year}`;
}

/** "3 maggio" */
export function formatDayMonthLong(instant: Instant, zone = DEFAULT_TIME_ZONE): string {
  return writeDay(instant, zone, DAY_LONG_MONTH);
}

/** "3 maggio 2024" */
export function formatFullDate(instant: Instant, zone = DEFAULT_TIME_ZONE): string {
  const parts = zonedParts(zone, instant);
  if (!isItalianLocale()) return intlDate(parts, { ...DAY_LONG_MONTH, year: 'numeric' });
  return `${parts.day} ${MONTHS_LONG_IT[parts.month - 1]} ${parts.year}`;
}

/** "Lunedì 3 maggio" */
export function formatWeekdayDate(instant: Instant, zone = DEFAULT_TIME_ZONE): string {
  return upperFirst(formatWeekdayDayMonth(instant, zone));
}

/** "lunedì 3 maggio", for use inside a sentence. */
export function formatWeekdayDayMonth(instant: Instant, zone = DEFAULT_TIME_ZONE): string {
  const text = writeDay(instant, zone, { weekday: 'long', month: 'long' });
  return isItalianLocale() ? text.toLowerCase() : text;
}

/** "Lun 3 mag". `insideSentence` omits the capital in languages such as French: "mer. 30 déc." */
export function formatShortWeekdayDate(
  instant: Instant,
  zone = DEFAULT_TIME_ZONE,
  insideSentence = false,
): string {
  const text = writeDay(instant, zone, { weekday: 'short', month: 'short' });
  return insideSentence ? text : upperFirst(text);
}

/** "LUN 3 mag" */
export function formatWeekdayDateUpper(instant: Instant, zone = DEFAULT_TIME_ZONE): string {
  const { weekday } = zonedParts(zone, instant);
  return `${upperCase(weekdayShortName(weekday))} ${formatDayMonth(instant, zone)}`;
}

/** "lunedì 3", for use inside a sentence. */
export function formatWeekdayDay(instant: Instant, zone = DEFAULT_TIME_ZONE): string {
  const parts = zonedParts(zone, instant);
  if (!isItalianLocale()) return intlDate(parts, { weekday: 'long', day: 'numeric' });
  return `${WEEKDAYS_LONG_IT[parts.weekday - 1].toLowerCase()} ${parts.day}`;
}

export function monthNameOf(instant: Instant, zone = DEFAULT_TIME_ZONE): string {
  return monthLongName(zonedParts(zone, instant).month);
}

/** "Maggio 2024" */
export function formatMonthYear(instant: Instant, zone = DEFAULT_TIME_ZONE): string {
  const parts = zonedParts(zone, instant);
  return upperFirst(
    isItalianLocale()
      ? `${MONTHS_LONG_IT[parts.month - 1]} ${parts.year}`
      : intlDate(parts, { month: 'long', year: 'numeric' }),
  );
}

/** "3 mag · 14:30" */
export function formatDateTime(instant: Instant, zone = DEFAULT_TIME_ZONE): string {
  return formatDayMonth(instant, zone) + DOT_SEPARATOR + formatTime(instant, zone);
}

/** "Lun 3 mag · 14:30", for use inside a sentence. */
export function slotWhenText(instant: Instant, zone = DEFAULT_TIME_ZONE): string {
  return formatShortWeekdayDate(instant, zone, true) + DOT_SEPARATOR + formatTime(instant, zone);
}

/** "3 maggio · 14:30" */
export function formatDateTimeLong(instant: Instant, zone = DEFAULT_TIME_ZONE): string {
  return formatDayMonthLong(instant, zone) + DOT_SEPARATOR + formatTime(instant, zone);
}

export type DayPreposition = 'il' | 'al' | 'dal';

const DAY_PHRASES = { il: msg('il {day}'), al: msg('al {day}'), dal: msg('dal {day}') };
const DATE_PHRASES = { il: msg('il {date}'), al: msg('al {date}'), dal: msg('dal {date}') };

/** "dal 3", "dall’8" */
export function formatPrepositionDay(preposition: DayPreposition, day: number): string {
  const number = currentLocale() === 'de' ? `${day}.` : currentLocale() === 'fr' && day === 1 ? '1er' : day;
  return translate(DAY_PHRASES[preposition], { day: number });
}

/** "dall’8 mag", or "dall’8 maggio" with `long` */
export function formatPrepositionDate(
  preposition: DayPreposition,
  instant: Instant,
  zone = DEFAULT_TIME_ZONE,
  long = false,
): string {
  const date = long ? formatDayMonthLong(instant, zone) : formatDayMonth(instant, zone);
  return translate(DATE_PHRASES[preposition], { date });
}

/** "fino al 3 mag" */
export function formatUntilDate(instant: Instant, zone = DEFAULT_TIME_ZONE): string {
  return translate('fino al {date}', { date: formatDayMonth(instant, zone) });
}
