import { expect, it } from 'vitest';
import {
  type ManualDate,
  type ManualDateProblem,
  addManualSlot,
  manualDateProblem,
  manualLengthFromHours,
  manualSlot,
  manualSlotLabel,
  minutesLabel,
  parseStartTime,
} from './manual-date.ts';

/** Noon in Rome. */
const NOW = '2026-05-04T10:00:00.000Z';

it.each<[Partial<ManualDate>, ManualDateProblem | null]>([
  [{}, null],
  [{ day: '', startMin: null }, 'DAY'],
  [{ day: '2027-02-29' }, 'DAY'],
  [{ day: '2026-13-01' }, 'DAY'],
  [{ startMin: null }, 'TIME'],
  [{ startMin: 1320, durationMin: 120 }, null],
  [{ startMin: 1320, durationMin: 150 }, 'LATE'],
  [{ day: '2026-05-04', startMin: 720 }, 'PAST'],
  [{ day: '2026-05-04', startMin: 750 }, null],
  [{ day: '2027-05-04' }, null],
  [{ day: '2027-05-05' }, 'FAR'],
  [{ day: '2026-05-08', startMin: 840 }, 'DUPLICATE'],
])('checks a typed date with %o: the problem is %s', (changes, problem) => {
  const date = { day: '2026-05-10', startMin: 600, durationMin: 240, ...changes };
  expect(manualDateProblem(date, ['2026-05-08T12:00:00.000Z'], NOW)).toBe(problem);
});

it.each<[string, number | null]>([
  ['9:30', 570],
  ['09:14', 540],
  ['09:15', 570],
  ['14:00:00', 840],
  ['23:50', 1410],
  ['24:00', null],
  ['12:60', null],
  ['', null],
])('parses the start time %j as minute %s of the day', (text, minutes) =>
  expect(parseStartTime(text)).toBe(minutes),
);

it('uses the estimated hours as the length of a typed date, from 30 minutes to 12 hours', () => {
  expect([4, 0, 13, 2.25].map(manualLengthFromHours)).toEqual([240, 30, 720, 150]);
  expect([30, 60, 90].map(minutesLabel)).toEqual(['30 min', '1 ora', '1,5 ore']);
});

it('adds and selects a typed date like one from the calendar', () => {
  const slot = { startsAt: '2026-05-08T12:00:00.000Z', durationMin: 90 };
  expect(manualSlot({ day: '2026-05-08', startMin: 840, durationMin: 90 })).toEqual(slot);
  expect(manualSlotLabel(slot)).toBe('Ven 8 mag · 14:00 – 15:30');
  expect(addManualSlot([], ['a', 'b', 'c'], slot)).toEqual({
    manual: [slot],
    selected: ['b', 'c', slot.startsAt],
  });
  expect(addManualSlot([slot], [], slot)).toEqual({ manual: [slot], selected: [slot.startsAt] });
  expect(addManualSlot([], [slot.startsAt], slot).selected).toEqual([slot.startsAt]);
});
