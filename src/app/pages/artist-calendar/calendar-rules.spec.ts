import { describe, expect, it } from 'vitest';
import type { Booking, CalendarAppointment, CalendarDay } from '../../../../contract/calendar.ts';
import { addMonthsToKey, weekOf } from '../../domain/dates/calendar-days.ts';
import { calendarTitle, viewWindow } from './days/calendar-views.ts';
import { type HoursSource, dayHours, gridHours, hoursLine } from './days/hours.ts';
import { type CalendarItem, busyIntervals, itemsOfDay, splitContext } from './days/items.ts';
import { eventBlocks, gridHeight, hourLabels, nowLine, offHoursShading } from './days/layout.ts';
import { monthCells } from './days/month.ts';
import { buildGapCards } from './gaps/gap-cards.ts';
import {
  type Grid,
  canLand,
  dragTarget,
  findObstacle,
  keyStepTarget,
  minuteAtOffset,
  tapMoveTarget,
} from './moving/places.ts';
import { buildBookingVm, contactLinks } from './sheets/booking-view.ts';
import { readOfferedMap, recordOffer } from './sheets/sent-offers.ts';
import { matchView } from './sheets/slot-view.ts';

const MONDAY = '2026-05-04';
const ROME = 'Europe/Rome';
const HOURS = { openMin: 600, closeMin: 1200 };

function day(key: string, change: Partial<CalendarDay> = {}): CalendarDay {
  return {
    day: key,
    hours: { startMin: 600, endMin: 1200 },
    appointments: [],
    cancelled: [],
    blocked: [],
    busy: [],
    unavailable: null,
    free: [],
    context: null,
    ...change,
  };
}

const appointment = (hour: string, change: Partial<CalendarAppointment> = {}): CalendarAppointment => ({
  id: hour,
  status: 'CONFIRMED',
  startsAt: `${MONDAY}T${hour}:00.000Z`,
  durationMin: 120,
  client: { firstName: 'Giulia', lastInitial: 'R' },
  clientName: 'Giulia Rossi',
  submissionId: null,
  projectWord: 'Costato',
  ...change,
});

const item = (startMin: number, durationMin: number, change: Partial<CalendarItem> = {}): CalendarItem => ({
  key: `appointment:${startMin}`,
  id: String(startMin),
  source: 'appointment',
  kind: 'confermato',
  day: MONDAY,
  startMin,
  durationMin,
  label: 'Leo B.',
  who: 'Leo B.',
  status: 'CONFIRMED',
  submissionId: null,
  movable: true,
  ...change,
});

describe('the visible days', () => {
  it.each([
    ['2026-05-04', '2026-05-04'],
    ['2026-05-05', '2026-05-04'],
    ['2026-05-07', '2026-05-06'],
    ['2026-05-09', '2026-05-08'],
    ['2026-05-10', '2026-05-08'],
  ])('in the three-day view around %s start on %s, within the same week', (selected, first) => {
    const shown = viewWindow('3-giorni', selected);
    expect([shown[0], shown.length]).toEqual([first, 3]);
    expect(shown.every((key) => weekOf(selected).includes(key))).toBe(true);
  });

  it('have a title in each view', () => {
    const title = (first: string) => calendarTitle('3-giorni', viewWindow('3-giorni', first), first);
    expect([title('2026-05-06'), title('2026-04-30')]).toEqual(['5 – 7 mag', '29 apr – 1 mag']);
    expect(calendarTitle('giorno', [MONDAY], MONDAY)).toBe('LUN 4 mag');
    expect(calendarTitle('mese', [MONDAY], MONDAY)).toBe('Maggio 2026');
    expect(addMonthsToKey('2025-01-31', 1)).toBe('2025-02-28');
    expect(addMonthsToKey('2025-01-15', -1)).toBe('2024-12-15');
  });
});

