import {
  monthLongName,
  MONTHS_LONG_IT,
  MONTHS_SHORT_IT,
  WEEKDAYS_LONG_IT,
  WEEKDAYS_SHORT_IT,
  weekdayShortName,
} from './calendar-names.ts';
import { DEFAULT_TIME_ZONE, zonedParts, type Instant } from './day-keys.ts';
import { type CalendarDay, platformDate, upperCase, upperFirst } from './platform-formats.ts';
import { DOT_SEPARATOR } from './short-texts.ts';
import { formatTime } from './times.ts';
import { currentLocale, isItalianLocale, msg, translate } from './translate.ts';

export const DAY_MONTH = { day: 'numeric', month: 'short' } as const;
const DAY_LONG_MONTH = { day: 'numeric', month: 'long' } as const;

/** "3 mag", with `upper` "3 MAG". */
export function formatDayMonth(instant: Instant, zone = DEFAULT_TIME_ZONE, upper = false): string {
  const text = dayMonthOf(zonedParts(zone, instant));
  return upper ? upperCase(text) : text;
}

export function dayMonthOf(date: CalendarDay): string {
  return isItalianLocale() ? `${date.day} ${MONTHS_SHORT_IT[date.month - 1]}` : platformDate(date, DAY_MONTH);
}

/** "3 maggio" */
export function formatDayMonthLong(instant: Instant, zone = DEFAULT_TIME_ZONE): string {
  const parts = zonedParts(zone, instant);
  if (!isItalianLocale()) return platformDate(parts, DAY_LONG_MONTH);
  return `${parts.day} ${MONTHS_LONG_IT[parts.month - 1]}`;
}

/** "3 maggio 2024" */
export function formatFullDate(instant: Instant, zone = DEFAULT_TIME_ZONE): string {
  const parts = zonedParts(zone, instant);
  if (!isItalianLocale()) return platformDate(parts, { ...DAY_LONG_MONTH, year: 'numeric' });
  return `${parts.day} ${MONTHS_LONG_IT[parts.month - 1]} ${parts.year}`;
}

/** "Lunedì 3 maggio" */
export function formatWeekdayDate(instant: Instant, zone = DEFAULT_TIME_ZONE): string {
  const parts = zonedParts(zone, instant);
  if (!isItalianLocale()) return upperFirst(platformDate(parts, { weekday: 'long', ...DAY_LONG_MONTH }));
  return `${WEEKDAYS_LONG_IT[parts.weekday - 1]} ${parts.day} ${MONTHS_LONG_IT[parts.month - 1]}`;
}

/** "Lun 3 mag". Only Italian keeps the capital inside a sentence: "Le client a choisi mer. 30 déc." */
export function formatShortWeekdayDate(
  instant: Instant,
  zone = DEFAULT_TIME_ZONE,
  insideSentence = false,
): string {
  const parts = zonedParts(zone, instant);
  if (!isItalianLocale()) {
    const text = platformDate(parts, { weekday: 'short', ...DAY_MONTH });
    return insideSentence ? text : upperFirst(text);
  }
  return `${WEEKDAYS_SHORT_IT[parts.weekday - 1]} ${parts.day} ${MONTHS_SHORT_IT[parts.month - 1]}`;
}

/** "LUN 3 mag" */
export function formatWeekdayDateUpper(instant: Instant, zone = DEFAULT_TIME_ZONE): string {
  const { weekday } = zonedParts(zone, instant);
  return `${upperCase(weekdayShortName(weekday))} ${formatDayMonth(instant, zone)}`;
}

/** "lunedì 3", for use inside a sentence. */
export function formatWeekdayDay(instant: Instant, zone = DEFAULT_TIME_ZONE): string {
  const parts = zonedParts(zone, instant);
  if (!isItalianLocale()) return platformDate(parts, { weekday: 'long', day: 'numeric' });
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
      : platformDate(parts, { month: 'long', year: 'numeric' }),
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

const ELIDED: Readonly<Record<DayPreposition, string>> = { il: 'l’', al: 'all’', dal: 'dall’' };
const DAY_PHRASES = { il: msg('il {day}'), al: msg('al {day}'), dal: msg('dal {day}') };
const DATE_PHRASES = { il: msg('il {date}'), al: msg('al {date}'), dal: msg('dal {date}') };

/** "dal 3", "dall’8" */
export function formatPrepositionDay(preposition: DayPreposition, day: number): string {
  if (isItalianLocale()) {
    return day === 8 || day === 11 ? `${ELIDED[preposition]}${day}` : `${preposition} ${day}`;
  }
  const number = currentLocale() === 'de' ? `${day}.` : currentLocale() === 'fr' && day === 1 ? '1er' : day;
  return translate(DAY_PHRASES[preposition], { day: number });
}

/** "dall’8 mag", with `long` "dall’8 maggio" */
export function formatPrepositionDate(
  preposition: DayPreposition,
  instant: Instant,
  zone = DEFAULT_TIME_ZONE,
  long = false,
): string {
  const parts = zonedParts(zone, instant);
  if (isItalianLocale()) {
    const months = long ? MONTHS_LONG_IT : MONTHS_SHORT_IT;
    return `${formatPrepositionDay(preposition, parts.day)} ${months[parts.month - 1]}`;
  }
  return translate(DATE_PHRASES[preposition], {
    date: platformDate(parts, long ? DAY_LONG_MONTH : DAY_MONTH),
  });
}

/** "fino al 3 mag" */
export function formatUntilDate(instant: Instant, zone = DEFAULT_TIME_ZONE): string {
  if (isItalianLocale()) return `fino ${formatPrepositionDate('al', instant, zone)}`;
  return translate('fino al {date}', { date: formatDayMonth(instant, zone) });
}
