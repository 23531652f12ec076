import type { HoursRule } from '../../contract/shared.ts';
import {
  addDaysToKey,
  dateKeyToInstant,
  toDateKey,
  weekdayOfKey,
  type DateKey,
} from '../../src/app/domain/dates/day-keys.ts';
import { DAY, MINUTE } from '../base/clock.ts';
import { mergeSpans, type Span } from './spans.ts';

/** A calendar day in a time zone: 23 or 25 hours long when the clocks change. */
export interface Day extends Span {
  readonly key: DateKey;
  /** 1 (Monday) to 7 (Sunday) */
  readonly weekday: number;
}

/** Every day that the span touches. */
export function daysOf(zone: string, { start, end }: Span): Day[] {
  const days: Day[] = [];
  let key = toDateKey(zone, start);
  let midnight = dateKeyToInstant(zone, key).getTime();
  while (midnight < end) {
    const next = addDaysToKey(key, 1);
    const nextMidnight = dateKeyToInstant(zone, next).getTime();
    days.push({ key, weekday: weekdayOfKey(key), start: midnight, end: nextMidnight });
    key = next;
    midnight = nextMidnight;
  }
  return days;
}

/** The span of `count` days in the time zone, from the start of the first one. */
export function spanOfDays(zone: string, first: DateKey, count: number): Span {
  const startOf = (key: DateKey) => dateKeyToInstant(zone, key).getTime();
  return { start: startOf(first), end: startOf(addDaysToKey(first, count)) };
}

/** Opening hours on these days. Hours that continue past midnight are one span. */
export function openHours(zone: string, days: readonly Day[], rules: readonly HoursRule[]): Span[] {
  const byWeekday = new Map(rules.map((rule) => [rule.weekday as number, rule]));
  return mergeSpans(
    days.flatMap((day) => {
      const rule = byWeekday.get(day.weekday);
      if (!rule) return [];
      return [{ start: timeOn(zone, day, rule.startMin), end: timeOn(zone, day, rule.endMin) }];
    }),
  );
}

/** Like `openHours`, but without any rules the days are open all day. */
export function openTimes(zone: string, days: readonly Day[], rules: readonly HoursRule[]): readonly Span[] {
  return rules.length ? openHours(zone, days, rules) : days;
}

/**
 * The time at which the clock shows this many minutes after midnight, even on a day when the clocks change.
 */
function timeOn(zone: string, day: Day, minutes: number): number {
  if (day.end - day.start === DAY) return day.start + minutes * MINUTE;
  return dateKeyToInstant(zone, day.key, minutes).getTime();
}