describe('the blocks of a day', () => {
  it('show their label, kind and time, and only active appointments can be moved', () => {
    const items = itemsOfDay(
      day(MONDAY, {
        appointments: [
          appointment('08:00'),
          appointment('12:00', { status: 'PENDING', projectWord: 'giulia' }),
        ],
        cancelled: [appointment('10:00', { status: 'CANCELLED' })],
        blocked: [
          { id: 'b', startsAt: `${MONDAY}T16:00:00.000Z`, durationMin: 60, note: ' ', labelText: 'Bloccato' },
        ],
        busy: [
          { id: 'n', startsAt: '2026-05-03T21:00:00.000Z', durationMin: 180, allDay: false, title: 'Treno' },
        ],
        free: [
          { startsAt: `${MONDAY}T15:00:00.000Z`, durationMin: 60, offered: true, openSlotId: 's' },
          { startsAt: `${MONDAY}T14:00:00.000Z`, durationMin: 60, offered: false, openSlotId: null },
        ],
      }),
      ROME,
      HOURS,
    );
    expect(
      items.map(({ label, kind, startMin, durationMin, movable }) => [
        label,
        kind,
        startMin,
        durationMin,
        movable,
      ]),
    ).toEqual([
      ['Treno', 'bloccato', 0, 120, false],
      ['Giulia R. · costato', 'confermato', 600, 120, true],
      ['Disdetta · Giulia R.', 'disdetta', 720, 120, false],
      ['Giulia R.', 'attesa', 840, 120, true],
      ['Disponibile', 'bloccato', 1020, 60, false],
      ['Bloccato', 'bloccato', 1080, 60, false],
    ]);
    expect(busyIntervals(items, 30).map(({ startMin, padMin }) => [startMin, padMin])).toEqual([
      [0, 0],
      [600, 30],
      [840, 30],
      [1080, 0],
    ]);
  });

  it('show a guest stay only in gaps of at least half an hour', () => {
    const guest = item(600, 540, { key: `context:${MONDAY}`, source: 'context', movable: false });
    const pieces = splitContext([guest, item(660, 120), item(800, 100)]).filter(
      ({ source }) => source === 'context',
    );
    expect(pieces.map(({ startMin, durationMin }) => [startMin, durationMin])).toEqual([
      [600, 60],
      [900, 240],
    ]);
    expect(splitContext([guest])).toEqual([guest]);
  });
});

