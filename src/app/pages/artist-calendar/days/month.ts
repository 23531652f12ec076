import { dayAriaLabel, daysInMonth } from '../../../domain/dates/calendar-days.ts';
import { type DateKey, addDaysToKey, parseDateKey, weekdayOfKey } from '../../../domain/dates/day-keys.ts';
import { translate } from '../../../domain/translate.ts';
import type { CalendarItem, CalendarItemKind } from './items.ts';

export interface MonthCell {
  readonly key: DateKey;
  readonly n: number;
  readonly selected: boolean;
  /** The kinds of the day's first three entries. */
  readonly dots: readonly CalendarItemKind[];
  readonly aria: string;
}

/** The cells of a month in full weeks from Monday. Days of other months are null. */
export function monthCells(
  selected: DateKey,
  byDay: ReadonlyMap<DateKey, readonly CalendarItem[]>,
): (MonthCell | null)[] {
  const first = `${selected.slice(0, 8)}01`;
  const lead = weekdayOfKey(first) - 1;
  const count = daysInMonth(first);
  return Array.from({ length: Math.ceil((lead + count) / 7) * 7 }, (_, place) => {
    if (place < lead || place >= lead + count) return null;
    const key = addDaysToKey(first, place - lead);
    const items = byDay.get(key) ?? [];
    return {
      key,
      n: parseDateKey(key).day,
      selected: key === selected,
      dots: items.slice(0, 3).map(({ kind }) => kind),
      aria: [dayAriaLabel(key), commitments(items.length)].filter(Boolean).join(', '),
    };
  });
}

function commitments(count: number): string {
  if (!count) return '';
  return count === 1 ? translate('{n} impegno', { n: count }) : translate('{n} impegni', { n: count });
}
