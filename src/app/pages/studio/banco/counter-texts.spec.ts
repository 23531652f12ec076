import { describe, expect, it } from 'vitest';
import type { CounterSnapshot } from '../../../../../contract/studio-agenda.ts';
import { counterSummary, counterView } from './counter-texts.ts';
import { nextHalfHour } from '../../../domain/dates/calendar-slots.ts';
import { fitCounterLength, counterLengths, counterStarts } from './free-window.ts';

const at = (time: string) => `2026-05-04T${time}:00.000Z`;
const person = { memberId: 'm2', name: 'Irene Bortolan' };
const snapshot = (changes: Partial<CounterSnapshot> = {}): CounterSnapshot => ({
  now: at('13:10'),
  timezone: 'Europe/Rome',
  open: true,
  closesAt: at('18:00'),
  stations: null,
  free: [],
  busy: [],
  ...changes,
});
const stations = (total: number, freeNow: number, nextFreeAt: string | null = at('14:30')) => ({
  stations: { total, freeNow, nextFreeAt },
});
const busy = { ...person, reason: 'BOOKING', until: at('14:00'), arrivesOn: null } as const;
const free = {
  ...person,
  until: 'CLOSING',
  freeUntil: at('18:00'),
  nextClient: null,
  station: null,
} as const;

it.each<[Partial<CounterSnapshot>, string]>([
  [{ open: false, free: [free] }, 'Lo studio è chiuso adesso.'],
  [stations(3, 1), 'Una postazione libera adesso. La seconda si libera alle 16:30.'],
  [stations(3, 0), 'Nessuna postazione libera adesso. La prima si libera alle 16:30.'],
  [stations(3, 1, null), 'Una postazione libera adesso.'],
  [stations(1, 1), 'La postazione è libera adesso.'],
  [stations(3, 3), 'Tutte le postazioni libere adesso.'],
  [stations(15, 10), 'Dieci postazioni libere adesso. Un’altra si libera alle 16:30.'],
  [stations(15, 12), '12 postazioni libere adesso. Un’altra si libera alle 16:30.'],
  [{ free: [free, free] }, 'Due artisti liberi adesso.'],
  [{ busy: [busy] }, 'Nessuno è libero adesso. Il primo si libera alle 16:00.'],
  [{ busy: [{ ...busy, reason: 'NO_STATION' }] }, 'Nessuno è libero adesso.'],
])('summarises how many artists or stations are free: %j', (changes, text) =>
  expect(counterSummary(snapshot(changes), 'Europe/Rome')).toBe(text),
);

it('shows how long each artist is free, and what comes next', () => {
  const nextClient = { firstName: 'Olga', lastInitial: 'T' };
  const view = counterView(
    snapshot({
      free: [
        {
          ...free,
          until: 'NEXT_BOOKING',
          freeUntil: at('16:00'),
          nextClient,
          station: { id: 's', name: 'Specchio' },
        },
        { ...free, freeUntil: at('17:00') },
        free,
      ],
      busy: [
        busy,
        { ...busy, until: null, reason: 'NO_STATION' },
        { ...busy, until: null, reason: 'ARRIVES_LATER', arrivesOn: '2026-05-07' },
      ],
    }),
    Date.parse(at('13:10')),
  );
  expect(view.clock).toBe('15:10');
  expect(view.free.map(({ free, detail }) => `${free}: ${detail}`)).toEqual([
    '2h 50m: Specchio · poi ha Olga T. alle 18:00',
    '3h 50m: Libero fino alle 19:00',
    '4h 50m: Libero fino alla chiusura',
  ]);
  expect(view.busy.map(({ until }) => until)).toEqual([
    'fino alle 16:00',
    'nessuna postazione libera',
    'arriva il 7 mag',
  ]);
});

describe('a free window', () => {
  const clock = (minutes: number[]) => minutes.map((minute) => minute / 60);

  it.each([
    [15 * 60 + 10, 18 * 60, [15.5, 16, 17], [1, 2, 2.5]],
    [17 * 60 + 50, 18 * 60, [18], [0.5]],
    [20 * 60, 24 * 60, [20, 21, 22, 23], [1, 2, 3, 4]],
    [23 * 60 + 31, 24 * 60, [23.5], [0.5]],
    [10 * 60, 20 * 60, [10, 11, 12, 13, 14, 15, 16, 17, 18, 19], [1, 2, 3, 4, 5]],
  ])('from minute %i to %i has start times and lengths that fit', (fromMin, untilMin, starts, lengths) => {
    const first = nextHalfHour(fromMin);
    expect(clock(counterStarts({ fromMin, untilMin }, first))).toEqual(starts);
    expect(clock(counterLengths(first, untilMin))).toEqual(lengths);
  });

  it('shortens a session that would end too late', () => {
    expect(fitCounterLength(17 * 60, 150, 18 * 60)).toBe(60);
    expect(fitCounterLength(15 * 60, 150, 18 * 60)).toBe(120);
  });
});
