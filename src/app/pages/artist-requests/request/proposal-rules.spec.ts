import { describe, expect, it } from 'vitest';
import type { FreeWindow } from '../../../../../contract/calendar.ts';
import {
  datesToSendText,
  hoursText,
  keepValidSelection,
  parseHours,
  parsePriceCents,
  preselectWindows,
  priceText,
  proposalProblem,
  proposalProblemText,
  proposalSlots,
  toggleCapped,
  visibleWindows,
  windowHint,
  windowLabel,
} from './proposal-rules.ts';

function window(startsAt: string, changes: Partial<FreeWindow> = {}): FreeWindow {
  return {
    startsAt,
    endsAt: '2026-05-04T12:00:00.000Z',
    freeMinutes: 240,
    preferred: false,
    matchesClientPreference: false,
    ...changes,
  };
}

describe('the form for a proposal', () => {
  it.each<[string, number | null]>([
    ['150', 15_000],
    ['€ 1.200', 120_000],
    ['1 200', 120_000],
    ['1.005', 100_500],
    ['1.234,00', 123_400],
    ['12,00', 1200],
    ['49,50', null],
    ['1.23', null],
    ['0', 0],
    ['20000', 2_000_000],
    ['20000,01', null],
    ['12,345', null],
    ['1.2.3', null],
    ['-5', null],
    ['', null],
    [' € ', null],
    ['tanto', null],
  ])('parses the price %j as %j cents', (text, cents) => expect(parsePriceCents(text)).toBe(cents));

  it.each<[string, number | null]>([
    ['7', 7],
    [' 12 ore', 12],
    ['2,5', 3],
    ['250', 200],
    ['', 4],
    ['0', 4],
    ['-3', 4],
    ['tante', 4],
  ])('parses %j as %i hours', (text, hours) => expect(parseHours(text)).toBe(hours));

  it('prefills price and hours from the last proposal', () => {
    expect([null, 12_000, 12_050, 0].map(priceText)).toEqual(['', '120', '121', '0']);
    expect([null, 0, 3.6, 6].map(hoursText)).toEqual(['4', '4', '4', '6']);
  });

  it.each([
    ['', 'Scrivi un prezzo in euro: il cliente lo vede prima di scegliere la data.'],
    ['25.000', 'Il prezzo può essere al massimo {amount}.'],
  ])('explains what is wrong with the price %j', (price, text) => {
    expect(proposalProblemText('PRICE', price)[0]).toBe(text);
  });

  it('asks for a price before it asks for a date', () => {
    expect(proposalProblem(null, [])).toBe('PRICE');
    expect(proposalProblem(0, [])).toBe('SLOTS');
    expect(proposalProblem(0, ['a'])).toBeNull();
  });
});

describe('the dates of a proposal', () => {
  const windows = [
    window('a', { freeMinutes: 300 }),
    window('b', { freeMinutes: 180, preferred: true }),
    window('c', { freeMinutes: 600, preferred: true }),
  ];

  it('must be long enough, and start with those that suit the client', () => {
    expect(visibleWindows(windows, 4).map(({ startsAt }) => startsAt)).toEqual(['c', 'a']);
    expect(keepValidSelection(['x', 'c', 'a'], windows)).toEqual(['c', 'a']);
  });

  it('are preselected near the client if possible', () => {
    const near = window('2026-05-12T08:00:00.000Z');
    const far = window('2026-05-11T08:00:00.000Z', { isFurther: true });
    const now = '2026-05-04T08:00:00.000Z';
    expect(preselectWindows([far, near], now)).toEqual([near.startsAt]);
    expect(preselectWindows([far], now)).toEqual([far.startsAt]);
  });

  it('are preselected in two different cities if possible, one of them the artist’s own', () => {
    const [away, next, home] = ['11', '12', '13'].map((day) => `2026-05-${day}T08:00:00.000Z`);
    const journeys = [window(away, { city: 'Roma' }), window(next, { city: 'Torino' })];
    const now = '2026-05-04T08:00:00.000Z';
    expect(preselectWindows([...journeys, window(home)], now)).toEqual([away, home]);
    // The artist's usual studio isn't in the city on their profile.
    const [one, other] = [away, next].map((day) => window(day, { city: 'Roma' }));
    expect(preselectWindows([one, other, window(home, { city: 'Monza' })], now)).toEqual([away, home]);
  });

  it('are preselected in the same city if those in another suit the client less or are offered to others', () => {
    const [away, ...home] = ['11', '12', '13', '14'].map((day) => `2026-05-${day}T08:00:00.000Z`);
    const fair = window(away, { city: 'Milano' });
    const now = '2026-05-04T08:00:00.000Z';
    const wished = home.map((day) => window(day, { preferred: true }));
    expect(preselectWindows([...wished, fair], now)).toEqual(home.slice(0, 2));
    const offered = [{ ...fair, isOffered: true }, window(home[0], { isOffered: true })];
    expect(preselectWindows([...offered, window(home[1]), window(home[2])], now)).toEqual(home.slice(1));
  });

  it('are limited to three: a fourth replaces the first one selected', () => {
    expect(toggleCapped(['a', 'b', 'c'], 'd')).toEqual(['b', 'c', 'd']);
    expect(toggleCapped(['a', 'b', 'c'], 'b')).toEqual(['a', 'c']);
  });

  it('keep their own length if the artist typed them', () => {
    expect(proposalSlots(['a', 'm'], 3, [{ startsAt: 'm', durationMin: 90 }])).toEqual([
      { startsAt: 'a', durationMin: 180 },
      { startsAt: 'm', durationMin: 90 },
    ]);
  });

  it('show the time, the free hours, a city other than the artist’s, and whether they suit the client', () => {
    const free = window('2026-05-04T08:00:00.000Z');
    expect(windowLabel(free)).toBe('Lun 4 mag · 10:00 – 14:00');
    expect(windowHint(free)).toBe('4 ORE LIBERE');
    expect(windowHint({ ...free, matchesClientPreference: true })).toBe('VA AL CLIENTE · 4 ORE LIBERE');
    const away = { ...free, city: 'Roma' };
    expect(windowHint(away)).toBe('ROMA · 4 ORE LIBERE');
    expect(datesToSendText([away.startsAt], [away])).toMatch(/10:00.·.Roma$/);
  });
});
