/** The views of the calendar, with the visible days and the title of each. */
import { dayNumberText, noonOfKey } from '../../../domain/dates/calendar-days.ts';
import { formatDayMonth, formatMonthYear, formatWeekdayDateUpper } from '../../../domain/dates/date-texts.ts';
import { type DateKey, addDaysToKey, parseDateKey, weekdayOfKey } from '../../../domain/dates/day-keys.ts';
import { msg } from '../../../domain/translate.ts';

export type CalendarView = 'giorno' | '3-giorni' | 'mese';

/** Options for switching the view. The URL contains the `value`. */
export const CALENDAR_VIEWS: readonly { readonly value: CalendarView; readonly label: string }[] = [
  { value: 'giorno', label: msg('Giorno') },
  { value: '3-giorni', label: msg('3 giorni') },
  { value: 'mese', label: msg('Mese') },
];

/** The days to show: only the selected one, or three days around it within the same week. */
export function viewWindow(view: CalendarView, selected: DateKey): DateKey[] {
  if (view === 'giorno') return [selected];
  const weekday = weekdayOfKey(selected);
  const first = Math.min(Math.max(weekday - 1, 1), 5);
  return [0, 1, 2].map((days) => addDaysToKey(selected, first - weekday + days));
}

/** "Maggio 2025", "LUN 3 mag", "3 – 5 mag" or "30 apr – 2 mag" */
export function calendarTitle(view: CalendarView, shown: readonly DateKey[], selected: DateKey): string {
  if (view === 'mese') return formatMonthYear(noonOfKey(selected), 'UTC');
  if (shown.length < 2) return formatWeekdayDateUpper(noonOfKey(selected), 'UTC');
  const [first, last] = [shown[0], shown[shown.length - 1]];
  const from =
    first.slice(0, 7) === last.slice(0, 7)
      ? dayNumberText(parseDateKey(first).day)
      : formatDayMonth(noonOfKey(first), 'UTC');
  return `${from} – ${formatDayMonth(noonOfKey(last), 'UTC')}`;
}
