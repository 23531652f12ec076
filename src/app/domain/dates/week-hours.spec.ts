import { expect, it } from 'vitest';
import type { HoursRule } from '../../../../contract/shared.ts';
import {
  closesTooEarly,
  copyDayHours,
  copySourceDay,
  hoursDays,
  mergeWeekChanges,
  openDayRules,
  sameWeek,
  setDayOpen,
  timeOptions,
} from './week-hours.ts';

const rule = (weekday: number, start: number, end: number) =>
  ({ weekday, startMin: start * 60, endMin: end * 60 }) as HoursRule;
const USUAL = { startMin: 660, endMin: 900 };

it('opens a day with the hours of the previous or the next open day', () => {
  const days = hoursDays([rule(1, 9, 13), rule(5, 10, 19)], USUAL);
  const opened = (weekday: number) => setDayOpen(days, weekday, true)[weekday - 1];
  expect(opened(6)).toMatchObject({ open: true, startMin: 600, endMin: 1140 });
  expect(opened(3)).toMatchObject({ startMin: 540, endMin: 780 });
  expect(setDayOpen(hoursDays([], USUAL), 2, true)[1]).toMatchObject(USUAL);
  const only = hoursDays([rule(2, 9, 18)], USUAL);
  const again = setDayOpen(setDayOpen(only, 2, false), 2, true);
  expect(sameWeek(openDayRules(again), [rule(2, 9, 18)])).toBe(true);
});

it('copies the hours of the first open day to the other open days', () => {
  const days = hoursDays([rule(2, 9, 13), rule(5, 10, 19)], USUAL);
  expect(copySourceDay(days)).toBe(2);
  const copied = copyDayHours(days, 2);
  expect(openDayRules(copied)).toEqual([rule(2, 9, 13), rule(5, 9, 13)]);
  expect(copySourceDay(copied)).toBeNull();
  expect(copySourceDay(hoursDays([rule(2, 9, 13)], USUAL))).toBeNull();
});

it('offers every half hour, and the time already set', () => {
  expect(timeOptions('startMin', 600)).toHaveLength(48);
  expect(timeOptions('startMin', 555).map(({ label }) => label)).toContain('09:15');
  expect(timeOptions('endMin', 1440).at(-1)).toEqual({ value: 1440, label: '24:00' });
});

it('finds days that close before they open', () => {
  const wrong = hoursDays([rule(1, 19, 19), rule(2, 10, 24)], USUAL).filter(closesTooEarly);
  expect(wrong.map(({ weekday }) => weekday)).toEqual([1]);
});

it.each([
  ['opens Sunday', [rule(1, 9, 18), rule(6, 10, 14), rule(7, 10, 14)], [rule(1, 8, 18), rule(7, 10, 14)]],
  ['closes Monday', [rule(6, 10, 14)], []],
  ['closes later on all days', [rule(1, 9, 20), rule(6, 10, 20)], [rule(1, 8, 20)]],
])('%s without undoing newer changes to the week', (_case, after, expected) => {
  const before = [rule(1, 9, 18), rule(6, 10, 14)];
  expect(mergeWeekChanges([rule(1, 8, 18)], before, after)).toEqual(expected);
});