describe('the calendar grid', () => {
  const source: HoursSource = {
    week: null,
    rules: [{ weekday: 2, startMin: 570, endMin: 1140 }],
    days: new Map([
      [MONDAY, day(MONDAY, { hours: { startMin: 600, endMin: 1080 } })],
      ['2026-05-06', day('2026-05-06', { hours: null })],
    ]),
  };
  const shown = [MONDAY, '2026-05-05', '2026-05-06'];

  it('covers the working hours of all visible days, and appointments outside them', () => {
    expect(gridHours(shown, source, [])).toEqual({ openMin: 540, closeMin: 1140 });
    expect(gridHours(shown, source, [item(495, 90)])).toEqual({ openMin: 480, closeMin: 1140 });
    expect(gridHours(shown, source, [item(420, 60, { source: 'busy' })])).toEqual({
      openMin: 540,
      closeMin: 1140,
    });
    expect(dayHours('2026-05-06', source)).toBeNull();
    expect(hoursLine('2026-05-05', source)).toBe('Giornata 9:30 – 19:00');
    expect(hoursLine('2026-05-06', source)).toBe('Giorno di chiusura');
  });

  it('is extended for late appointments even if the artist has no working hours', () => {
    const none: HoursSource = { week: null, rules: [], days: new Map() };
    const grid = gridHours(shown, none, [item(1290, 60)]);
    expect([gridHours(shown, none, []), grid]).toEqual([HOURS, { openMin: 600, closeMin: 1380 }]);
    expect(offHoursShading(MONDAY, grid, none)).toEqual([]);
  });

  it('shades the time outside a day’s working hours', () => {
    expect(offHoursShading('2026-05-05', { openMin: 540, closeMin: 1140 }, source)).toEqual([
      { topPct: 0, heightPct: 5 },
    ]);
    expect(offHoursShading('2026-05-06', HOURS, source)).toEqual([{ topPct: 0, heightPct: 100 }]);
  });

  it('clips blocks, shows overlapping ones side by side, and hides the hour label behind the current time', () => {
    expect([gridHeight({ openMin: 600, closeMin: 960 }), gridHeight(HOURS)]).toEqual([360, 430]);
    const blocks = eventBlocks([MONDAY], [item(540, 120), item(480, 60), item(1140, 240)], HOURS);
    expect(blocks.map(({ height, translate }) => [height, translate.split(' ').at(-1)])).toEqual([
      ['10cqh', '0cqh'],
      ['10cqh', '90cqh'],
    ]);
    const called = item(630, 60, { source: 'cancelled' });
    const atOnce = eventBlocks([MONDAY], [item(600, 120), item(660, 120), called, item(900, 60)], HOURS);
    expect(atOnce.map(({ width }) => width.at(-2))).toEqual(['2', '2', '1', '1']);
    expect(nowLine(599, HOURS)).toBeNull();
    const covered = hourLabels(HOURS, nowLine(610, HOURS)).filter((label) => label.covered);
    expect(covered.map(({ text }) => text)).toEqual(['10:00']);
  });

  it.each([
    ['2027-02-10', 28, 0],
    ['2026-11-10', 42, 6],
  ])('for the month of %s has %i cells, the first %i of them empty', (selected, count, lead) => {
    const cells = monthCells(
      selected,
      new Map([[selected, [item(600, 60), item(700, 60), item(800, 60), item(900, 60)]]]),
    );
    expect([cells.length, cells.findIndex(Boolean)]).toEqual([count, lead]);
    const chosen = cells.find((cell) => cell?.selected);
    expect([chosen?.dots.length, chosen?.aria.endsWith(', 4 impegni')]).toEqual([3, true]);
  });
});

describe('moving an appointment', () => {
  const [moved, leo] = [item(600, 180, { key: 'own' }), item(900, 120)];
  const grid: Grid = { days: [MONDAY, '2026-05-05'], hours: HOURS, width: 200, height: 430 };
  const at = (startMin: number, durationMin = 180, key = MONDAY) => ({ day: key, startMin, durationMin });

  it('is blocked by other appointments and the buffer around them', () => {
    const obstacle = (startMin: number, bufferMin: number) =>
      findObstacle([moved, leo], 'own', at(startMin), bufferMin);
    expect(obstacle(720, 0)).toBeNull();
    expect(obstacle(720, 30)).toEqual({ item: leo, isPause: true });
    expect(obstacle(750, 30)).toEqual({ item: leo, isPause: false });
    expect(findObstacle([item(900, 60, { kind: 'disdetta' })], 'own', at(900), 30)).toBeNull();
  });

  it('is blocked if the new start is in the past, but an appointment in progress can be shortened', () => {
    const around = { items: [moved], bufferMin: 0, now: { today: MONDAY, nowMin: 674 } };
    const landing = (startMin: number, durationMin = 180) =>
      canLand(moved, at(600), at(startMin, durationMin), around);
    expect([landing(630), landing(660), landing(600, 120)]).toEqual(['past', 'ok', 'ok']);
  });

  it('follows the pointer in half-hour steps within the grid', () => {
    const drag = (dx: number, dy: number) => dragTarget('move', at(600), { dx, dy }, grid);
    expect(drag(0, 43)).toEqual(at(660));
    expect(drag(60, 10)).toEqual(at(600, 180, '2026-05-05'));
    expect(drag(-900, 9000)).toEqual(at(1020));
    expect(dragTarget('resize', at(600), { dx: 90, dy: -9000 }, grid)).toEqual(at(600, 30));
    expect(minuteAtOffset(30, grid)).toBe(630);
    expect(minuteAtOffset(9000, grid)).toBe(1170);
    expect(tapMoveTarget(at(600), '2026-05-05', 1170, HOURS)).toEqual(at(1020, 180, '2026-05-05'));
  });

  it('with the arrow keys can reach any day, but stays within the hours of that day', () => {
    const short = { openMin: 600, closeMin: 720 };
    const hoursOn = (day: string) => (day === '2026-05-03' ? short : HOURS);
    expect(keyStepTarget('move', at(600), 'up', hoursOn)).toEqual(at(600));
    expect(keyStepTarget('move', at(610), 'down', hoursOn)).toEqual(at(630));
    expect(keyStepTarget('move', at(600), 'right', hoursOn)).toEqual(at(600, 180, '2026-05-05'));
    expect(keyStepTarget('move', at(900, 60), 'left', hoursOn)).toEqual(at(660, 60, '2026-05-03'));
    expect(keyStepTarget('resize', at(600), 'down', hoursOn)).toEqual(at(600, 210));
    expect(keyStepTarget('resize', at(600), 'left', hoursOn)).toEqual(at(600));
  });
});

