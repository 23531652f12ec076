import type { ArtistSettings } from '../../../../../contract/settings.ts';
import { isDateKey, noonOfKey } from '../../../domain/dates/calendar-days.ts';
import { formatDayMonthLong } from '../../../domain/dates/date-texts.ts';
import { addDaysToKey, toDateKey, type DateKey, type Instant } from '../../../domain/dates/day-keys.ts';
import { translate } from '../../../domain/translate.ts';

/** The last day on which the books are open, or the day on which they reopen. */
export type BooksDate = 'until' | 'nextOpening';

/** Returns the earliest day to choose. Books can close today, but reopen tomorrow at the earliest. */
export function dateMinKey(row: BooksDate, now: Instant, tz: string): DateKey {
  return addDaysToKey(toDateKey(tz, now), row === 'until' ? 0 : 1);
}

export function dateFieldValue(row: BooksDate, { books }: ArtistSettings, tz: string): DateKey | '' {
  const stored = row === 'until' ? books.until : books.nextOpeningAt;
  return stored ? toDateKey(tz, stored) : '';
}

export function dateIssue(text: string, earliest: DateKey): string {
  if (!text) return '';
  if (!isDateKey(text)) return translate('Scegli un giorno dal calendario.');
  if (text >= earliest) return '';
  return translate('Scegli un giorno dal {date} in poi.', {
    date: formatDayMonthLong(noonOfKey(earliest), 'UTC'),
  });
}
