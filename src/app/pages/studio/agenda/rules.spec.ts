import { describe, expect, it } from 'vitest';
import type { BookingConflict, HoursRule } from '../../../../../contract/shared.ts';
import type { AgendaEntry, StudioCalendar } from '../../../../../contract/studio-agenda.ts';
import { studioConflictLine } from './clashes.ts';
import { isAgendaDay, weekRangeLabel } from './days.ts';
import { type AgendaFilters, agendaFilters } from './filters.ts';
import {
  agendaCell,
  agendaColumns,
  agendaGrid,
  agendaRowStarts,
  artistHeads,
  unplacedTexts,
} from './grid.ts';
import { initialSlot, slotDayLabel, slotText } from './slots.ts';
import { agendaBookings, agendaDayMarks, agendaWeekList } from './week.ts';

const ROME = 'Europe/Rome';

/** `from` and `to` are times in UTC, such as "4T20:00" for 4 May 2026. Rome is two hours ahead. */
const entry = (id: string, from: string, to: string, more: Partial<AgendaEntry> = {}): AgendaEntry => ({
  id,
  kind: 'BOOKING',
  startsAt: `2026-05-0${from}:00.000Z`,
  endsAt: `2026-05-0${to}:00.000Z`,
  clientName: 'Marta Rossi',
  title: null,
  conflict: false,
  stationId: null,
  stationName: null,
  artistName: 'Nina Ferri',
  ...more,
});
const late = entry('late', '4T20:00', '4T23:00');
const chair = { id: 's1', name: 'Postazione 1' };
const seated = entry('seated', '4T08:00', '4T10:00', {
  stationId: chair.id,
  stationName: chair.name,
  artistName: 'Guest · Yuki Mori',
});
const calendar: StudioCalendar = {
  stationsEnabled: true,
  stations: [
    { ...chair, active: true, position: 1 },
    { id: 's2', name: 'Cortile', active: false, position: 0 },
  ],
  columns: [
    { memberId: 'nina', name: 'Nina Ferri', bookable: true, entries: [late], off: [] },
    { memberId: 'yuki', name: 'Guest · Yuki Mori', bookable: true, entries: [seated], off: [] },
    { memberId: 'paola', name: 'Paola Remondini', bookable: false, entries: [], off: [] },
  ],
  stationColumns: [{ station: chair, entries: [seated] }],
  noStation: [late],
};
const everything: AgendaFilters = { memberId: null, stationId: null };

it.each([
  ['2000-01-01', true],
  ['2100-12-31', true],
  ['1999-12-31', false],
  ['2101-01-01', false],
  ['2025-02-30', false],
  ['oggi', false],
])('checks whether %s is a valid day of the agenda: %s', (day, isShown) => {
  expect(isAgendaDay(day)).toBe(isShown);
});

it('shows one month in the label of a week, or both if it spans two', () => {
  expect(['2026-05-04', '2026-12-28'].map(weekRangeLabel)).toEqual(['4 – 10 MAG', '28 DIC – 3 GEN']);
});