describe('the sheet of an appointment', () => {
  const detail: Booking = {
    id: 'a',
    status: 'PENDING',
    startsAt: `${MONDAY}T08:00:00.000Z`,
    durationMin: 180,
    client: { firstName: 'Leo', lastInitial: 'B', email: null, phone: null },
    clientName: 'Leo Bianchi',
    submissionId: null,
    hasThread: false,
    notes: null,
    zones: [],
    styles: [],
    project: null,
    title: 'leo bianchi',
    priceCents: 28_000,
    depositDueCents: null,
  };
  const menu = (nowMin: number, change: Partial<CalendarItem> = {}, loaded: Booking | null = detail) =>
    buildBookingVm(item(600, 180, change), loaded, { today: MONDAY, nowMin }).menu.map(({ id }) => id);

  it('offers only the actions that fit its status and the current time', () => {
    expect(menu(590, { status: 'PENDING' }, null)).toEqual(['duration', 'cancel']);
    expect(menu(590)).toEqual(['confirm', 'duration', 'details', 'cancel']);
    expect(menu(600)).toEqual(['confirm', 'duration', 'details', 'complete', 'cancel']);
    expect(menu(780)).toEqual(['confirm', 'duration', 'details', 'complete', 'cancel', 'delete']);
    expect(menu(590, { status: 'CANCELLED', source: 'cancelled' }, null)).toEqual(['delete']);
    expect(menu(590, { source: 'busy', status: null }, null)).toEqual([]);
  });

  it('warns that confirming the appointment marks its deposit as received', () => {
    const view = (loaded: Booking) => {
      const { deposit, menu } = buildBookingVm(item(600, 180), loaded, { today: MONDAY, nowMin: 0 });
      return [deposit, menu[0].label];
    };
    expect(view(detail)).toEqual([null, 'Conferma appuntamento']);
    const due = { ...detail, depositDueCents: 10_000 };
    const text = 'Aspetti una caparra di 100 €. Confermando dici al cliente che è arrivata.';
    expect(view(due)).toEqual([text, 'Caparra ricevuta: conferma']);
    const [untilThen] = view({ ...due, lostAt: '2026-05-02T12:30:00.000Z' });
    expect(untilThen).toBe(
      `${text} Da confermare entro: Sab 2 mag · 14:30, altrimenti la data torna libera.`,
    );
  });

  it('shows the time, the work, the price and the status', () => {
    const view = (loaded: Booking) => buildBookingVm(item(600, 180), loaded, { today: MONDAY, nowMin: 0 });
    // With `toldByStudio`, the studio is only asked to notify the client, so the sheet doesn't promise it.
    expect(view({ ...detail, toldByStudio: true })).toMatchObject({
      whenLine: 'LUN 4 MAG · 10:00 – 13:00 · 3 ORE',
      whatLine: '280 €',
      badge: { label: 'IN ATTESA' },
      cancelNotice: false,
    });
    const known = {
      ...detail,
      zones: ['Sottoclavicola'],
      styles: ['Fineline'],
      submissionId: 's',
      hasThread: true,
    };
    expect(view(known)).toMatchObject({
      whatLine: 'SOTTOCLAVICOLA · FINELINE · 280 €',
      threadOf: 's',
      cancelNotice: true,
    });
    // The client isn't notified when an appointment that is already over gets cancelled.
    expect(buildBookingVm(item(600, 180), known, { today: MONDAY, nowMin: 780 }).cancelNotice).toBe(false);
  });

  it.each([
    ['leo@example.org', ['mailto:leo@example.org']],
    ['x@y.it?bcc=evil@z.it', []],
    ['x@y.it?bcc=evil%40z.it', []],
    ['leo@example', []],
  ])('links to the email address %s as %j', (email, hrefs) => {
    expect(contactLinks(email, '1234').map(({ href }) => href)).toEqual(hrefs);
    expect(contactLinks(null, '+39 333 00')[0].href).toBe('tel:+3933300');
  });
});

