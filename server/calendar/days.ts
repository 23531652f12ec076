import type { DayHours } from '../../contract/calendar.ts';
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

export interface Stay {
  readonly from: DateKey;
  readonly to: DateKey;
}

export const isIn = ({ from, to }: Stay, { key }: Pick<Day, 'key'>) => from <= key && key <= to;

/** Opening hours of a studio, or working hours of a person. */
export interface OpeningHours {
  readonly zone: string;
  readonly hours: readonly HoursRule[];
  /** Journeys on which a person also works on weekdays that are free at home. */
  readonly journeys?: readonly Stay[];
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

/** From the earliest opening to the latest closing time of the week. */
export function widestHours(rules: readonly HoursRule[]): DayHours | null {
  if (!rules.length) return null;
  return {
    startMin: Math.min(...rules.map(({ startMin }) => startMin)),
    endMin: Math.max(...rules.map(({ endMin }) => endMin)),
  };
}

/** Opening hours on this day, or null if it is closed. */
export function hoursOn({ hours, journeys = [] }: OpeningHours, day: Day): DayHours | null {
  const rule = hours.find(({ weekday }) => weekday === day.weekday);
  if (rule) return rule;
  return journeys.some((journey) => isIn(journey, day)) ? widestHours(hours) : null;
}

/** Opening hours on these days. Hours that continue past midnight are one span. */
export function openHours(opening: OpeningHours, days: readonly Day[]): Span[] {
  const { zone } = opening;
  return mergeSpans(
    days.flatMap((day) => {
      const hours = hoursOn(opening, day);
      if (!hours) return [];
      return [{ start: timeOn(zone, day, hours.startMin), end: timeOn(zone, day, hours.endMin) }];
    }),
  );
}

/** Like `openHours`, but without any rules the days are open all day. */
export function openHoursOrAllDay(opening: OpeningHours, days: readonly Day[]): readonly Span[] {
  return opening.hours.length ? openHours(opening, days) : days;
}

/**
 * The time at which the clock shows this many minutes after midnight, even on a day when the clocks change.
 */
function timeOn(zone: string, day: Day, minutes: number): number {
  if (day.end - day.start === DAY) return day.start + minutes * MINUTE;
  return dateKeyToInstant(zone, day.key, minutes).getTime();
}