describe('the table of a day', () => {
  it.each<[string, number, number, [number, number][], number[]]>([
    ['also has a row that begins at closing time', 600, 1200, [], [600, 720, 840, 960, 1080, 1200]],
    [
      'has a shorter row before closing if the hours don’t divide evenly',
      600,
      1140,
      [],
      [600, 720, 840, 960, 1080, 1140],
    ],
    [
      'continues for artists who work late',
      600,
      1200,
      [[1260, 1380]],
      [600, 720, 840, 960, 1080, 1200, 1320],
    ],
    ['begins earlier for artists who start early', 600, 840, [[510, 600]], [480, 600, 720, 840]],
    ['begins at midnight for appointments that last past it', 120, 240, [[-60, 60]], [0, 120, 240]],
  ])('%s', (_, open, close, taken, starts) => {
    const intervals = taken.map(([start, end]) => ({ start, end }));
    expect(agendaRowStarts(open, close, intervals)).toEqual(starts);
  });

  const taken = (start: number, end: number, label: string, conflict = false, isBlock = false) => ({
    start,
    end,
    label,
    conflict,
    isBlock,
  });
  it.each([
    ['is free if an appointment ends when it begins', [taken(480, 600, 'Leo')], 'free', ''],
    ['names the longest appointment', [taken(600, 640, 'Leo'), taken(640, 720, 'Ada')], 'booked', 'Ada'],
    [
      'names the first of two equally long appointments',
      [taken(600, 660, 'Leo'), taken(660, 720, 'Ada')],
      'booked',
      'Leo',
    ],
    [
      'marks overlapping appointments',
      [taken(600, 700, 'Leo'), taken(690, 720, 'Ada')],
      'conflict',
      'CONFLITTO',
    ],
    ['marks conflicts reported by the server', [taken(600, 700, 'Leo', true)], 'conflict', 'CONFLITTO'],
    ['shows other busy time', [taken(0, 1440, 'Occupato', false, true)], 'taken', 'Occupato'],
    [
      'shows an appointment rather than other busy time',
      [taken(0, 1440, 'Yuki', false, true), taken(600, 640, 'Leo')],
      'booked',
      'Leo',
    ],
  ])('has a cell that %s', (_, intervals, state, label) => {
    expect(agendaCell(intervals, 600)).toEqual({ state, label });
  });

  it('has a column for each station, or for each artist if stations are off', () => {
    const read = (each: StudioCalendar, filters = everything) =>
      agendaColumns(each, filters).map(({ head, entries }) => [head, ...entries.map(({ label }) => label)]);
    expect(read(calendar)).toEqual([['ST 1', 'Yuki']]);
    expect(read(calendar, { ...everything, memberId: 'nina' })).toEqual([['ST 1', 'Occupato', 'Occupato']]);
    const withoutStations = { ...calendar, stationsEnabled: false, stationColumns: [] };
    expect(read(withoutStations)).toEqual([
      ['NINA', 'Marta'],
      ['GUEST', 'Marta'],
    ]);
    expect(read({ ...calendar, stationColumns: [] })).toEqual([]);
    const [left, ...others] = calendar.columns;
    const columns = [...others, { ...left, bookable: false }];
    expect(read({ ...withoutStations, columns })).toEqual([
      ['GUEST', 'Marta'],
      ['NINA', 'Marta'],
    ]);
    expect(artistHeads(['Nina Ferri', 'nina De Rossi', 'Nina', 'Leo Sala'])).toEqual([
      'NINA F.',
      'NINA R.',
      'NINA',
      'LEO',
    ]);
  });

  it('is followed by the appointments without a station', () => {
    const text = (filters: Parameters<typeof unplacedTexts>[1], day = '2026-05-04') =>
      unplacedTexts(calendar, filters, day, ROME);
    expect(text(everything)).toEqual(['Nina 22:00 – 01:00']);
    expect(text(everything, '2026-05-05')).toEqual(['Nina 22:00 – 01:00']);
    expect([text({ ...everything, memberId: 'yuki' }), text({ ...everything, stationId: 's1' })]).toEqual([
      [],
      [],
    ]);
  });
});

it('ignores filters for artists and stations that can’t be booked', () => {
  expect(agendaFilters(calendar, 'nina', 's1')).toEqual({ memberId: 'nina', stationId: 's1' });
  expect(agendaFilters(calendar, 'paola', 's2')).toEqual(everything);
  expect(agendaFilters(null, 'nina', 's1')).toEqual(everything);
});

