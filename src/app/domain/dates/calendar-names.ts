import { intlDate, upperFirst } from '../intl-formats.ts';
import { isItalianLocale } from '../translate.ts';

export const MONTHS_SHORT_IT = [
  'gen',
  'feb',
  'mar',
  'apr',
  'mag',
  'giu',
  'lug',
  'ago',
  'set',
  'ott',
  'nov',
  'dic',
] as const;

export const MONTHS_LONG_IT = [
  'gennaio',
  'febbraio',
  'marzo',
  'aprile',
  'maggio',
  'giugno',
  'luglio',
  'agosto',
  'settembre',
  'ottobre',
  'novembre',
  'dicembre',
] as const;

/** Starts on Monday, like `WEEKDAYS_LONG_IT`. */
export const WEEKDAYS_SHORT_IT = ['Lun', 'Mar', 'Mer', 'Gio', 'Ven', 'Sab', 'Dom'] as const;

export const WEEKDAYS_LONG_IT = [
  'Lunedì',
  'Martedì',
  'Mercoledì',
  'Giovedì',
  'Venerdì',
  'Sabato',
  'Domenica',
] as const;

/** `month` is 1 to 12. */
export function monthShortName(month: number): string {
  if (isItalianLocale()) return MONTHS_SHORT_IT[month - 1];
  return intlDate(sampleOfMonth(month), { month: 'short' });
}

export function monthLongName(month: number): string {
  if (isItalianLocale()) return MONTHS_LONG_IT[month - 1];
  return intlDate(sampleOfMonth(month), { month: 'long' });
}

/** `weekday` is 1 (Monday) to 7 (Sunday). */
export function weekdayShortName(weekday: number): string {
  if (isItalianLocale()) return WEEKDAYS_SHORT_IT[weekday - 1];
  return upperFirst(intlDate(sampleOfWeekday(weekday), { weekday: 'short' }));
}

export function weekdayLongName(weekday: number): string {
  if (isItalianLocale()) return WEEKDAYS_LONG_IT[weekday - 1];
  return upperFirst(intlDate(sampleOfWeekday(weekday), { weekday: 'long' }));
}

/** "Lun–Ven" for three or more consecutive days, otherwise a list of the days. */
export function formatWeekdaySet(weekdays: readonly number[]): string {
  const days = [...new Set(weekdays)]
    .filter((day) => Number.isInteger(day) && day >= 1 && day <= 7)
    .sort((a, b) => a - b);
  const inRow = days.length >= 3 && days[days.length - 1] - days[0] === days.length - 1;
  return inRow
    ? `${weekdayShortName(days[0])}–${weekdayShortName(days[days.length - 1])}`
    : days.map(weekdayShortName).join(', ');
}

function sampleOfMonth(month: number) {
  return { year: 2024, month, day: 15 };
}

/** 1 January 2024 was a Monday. */
function sampleOfWeekday(weekday: number) {
  return { year: 2024, month: 1, day: weekday };
}
