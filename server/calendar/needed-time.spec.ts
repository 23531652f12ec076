import { expect, it } from 'vitest';
import { longestDay, neededMinutes } from './needed-time.ts';

const HOURS = [
  { weekday: 2, startMin: 600, endMin: 840 },
  { weekday: 6, startMin: 600, endMin: 1020 },
] as const;

it.each<[string, Parameters<typeof neededMinutes>[0], number, number]>([
  ['the time that its size needs', { sizeCm: 14 }, longestDay(HOURS), 180],
  ['one working day at most', { sizeCm: 31 }, longestDay(HOURS), 420],
  ['eight hours at most if there are no working hours', { sizeCm: 31 }, longestDay([]), 480],
  ['the estimated hours', { sizeCm: 31, estimatedHours: 5 }, longestDay(HOURS), 300],
  ['one working day of a longer estimate', { sizeCm: 5, estimatedHours: 8 }, longestDay(HOURS), 420],
])('gives a session %s', (_case, work, longest, minutes) => {
  expect(neededMinutes(work, longest)).toBe(minutes);
});
