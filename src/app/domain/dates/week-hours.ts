/** Weekly hours of an artist or a studio, as edited in a form. */
import type { HoursRule } from '../../../../contract/shared.ts';
import { withChanges } from '../changes.ts';
import { WEEKDAYS } from './day-keys.ts';
import { formatMinutes } from './times.ts';

/** A closed day has hours too, which apply once it is opened. */
export interface HoursDay extends HoursRule {
  readonly open: boolean;
}

const TIME_STEP_MIN = 30;

/** Monday first. Days without a rule are closed. */
export function hoursDays(
  rules: readonly HoursRule[],
  { startMin, endMin }: Pick<HoursRule, 'startMin' | 'endMin'>,
): HoursDay[] {
  return WEEKDAYS.map((weekday) => {
    const rule = rules.find((each) => each.weekday === weekday);
    return {
      weekday,
      open: rule !== undefined,
      startMin: rule?.startMin ?? startMin,
      endMin: rule?.endMin ?? endMin,
    };
  });
}

/** Opens or closes a day. A newly opened day gets the hours of the previous open day, or else of the next one. */
export function setDayOpen(days: readonly HoursDay[], weekday: number, open: boolean): readonly HoursDay[] {
  const neighbour =
    days.findLast((day) => day.open && day.weekday < weekday) ??
    days.find((day) => day.open && day.weekday > weekday);
  return days.map((day) => {
    if (day.weekday !== weekday || day.open === open) return day;
    const { startMin, endMin } = (open && neighbour) || day;
    return { ...day, open, startMin, endMin };
  });
}

export function copyDayHours(days: readonly HoursDay[], weekday: number): readonly HoursDay[] {
  const source = days.find((day) => day.weekday === weekday);
  if (!source) return days;
  const { startMin, endMin } = source;
  return days.map((day) => (day.open ? { ...day, startMin, endMin } : day));
}

/** Returns the first open day if another open day has different hours, otherwise null. */
export function copySourceDay(days: readonly HoursDay[]): number | null {
  const [first, ...others] = days.filter(({ open }) => open);
  const differs = others.some(
    ({ startMin, endMin }) => startMin !== first.startMin || endMin !== first.endMin,
  );
  return differs ? first.weekday : null;
}

export function openDayRules(days: readonly HoursDay[]): HoursRule[] {
  return days
    .filter(({ open }) => open)
    .map(({ weekday, startMin, endMin }) => ({ weekday, startMin, endMin }));
}

export const closesTooEarly = ({ open, startMin, endMin }: HoursDay) => open && endMin <= startMin;

/** Whether both weeks have the same days with the same hours. */
export function sameWeek(a: readonly HoursRule[], b: readonly HoursRule[]): boolean {
  const text = (rules: readonly HoursRule[]) =>
    rules
      .toSorted((one, other) => one.weekday - other.weekday)
      .map(({ weekday, startMin, endMin }) => `${weekday}:${startMin}-${endMin}`)
      .join();
  return text(a) === text(b);
}

/**
 * Applies changes made in an older copy of the week to the current one. New hours don't reopen a day that was closed in
 * the meantime, because they may have been copied to all open days.
 */
export function mergeWeekChanges<Rule extends HoursRule>(
  now: readonly Rule[],
  before: readonly Rule[],
  after: readonly Rule[],
): Rule[] {
  return WEEKDAYS.flatMap((weekday) => {
    const [current, shown, wanted] = [now, before, after].map((week) =>
      week.find((rule) => rule.weekday === weekday),
    );
    if (!shown || !wanted) return (shown ? null : (wanted ?? current)) ?? [];
    return current ? withChanges(current, shown, wanted) : [];
  });
}

interface TimeOption {
  readonly value: number;
  readonly label: string;
}

const timesFrom = (first: number): readonly TimeOption[] =>
  Array.from({ length: 48 }, (_, step) => timeOption(first + step * TIME_STEP_MIN));
const timeOption = (value: number): TimeOption => ({ value, label: formatMinutes(value) });

const START_TIME_OPTIONS = timesFrom(0);
const END_TIME_OPTIONS = timesFrom(TIME_STEP_MIN);

/** Every half hour, and the current value. */
export function timeOptions(which: 'startMin' | 'endMin', current: number): readonly TimeOption[] {
  const usual = which === 'startMin' ? START_TIME_OPTIONS : END_TIME_OPTIONS;
  if (usual.some(({ value }) => value === current)) return usual;
  return [...usual, timeOption(current)].sort((one, other) => one.value - other.value);
}
