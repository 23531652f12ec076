import { describe, expect, it } from 'vitest';
import {
  addDaysToKey,
  dateKeyToInstant,
  daysBetweenKeys,
  minutesOfDay,
  parseDateKey,
  toDateKey,
  weekdayOf,
  weekdayOfKey,
  zonedParts,
  zoneOffsetMinutes,
} from './day-keys.ts';

const ROME = 'Europe/Rome';

describe('the clock of a time zone', () => {
  it('determines which day an instant falls on', () => {
    const instant = '2025-03-29T23:30:00Z';
    expect(toDateKey(ROME, instant)).toBe('2025-03-30');
    expect(toDateKey('America/New_York', instant)).toBe('2025-03-29');
  });

  it('shows hour 0 after midnight, not 24', () => {
    expect(zonedParts(ROME, '2025-01-05T23:30:15Z')).toEqual({
      year: 2025,
      month: 1,
      day: 6,
      hour: 0,
      minute: 30,
      second: 15,
      weekday: 1,
    });
    expect(minutesOfDay(ROME, '2025-01-05T22:59:59Z')).toBe(1439);
    expect(weekdayOf(ROME, Date.UTC(2025, 0, 5))).toBe(7);
  });

  it('skips an hour during the day when the clocks change in spring', () => {
    const hourAt = (time: string) => zonedParts(ROME, `2025-03-30T${time}Z`).hour;
    expect(['00:00', '00:59', '01:00', '23:00'].map(hourAt)).toEqual([1, 1, 3, 1]);
  });

  it('has the right offset from UTC, even at fractions of a second', () => {
    expect(zoneOffsetMinutes(ROME, '2025-01-01T12:00:00.750Z')).toBe(60);
    expect(zoneOffsetMinutes(ROME, '2025-07-01T12:00:00Z')).toBe(120);
    expect(zoneOffsetMinutes('Asia/Kolkata', 0)).toBe(330);
  });
});

describe('dateKeyToInstant', () => {
  it.each([
    ['an ordinary time', ROME, '2025-05-03', 9 * 60, '2025-05-03T07:00:00.000Z'],
    ['the first of the two possible times in autumn', ROME, '2025-10-26', 150, '2025-10-26T00:30:00.000Z'],
    ['the right time after the repeated hour in autumn', ROME, '2025-10-26', 180, '2025-10-26T02:00:00.000Z'],
    ['a time one hour later if it is skipped in spring', ROME, '2025-03-30', 150, '2025-03-30T01:30:00.000Z'],
    ['midnight on the day on which summer time begins', ROME, '2025-03-30', 0, '2025-03-29T23:00:00.000Z'],
    ['the last midnight of the year', ROME, '2025-12-31', 1440, '2025-12-31T23:00:00.000Z'],
    ['a time on the previous day for negative minutes', ROME, '2025-05-03', -30, '2025-05-02T21:30:00.000Z'],
    [
      'a time one hour later if it is skipped west of Greenwich',
      'America/New_York',
      '2025-03-09',
      150,
      '2025-03-09T07:30:00.000Z',
    ],
  ])('returns %s', (_, zone, key, minutes, instant) => {
    expect(dateKeyToInstant(zone, key, minutes).toISOString()).toBe(instant);
  });
});

describe('day keys', () => {
  it('count calendar days across months, leap days and clock changes', () => {
    expect(addDaysToKey('2024-02-28', 1)).toBe('2024-02-29');
    expect(addDaysToKey('2024-02-28', 2)).toBe('2024-03-01');
    expect(addDaysToKey('2025-01-01', -1)).toBe('2024-12-31');
    expect(daysBetweenKeys('2025-03-29', '2025-03-31')).toBe(2);
    expect(daysBetweenKeys('2025-11-01', '2025-10-25')).toBe(-7);
    expect([weekdayOfKey('2025-05-04'), weekdayOfKey('2025-05-05')]).toEqual([7, 1]);
  });

  it.each(['2025-3-30', '2025-03-30T00:00', ''])('can’t be parsed from %j', (key) => {
    expect(() => parseDateKey(key)).toThrow(`Invalid date key: ${key}`);
  });
});
