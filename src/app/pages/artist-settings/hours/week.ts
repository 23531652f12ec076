/** Functions that read and change the working week in the artist's settings. */
import type { DayHours, ScheduleBody, WorkingHoursRule } from '../../../../../contract/calendar.ts';
import type { ArtistSettings, AvailabilitySettings } from '../../../../../contract/settings.ts';
import { weekdayLongName } from '../../../domain/dates/calendar-names.ts';
import { groupBy } from '../../../domain/group-by.ts';

export type HoursWindow = DayHours;

/** 10:00 to 20:00. */
export const DEFAULT_HOURS_WINDOW: HoursWindow = { startMin: 600, endMin: 1200 };

const byWeekday = (one: WorkingHoursRule, other: WorkingHoursRule) => one.weekday - other.weekday;

/**
 * Returns the working days with their hours, Monday first. If no day has hours of its own, all working days
 * get the usual ones.
 */
export function weekRules({
  rules,
  workdays,
  window,
}: Pick<AvailabilitySettings, 'rules' | 'workdays' | 'window'>): WorkingHoursRule[] {
  const known = new Map<number, WorkingHoursRule>();
  for (const { weekday, startMin, endMin, work = 'CUSTOM' } of rules) {
    if (weekday >= 1 && weekday <= 7 && !known.has(weekday)) {
      known.set(weekday, { weekday, startMin, endMin, work });
    }
  }
  if (known.size) return [...known.values()].sort(byWeekday);
  const { startMin, endMin } = window ?? DEFAULT_HOURS_WINDOW;
  return [...new Set(workdays)].sort().map((weekday) => ({ weekday, startMin, endMin, work: 'CUSTOM' }));
}

/** Returns the hours that most days have. On a tie, those of the earliest weekday win. */
export function usualWindow(
  rules: readonly WorkingHoursRule[],
  fallback: HoursWindow | null = null,
): HoursWindow {
  const alike = groupBy(rules, ({ startMin, endMin }) => `${startMin}-${endMin}`);
  const [usual] = [...alike.values()].sort(
    (one, other) => other.length - one.length || byWeekday(one[0], other[0]),
  );
  const { startMin, endMin } = usual?.[0] ?? fallback ?? DEFAULT_HOURS_WINDOW;
  return { startMin, endMin };
}

/** Returns the settings with a different working week. */
export function withWeek(settings: ArtistSettings, rules: readonly WorkingHoursRule[]): ArtistSettings {
  const week = rules.toSorted(byWeekday);
  const window = week.length
    ? {
        startMin: Math.min(...week.map(({ startMin }) => startMin)),
        endMin: Math.max(...week.map(({ endMin }) => endMin)),
      }
    : settings.availability.window;
  return {
    ...settings,
    availability: {
      ...settings.availability,
      rules: week.map(({ weekday, startMin, endMin, work }) => ({
        weekday,
        label: weekdayLongName(weekday),
        startMin,
        endMin,
        work,
      })),
      workdays: week.map(({ weekday }) => weekday),
      window,
    },
  };
}

/**
 * Changes the hours of all days that have the usual ones. Returns null if the new hours would end before they
 * start.
 */
export function withUsualWindowChanged(
  rules: readonly WorkingHoursRule[],
  change: Partial<HoursWindow>,
): WorkingHoursRule[] | null {
  const usual = usualWindow(rules);
  const hours = { ...usual, ...change };
  if (hours.endMin <= hours.startMin) return null;
  const isUsual = ({ startMin, endMin }: WorkingHoursRule) =>
    startMin === usual.startMin && endMin === usual.endMin;
  return rules.map((rule) => (isUsual(rule) ? { ...rule, ...hours } : rule));
}

export function withDayToggled(
  rules: readonly WorkingHoursRule[],
  weekday: WorkingHoursRule['weekday'],
  on: boolean,
  { startMin, endMin }: HoursWindow,
): WorkingHoursRule[] {
  const earlier = rules.find((rule) => rule.weekday === weekday);
  const others = rules.filter((rule) => rule !== earlier);
  if (!on) return others;
  return [...others, { weekday, startMin, endMin, work: earlier?.work ?? 'CUSTOM' }].sort(byWeekday);
}

export function withUsualWindowCopied(rules: readonly WorkingHoursRule[]): WorkingHoursRule[] {
  const hours = usualWindow(rules);
  return rules.map((rule) => ({ ...rule, ...hours }));
}

/** `before` is the week before the edits. The server compares both weeks to find the changes. */
export function scheduleBody(
  after: readonly WorkingHoursRule[],
  before: readonly WorkingHoursRule[],
): Required<ScheduleBody> {
  const [rules, from] = [after, before].map((week) =>
    week
      .toSorted(byWeekday)
      .map(({ weekday, startMin, endMin, work }) => ({ weekday, startMin, endMin, work })),
  );
  return { rules, from };
}
