import {
  addDaysToKey,
  dateKeyToInstant,
  DEFAULT_TIME_ZONE,
  toDateKey,
} from '../../src/app/domain/dates/day-keys.ts';

/** The time at which clocks in Italy show `hour`, `days` days from today. */
export function onDay(days: number, hour: number): string {
  const key = addDaysToKey(toDateKey(DEFAULT_TIME_ZONE, Date.now()), days);
  return dateKeyToInstant(DEFAULT_TIME_ZONE, key, hour * 60).toISOString();
}