it('shows an appointment that lasts past midnight on both days', () => {
  const week = ['2026-05-04', '2026-05-05', '2026-05-06'];
  const rules: HoursRule[] = [
    { weekday: 1, startMin: 600, endMin: 1200 },
    { weekday: 2, startMin: 600, endMin: 1200 },
  ];
  const bookings = agendaBookings(calendar, everything);
  expect([...agendaDayMarks(bookings, week, ROME)]).toEqual([
    ['2026-05-04', 'busy'],
    ['2026-05-05', 'busy'],
  ]);
  const days = agendaWeekList(bookings, calendar.columns, week, '2026-05-05', ROME, rules);
  expect(days.map(({ label, status }) => [label, status])).toEqual([
    ['LUN 4 MAG', '2 prenotazioni'],
    ['MAR 5 MAG', '1 prenotazione'],
    ['MER 6 MAG', 'Chiuso'],
  ]);
  expect(days[0].rows).toMatchObject([
    { name: 'Yuki Mori', sub: 'Marta Rossi · ST 1', time: '10:00 – 12:00' },
    { name: 'Nina Ferri', sub: 'Marta Rossi', time: '22:00 – 01:00' },
  ]);
});

it('shows a day as full only if no artist has time', () => {
  const block = (from: string, to: string) => entry(from, from, to, { kind: 'BLOCK' });
  const holiday = [block('3T22:00', '4T22:00')];
  const hours = [block('4T08:00', '4T12:00'), block('4T12:00', '4T18:00')];
  const statusOf = (...people: AgendaEntry[][]) => {
    const columns = people.map((entries) => ({ memberId: '', name: '', bookable: true, entries, off: [] }));
    const rules: HoursRule[] = [{ weekday: 1, startMin: 600, endMin: 1200 }];
    return agendaWeekList([], columns, ['2026-05-04'], '2026-05-05', ROME, rules)[0].status;
  };
  expect(statusOf(holiday, hours)).toBe('Occupato');
  expect([statusOf(holiday, []), statusOf(holiday, hours.slice(1)), statusOf()]).toEqual([
    ...['Libero', 'Libero', 'Libero'],
  ]);
});

it('shows when an artist doesn’t work, and hides no hour in which the artist can be booked', () => {
  const off = [
    ['2026-05-03T18:00:00.000Z', '2026-05-04T09:00:00.000Z'],
    ['2026-05-04T12:00:00.000Z', '2026-05-06T08:00:00.000Z'],
  ].map(([startsAt, endsAt]) => ({ startsAt, endsAt }));
  const columns = [{ memberId: 'nina', name: 'Nina Ferri', bookable: true, entries: [], off }];
  const ofNina = { ...everything, memberId: 'nina' };
  for (const stationsEnabled of [true, false]) {
    const { rows } = agendaGrid(
      agendaColumns({ ...calendar, stationsEnabled, columns }, ofNina),
      '2026-05-04',
      ROME,
    );
    const work = rows.map(({ time, cells }) => [time, cells[0].label]);
    expect(work.filter(([, label]) => label === 'Non lavora').map(([time]) => time)).toEqual([
      ...['14:00', '16:00', '18:00', '20:00'],
    ]);
  }
  const week = agendaWeekList([], columns, ['2026-05-04', '2026-05-05'], '2026-05-04', ROME, null);
  expect(week.map(({ status }) => status)).toEqual(['Libero', 'Non lavora']);
});

it('shows a station as free only while the studio is open and the selected artist has time', () => {
  const rules: HoursRule[] = [{ weekday: 1, startMin: 600, endMin: 840 }];
  const busy = entry('busy', '4T08:00', '4T10:00', { kind: 'BLOCK' });
  const columns = [{ ...calendar.columns[0], entries: [busy] }];
  const free = { ...calendar, columns, stationColumns: [{ station: chair, entries: [] }] };
  const labels = (memberId: string | null, day = '2026-05-04') =>
    agendaGrid(agendaColumns(free, { ...everything, memberId }), day, ROME, rules).rows.map(
      ({ cells }) => cells[0].label,
    );
  expect([labels(null), labels('nina')]).toEqual([
    ['', '', 'Chiuso'],
    ['Occupato', '', 'Chiuso'],
  ]);
  expect(new Set(labels(null, '2026-05-05'))).toEqual(new Set(['Chiuso']));
});

