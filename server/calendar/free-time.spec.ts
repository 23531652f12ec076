import { describe, expect, it } from 'vitest';
import { toWindow } from '../areas/artist-calendar/free-windows.ts';
import { HOUR, MINUTE } from '../base/clock.ts';
import { daysOf, openHours } from './days.ts';
import { freeStretches, obstaclesOf, type PersonCalendar, type Taken } from './person-calendar.ts';
import { contains, intersect, mergeSpans, subtract, type Span } from './spans.ts';

const ROME = 'Europe/Rome';
const span = (start: number, end: number): Span => ({ start, end });
/** Parses "10-13 15-18" into spans on a number line. */
const spans = (text: string) =>
  text
    .split(' ')
    .filter(Boolean)
    .map((each) => span(...(each.split('-').map(Number) as [number, number])));
const written = (list: readonly Span[]) => list.map(({ start, end }) => `${start}-${end}`).join(' ');

describe('spans', () => {
  it.each([
    ['10-20', '12-13', '10-12 13-20'],
    ['10-20', '8-11 19-25', '11-19'],
    ['10-20', '10-20', ''],
    ['10-20', '20-22 8-10', '10-20'],
    ['10-14 14-20', '13-15', '10-13 15-20'],
    ['1-3 5-7 9-11', '2-6 6-10', '1-2 10-11'],
    ['1-3 5-7', '', '1-3 5-7'],
  ])('%s without %s is %s', (all, taken, left) => {
    expect(written(subtract(spans(all), spans(taken)))).toBe(left);
  });

  it('can be merged and intersected, and contain each other', () => {
    expect(written(mergeSpans(spans('5-7 1-3 3-4 6-9')))).toBe('1-4 5-9');
    expect(written(intersect(spans('1-5 8-12'), spans('3-9 11-20')))).toBe('3-5 8-9 11-12');
    expect(contains(spans('1-3 3-6'), span(2, 5))).toBe(true);
    expect(contains(spans('1-3 4-6'), span(2, 5))).toBe(false);
  });
});

/** Parses a time in Rome. It is summer time, unless the text has an offset. */
const rome = (text: string) => Date.parse(text.length > 16 ? text : `${text}+02:00`);
const utc = (list: readonly Span[]) =>
  list.map(({ start, end }) => `${new Date(start).toISOString().slice(5, 16)} ${(end - start) / HOUR}h`);

const everyDay = (startMin: number, endMin: number) =>
  ([1, 2, 3, 4, 5, 6, 7] as const).map((weekday) => ({ weekday, startMin, endMin }));

describe('working hours', () => {
  it.each([
    ['the day on which summer time begins', '2026-03-29', 0, 1440, ['03-28T23:00 23h']],
    ['the hours after the clocks have changed', '2026-03-29', 600, 1200, ['03-29T08:00 10h']],
    ['hours that begin in the skipped hour', '2026-03-29', 150, 360, ['03-29T01:30 2.5h']],
    ['the day on which summer time ends', '2026-10-25', 0, 1440, ['10-24T22:00 25h']],
    ['hours that include the repeated hour', '2026-10-25', 60, 240, ['10-24T23:00 4h']],
    ['an ordinary day', '2026-05-04', 600, 1200, ['05-04T08:00 10h']],
  ])('are correct for %s', (_case, day, startMin, endMin, expected) => {
    const noon = Date.parse(`${day}T12:00:00Z`);
    const days = daysOf(ROME, span(noon, noon + 1));
    expect(days.map(({ key }) => key)).toEqual([day]);
    expect(utc(openHours({ zone: ROME, hours: everyDay(startMin, endMin) }, days))).toEqual(expected);
  });

  it('that continue past midnight are one span', () => {
    const days = daysOf(ROME, span(rome('2026-05-04T12:00'), rome('2026-05-05T12:00')));
    const hours = [
      { weekday: 1 as const, startMin: 1200, endMin: 1440 },
      { weekday: 2 as const, startMin: 0, endMin: 120 },
    ];
    expect(utc(openHours({ zone: ROME, hours }, days))).toEqual(['05-04T18:00 6h']);
  });
});

const taken = (kind: Taken['kind'], start: string, end: string, more: Partial<Taken> = {}): Taken => ({
  personId: 'nina',
  entryId: `${kind} ${start}`,
  kind,
  who: null,
  studioId: null,
  live: kind === 'APPOINTMENT',
  start: rome(start),
  end: rome(end),
  ...more,
});
const calendar = (list: Taken[], more: Partial<PersonCalendar> = {}): PersonCalendar => ({
  zone: ROME,
  pause: 0,
  maxPerDay: null,
  hours: everyDay(600, 1200),
  journeys: [],
  taken: list,
  ...more,
});
const MONDAY = span(rome('2026-05-04T00:00'), rome('2026-05-05T00:00'));