describe('clients suggested for free time', () => {
  it('are limited to three for each of three gaps, without those who just got an offer', () => {
    const candidate = (submissionId: string) => ({
      submissionId,
      client: { firstName: 'Anna', lastInitial: 'M' },
      fitLabel: 'ALTA' as const,
      zones: [],
      style: null,
      neededMinutes: 90,
    });
    const gap = {
      startsAt: `${MONDAY}T18:00:00.000Z`,
      endsAt: '2026-05-05T01:00:00.000Z',
      freeMinutes: 420,
      fitting: 12,
      candidates: ['a', 'b', 'c', 'd'].map(candidate),
    };
    const cards = buildGapCards([gap, gap, gap, gap], ROME, new Set(['b']));
    expect(cards).toHaveLength(3);
    expect(cards[0]).toMatchObject({
      when: 'LUN 4 · 20:00 – 24:00',
      len: '7 ore libere',
      countLabel: '11 richieste compatibili',
    });
    expect(cards[0].candidates.map(({ source }) => source.submissionId)).toEqual(['a', 'c', 'd']);
    expect(cards[0].candidates[0]).toMatchObject({
      what: 'progetto in attesa · 1,5 ore',
      cta: 'Proponi questo slot ad Anna',
    });
  });

  it('are shown with the time they need and how well they fit', () => {
    const nobody = {
      ...{
        submissionId: null,
        waitlistId: null,
        client: null,
        fit: 0,
        neededMinutes: null,
        neededHours: null,
      },
      ...{ note: null, noticeHours: null, availability: null, zones: [], style: null, project: null },
    };
    const waiting = { ...nobody, kind: 'WAITLIST' as const, waitlistId: 'w', clientName: 'Paolo Crivellin' };
    expect(matchView({ ...waiting, neededHours: 2, noticeHours: 24 })).toMatchObject({
      ...{
        key: 'w:w',
        fit: null,
        what: '2 ore · preavviso di 24 ore',
        cta: 'Proponi a Paolo',
        waitlistIds: ['w'],
      },
    });
    expect(matchView({ ...nobody, kind: 'REQUEST', clientName: 'x' })).toBeNull();
    const request = { ...nobody, kind: 'REQUEST' as const, submissionId: 'r', clientName: 'Anna M.' };
    expect([79.5, 80].map((fit) => matchView({ ...request, fit })?.fit)).toEqual(['BUONA', 'ALTA']);
  });

  it('are remembered as contacted only for the last 30 slots', () => {
    const many = Array.from({ length: 30 }, (_, place) => `s${place}`).reduce(
      (map, id) => recordOffer(map, id, 'r:1'),
      {},
    );
    const again = recordOffer(recordOffer(many, 's0', 'r:2'), 'new', 'w:1');
    expect(Object.keys(again)).toHaveLength(30);
    expect([again['s1'], again['s0']]).toEqual([undefined, ['r:1', 'r:2']]);
    expect(readOfferedMap({ a: ['r:1', 2], b: 'x' })).toEqual({ a: ['r:1'] });
    expect([readOfferedMap(null), readOfferedMap([1]), readOfferedMap(3)]).toEqual([{}, {}, {}]);
  });
});
