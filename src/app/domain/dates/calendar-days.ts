/** Weeks and months as lists of day keys, and the labels of days in calendars. */
import { upperCase } from '../intl-formats.ts';
import { currentLocale } from '../translate.ts';
import { weekdayShortName } from './calendar-names.ts';
import { formatWeekdayDate } from './date-texts.ts';
import { type DateKey, addDaysToKey, parseDateKey, twoDigits, weekdayOfKey } from './day-keys.ts';

/** Returns the week that contains the day, from Monday to Sunday. */
export function weekOf(key: DateKey): DateKey[] {
  const monday = addDaysToKey(key, 1 - weekdayOfKey(key));
  return [0, 1, 2, 3, 4, 5, 6].map((days) => addDaysToKey(monday, days));
}

export function daysInMonth(key: DateKey): number {
  const { year, month } = parseDateKey(key);
  return new Date(Date.UTC(year, month, 0)).getUTCDate();
}

/** Keeps the day of the month, or uses the last day of a shorter month. */
export function addMonthsToKey(key: DateKey, months: number): DateKey {
  const { year, month, day } = parseDateKey(key);
  const first = new Date(Date.UTC(year, month - 1 + months, 1)).toISOString().slice(0, 10);
  return first.slice(0, 8) + twoDigits(Math.min(day, daysInMonth(first)));
}

/** Whether the text is the key of an existing day. */
export function isDateKey(text: string): text is DateKey {
  return /^\d{4}-\d{2}-\d{2}$/.test(text) && addDaysToKey(text, 0) === text;
}

/** An instant that shows this day when formatted in UTC. */
export const noonOfKey = (key: DateKey): string => `${key}T12:00:00Z`;

/** "3", or "3." in German */
export function dayNumberText(day: number): string {
  return currentLocale() === 'de' ? `${day}.` : String(day);
}

/** "LUN" */
export function weekdayLabel(weekday: number): string {
  return upperCase(weekdayShortName(weekday));
}

/** "LUN 3" */
export function columnDayLabel(key: DateKey): string {
  return `${weekdayLabel(weekdayOfKey(key))} ${dayNumberText(parseDateKey(key).day)}`;
}

/** "Lunedì 3 maggio" */
export function dayAriaLabel(key: DateKey): string {
  return formatWeekdayDate(noonOfKey(key), 'UTC');
}