describe('free time', () => {
  const appointment = taken('APPOINTMENT', '2026-05-04T13:00', '2026-05-04T15:00');
  const cases: [string, PersonCalendar, string[], { from?: string; hours?: number }?][] = [
    ['is the whole working day if the calendar is empty', calendar([]), ['05-04T08:00 10h']],
    ['excludes appointments', calendar([appointment]), ['05-04T08:00 3h', '05-04T13:00 5h']],
    [
      'excludes the break before and after an appointment',
      calendar([appointment], { pause: 30 * MINUTE }),
      ['05-04T08:00 2.5h', '05-04T13:30 4.5h'],
    ],
    [
      'needs no break around blocked time or completed appointments',
      calendar(
        [
          taken('BLOCKED', '2026-05-04T10:00', '2026-05-04T12:00'),
          taken('APPOINTMENT', '2026-05-04T13:00', '2026-05-04T15:00', { live: false }),
        ],
        { pause: 30 * MINUTE },
      ),
      ['05-04T10:00 1h', '05-04T13:00 5h'],
    ],
    [
      'excludes gaps that are too short for the session',
      calendar([appointment]),
      ['05-04T13:00 5h'],
      { hours: 4 },
    ],
    ['excludes the past', calendar([appointment]), ['05-04T14:30 3.5h'], { from: '2026-05-04T16:30' }],
    ['excludes days with the maximum number of appointments', calendar([appointment], { maxPerDay: 1 }), []],
    [
      'includes days that can take another appointment',
      calendar([appointment], { maxPerDay: 2 }),
      ['05-04T08:00 3h', '05-04T13:00 5h'],
    ],
    [
      'excludes busy time that began the day before',
      calendar([taken('BUSY', '2026-05-03T22:00', '2026-05-04T11:00')]),
      ['05-04T09:00 9h'],
    ],
    ['doesn’t exist without working hours', calendar([], { hours: [] }), []],
  ];
  it.each(cases)('%s', (_case, person, expected, { from = '2026-05-04T00:00', hours = 1 } = {}) => {
    const days = daysOf(ROME, MONDAY);
    const opening = openHours(person, days);
    const options = { from: rome(from), length: hours * HOUR, opening };
    expect(utc(freeStretches(person, days, options))).toEqual(expected);
  });
});

describe('the conflicts of an appointment', () => {
  const person = calendar(
    [
      taken('APPOINTMENT', '2026-05-04T10:00', '2026-05-04T12:00'),
      taken('APPOINTMENT', '2026-05-04T23:00', '2026-05-05T02:00'),
      taken('BLOCKED', '2026-05-04T16:00', '2026-05-04T17:00'),
    ],
    { pause: 30 * MINUTE },
  );
  it.each([
    ['12:30', '16:00', []],
    ['12:29', '16:00', ['10:00']],
    ['12:10', '16:30', ['16:00', '10:00']],
    ['17:00', '22:30', []],
    ['17:00', '22:31', ['23:00']],
  ])('from %s to %s are all found', (start, end, expected) => {
    const planned = span(rome(`2026-05-04T${start}`), rome(`2026-05-04T${end}`));
    expect(obstaclesOf(person, planned).map(({ entryId }) => entryId?.slice(-5))).toEqual(expected);
  });
});

describe('a time offered to a client', () => {
  const stretch = span(rome('2026-05-04T10:00'), rome('2026-05-04T18:00'));
  const now = rome('2026-05-01T10:00');
  const asks = { prefDays: [] as number[], prefTime: null, timeWindow: null };
  it.each([
    ['none', asks, 180, ['05-04T08:00', 480, false, false]],
    ['Mondays', { ...asks, prefDays: [1] }, 180, ['05-04T08:00', 480, true, true]],
    ['Tuesdays, on a Monday', { ...asks, prefDays: [2] }, 180, ['05-04T08:00', 480, false, false]],
    ['afternoons', { ...asks, prefTime: 'AFTERNOON' }, 180, ['05-04T11:00', 300, true, true]],
    [
      'afternoons, for a session that is too long for them',
      { ...asks, prefTime: 'AFTERNOON' },
      360,
      ['05-04T08:00', 480, false, false],
    ],
    ['mornings', { ...asks, prefTime: 'MORNING' }, 360, ['05-04T08:00', 480, true, true]],
  ] as const)(
    'follows the client’s preferences if possible: %s',
    (_case, preference, durationMin, expected) => {
      const window = toWindow(stretch, { durationMin, timezone: ROME, preference, now });
      const { startsAt, endsAt, freeMinutes, preferred, matchesClientPreference } = window;
      expect(Date.parse(endsAt) - Date.parse(startsAt)).toBe(durationMin * MINUTE);
      expect([startsAt.slice(5, 16), freeMinutes, preferred, matchesClientPreference]).toEqual(expected);
    },
  );
});
