import { expect, it } from 'vitest';
import { inLanguage } from './in-language.ts';
import {
  formatDistance,
  formatDuration,
  formatFreeHours,
  formatHours,
  formatHoursOrDays,
} from './measures.ts';

it('formats distances without decimals from 10 km on', () => {
  const values = [2.5, 2.04, 9.96, 12.4, 1200];
  expect(values.map(formatDistance)).toEqual(['2,5 km', '2 km', '10 km', '12 km', '1200 km']);
  expect(inLanguage('en', () => values.map(formatDistance))).toEqual([
    '2.5 km',
    '2 km',
    '10 km',
    '12 km',
    '1200 km',
  ]);
});

it('formats durations in hours, minutes or days', () => {
  expect([0, 60, 150, 30].map(formatDuration)).toEqual(['0m', '1h', '2h 30m', '30m']);
  expect([48, 72, 84].map(formatHoursOrDays)).toEqual(['48 h', '3 giorni', '84 h']);
  expect([1, 2.25].map(formatHours)).toEqual(['1 ora', '2,3 ore']);
  expect([60, 90].map(formatFreeHours)).toEqual(['1 ora libera', '1,5 ore libere']);
});
