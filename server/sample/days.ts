import {
  addDaysToKey,
  dateKeyToInstant,
  DEFAULT_TIME_ZONE,
  toDateKey,
} from '../../src/app/domain/day-keys.ts';

/** The moment so many days from today when clocks in Italy show the hour. */
export function onDay(days: number, hour: number): string {
  const key = addDaysToKey(toDateKey(DEFAULT_TIME_ZONE, Date.now()), days);
  return dateKeyToInstant(DEFAULT_TIME_ZONE, key, hour * 60).toISOString();
}