describe('the time of a new booking', () => {
  const everyDay = (startMin: number, endMin: number) =>
    ([1, 2, 3, 4, 5, 6, 7] as const).map((weekday) => ({ weekday, startMin, endMin }));
  const [today, tomorrow] = ['2026-05-04', '2026-05-05'];

  it.each([
    ['today in the afternoon', today, 600, everyDay(600, 1200), today, 840],
    ['in the current half hour', today, 910, everyDay(600, 1200), today, 900],
    ['in the last half hour before closing', today, 1185, everyDay(600, 1200), today, 1170],
    ['tomorrow after closing time', today, 1205, everyDay(600, 1200), tomorrow, 840],
    ['today when the agenda shows the past', '2026-05-01', 600, null, today, 840],
    ['two hours before an early closing', tomorrow, 600, everyDay(600, 900), tomorrow, 780],
    ['at the opening of a short day', tomorrow, 600, everyDay(600, 630), tomorrow, 600],
  ])('is by default %s', (_, shown, nowMin, rules, day, startMin) => {
    expect(initialSlot(shown, { today, nowMin }, rules)).toEqual({ day, startMin, durationMin: 180 });
  });

  it('is shown with the day and the station', () => {
    const label = (day: string) => slotDayLabel(day, today);
    expect([today, tomorrow, '2026-05-10', '2026-05-11'].map(label)).toEqual([
      'Oggi',
      'Domani',
      'Dom 10',
      'Lun 11 mag',
    ]);
    const slot = { day: tomorrow, startMin: 1380, durationMin: 120 };
    expect(slotText('Vetrina', slot, 'Domani')).toBe('Domani · Vetrina · 23:00 – 01:00');
  });
});

it.each<[Partial<BookingConflict>, string]>([
  [
    { rule: 'STATION_DOUBLE', stationName: 'Vetrina', otherName: 'Leo' },
    'Vetrina è già occupata dalle 10:00 alle 12:00 da Leo.',
  ],
  [{ rule: 'STATION_DOUBLE' }, 'La postazione è già occupata dalle 10:00 alle 12:00.'],
  [{ rule: 'OUTSIDE_STUDIO_HOURS' }, 'Lo studio il 4 maggio è chiuso.'],
  [
    { rule: 'OUTSIDE_STUDIO_HOURS', workFrom: '10:00', workTo: '20:00' },
    'Lo studio il 4 maggio è aperto dalle 10:00 alle 20:00.',
  ],
  [{ rule: 'ARTIST_DOUBLE', otherName: 'Marta' }, 'Nina ha già Marta dalle 10:00 alle 12:00.'],
  [{ rule: 'ARTIST_DOUBLE' }, 'Nina ha già un impegno dalle 10:00 alle 12:00.'],
  [
    { rule: 'GUEST_OUTSIDE', guestFrom: '2026-05-13', guestTo: '2026-05-19' },
    'Nina è qui dal 13 al 19 maggio: il 4 maggio non è in negozio, qualunque postazione tu scelga.',
  ],
  [
    { rule: 'GUEST_OUTSIDE', guestFrom: '2026-05-30', guestTo: '2026-06-02' },
    'Nina è qui dal 30 maggio al 2 giugno: il 4 maggio non è in negozio, qualunque postazione tu scelga.',
  ],
  [
    { rule: 'OUTSIDE_AVAILABILITY', workFrom: '10:00', workTo: '18:00' },
    'Nina il 4 maggio lavora dalle 10:00 alle 18:00.',
  ],
])('explains the conflict %o', (changes, line) => {
  const { startsAt, endsAt } = seated;
  const nothing = { stationName: null, otherName: null, workFrom: null, workTo: null };
  const conflict = { ...nothing, guestFrom: null, guestTo: null, startsAt, endsAt, ...changes };
  expect(studioConflictLine(conflict as BookingConflict, 'Nina', '2026-05-04', ROME)).toBe(line);
});
