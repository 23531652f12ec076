import { describe, expect, it } from 'vitest';
import type { KnownClient } from '../../../../contract/calendar.ts';
import type { BookingConflict } from '../../../../contract/shared.ts';
import {
  type BusyInterval,
  artistConflictClash,
  bookingClash,
  canBookDraft,
  overlapClash,
  studioConflictClash,
} from './booking-clashes.ts';
import {
  type BookingDraft,
  artistBookingRequest,
  draftForGap,
  newBookingDraft,
  studioBookingBody,
} from './booking-draft.ts';
import {
  CALENDAR_FORM_OPTIONS,
  bookingFormOptions,
  pickedDay,
  placeDraftAtFirstFree,
} from './booking-options.ts';
import { describeClientMatches, findLinkedClient } from './known-clients.ts';
import { smartFillSummary } from './smart-fill.ts';

const DAY = '2026-05-04';
const draft = (change: Partial<BookingDraft> = {}): BookingDraft => ({ ...newBookingDraft(DAY), ...change });
const busy = (startMin: number, endMin: number, more: Partial<BusyInterval> = {}): BusyInterval => ({
  day: DAY,
  startMin,
  endMin,
  who: 'Leo',
  ...more,
});

describe('a new booking draft', () => {
  it.each([
    [{}, 840, 180],
    [{ durationMin: 0 }, 840, 180],
    [{ openMin: 540, closeMin: 900 }, 780, 180],
    [{ openMin: 900, closeMin: 960, durationMin: 60 }, 900, 60],
  ])('with %j starts at minute %i and lasts %i minutes', (hours, startMin, durationMin) => {
    expect(newBookingDraft(DAY, hours)).toMatchObject({ startMin, durationMin });
  });

  it.each([
    [905, 1000, 930, 60],
    [980, 1140, 990, 150],
    [600, 1200, 600, 180],
    [600, 605, 600, 30],
    // The next half hour would be midnight, which is tomorrow.
    [1411, 1440, 1410, 30],
  ])('in a gap from minute %i to %i starts at %i and lasts %i minutes', (from, to, startMin, durationMin) => {
    expect(draftForGap(DAY, from, to)).toMatchObject({ startMin, durationMin });
  });
});

describe('the options of the booking form', () => {
  it('include the draft’s own values, and disable past start times', () => {
    const own = draft({ day: '2026-05-20', startMin: 610, durationMin: 45 });
    const { days, hours, durations } = bookingFormOptions(DAY, own);
    expect(days.map(({ label }) => label)).toEqual([
      ...['Oggi', 'Domani', 'Mer 6', 'Gio 7', 'Ven 8', 'Sab 9', 'Dom 10', 'Mer 20'],
    ]);
    expect(hours.map(({ label }) => label).slice(0, 3)).toEqual(['10:00', '10:10', '11:00']);
    expect(durations[0].label).toBe('45 minuti');
    const today = bookingFormOptions(DAY, draft(), { ...CALENDAR_FORM_OPTIONS, nowMin: 640 });
    expect(today.hours.slice(0, 2)).toEqual([
      { value: 600, label: '10:00', disabled: true },
      { value: 630, label: '10:30' },
    ]);
    expect(today.hours.at(-1)?.label).toBe('19:30');
  });

  it('offer a date picker for later days', () => {
    const far = bookingFormOptions(DAY, draft({ day: '2026-05-20' }), { pickDay: { max: '2026-06-01' } });
    expect(far.days).toHaveLength(7);
    expect(far.picker).toMatchObject({ value: '2026-05-20', label: 'Mer 20 mag' });
    expect(bookingFormOptions(DAY, draft(), { pickDay: {} }).picker?.label).toBe('Altro giorno…');
  });

  it.each([
    [' 2026-05-20 ', '2026-05-20'],
    ['2026-02-30', null],
    ['2026-05-03', null],
    ['2026-06-02', null],
    ['', null],
  ])('convert the picked date %j to %j', (text, day) => {
    expect(pickedDay(text, { min: DAY, max: '2026-06-01' })).toBe(day);
  });
});

describe('a booking conflict', () => {
  it.each<[string, Partial<BookingDraft>, BusyInterval[], string | null]>([
    ['doesn’t exist if the times only touch', {}, [busy(600, 840), busy(1020, 1100)], null],
    [
      'names the client of the other appointment',
      {},
      [busy(960, 1080)],
      'C’è già Leo dalle 16:00 alle 18:00.',
    ],
    [
      'includes the break between appointments',
      {},
      [busy(600, 830, { padMin: 30 })],
      'C’è già Leo dalle 10:00 alle 13:50 e tra due sedute tieni 30 minuti di pausa.',
    ],
    [
      'reports an overlap before a break that is too short',
      {},
      [busy(600, 830, { padMin: 30 }), busy(1000, 1100, { kind: 'BLOCKED', who: null })],
      'Tempo bloccato dalle 16:40 alle 18:20.',
    ],
    ['doesn’t exist on another day', {}, [busy(840, 1020, { day: '2026-05-05' })], null],
  ])('%s', (_case, change, intervals, detail) => {
    expect(overlapClash(draft(change), intervals)?.detail ?? null).toBe(detail);
  });

  it('reports a past time first, then a refusal by the server, then a known overlap', () => {
    const refused = artistConflictClash(
      {
        kind: 'APPOINTMENT',
        startsAt: '2026-05-04T08:00:00.000Z',
        endsAt: '2026-05-04T11:45:00.000Z',
        who: 'Zoe',
      },
      draft(),
      'Europe/Rome',
      90,
    );
    expect(refused.title).toBe("Troppo vicino a un'altra prenotazione");
    const now = { today: DAY, nowMin: 900 };
    expect(bookingClash(draft(), [], refused, now)?.title).toBe("Quest'ora è già passata");
    expect(bookingClash(draft(), [busy(840, 900)], refused)?.detail).toBe(
      'C’è già Zoe dalle 10:00 alle 13:45 e tra due sedute tieni 1,5 ore di pausa.',
    );
    expect(bookingClash(draft({ startMin: 900 }), [], refused)).toBeNull();
    expect(canBookDraft(draft({ name: ' ' }), null)).toBe(false);
    expect(canBookDraft(draft({ kind: 'bloccato' }), null)).toBe(true);
  });

  it('in a studio lists all reasons against the booking', () => {
    const conflict = (rule: BookingConflict['rule'], more: Partial<BookingConflict>): BookingConflict => ({
      ...{
        rule,
        stationName: null,
        otherName: null,
        workFrom: null,
        workTo: null,
        guestFrom: null,
        guestTo: null,
      },
      ...{ startsAt: '2026-05-04T08:00:00.000Z', endsAt: '2026-05-04T10:00:00.000Z' },
      ...more,
    });
    const found = studioConflictClash(
      [
        conflict('STATION_DOUBLE', { stationName: 'Sedia 1', otherName: 'Leo' }),
        conflict('GUEST_OUTSIDE', { guestFrom: '2026-05-05', guestTo: '2026-05-07' }),
        conflict('OUTSIDE_STUDIO_HOURS', { workFrom: '10:00', workTo: '19:00' }),
      ],
      draft(),
    );
    expect(found?.detail).toBe(
      'Sedia 1 è già occupata dalle 10:00 alle 12:00 da Leo. Il guest lavora qui dal 5 maggio al 7 maggio. ' +
        'Fuori dall’orario dello studio (10:00 – 19:00).',
    );
    expect(studioConflictClash([], draft())).toBeNull();
  });
});

it('moves a draft to the first free start time, and leaves it unchanged if there is none', () => {
  const search = { ...CALENDAR_FORM_OPTIONS, today: DAY, nowMin: 700, days: 3 };
  const early = draft({ startMin: 600 });
  expect(placeDraftAtFirstFree(early, [busy(720, 1200)], search)).toMatchObject({
    day: '2026-05-05',
    startMin: 600,
  });
  expect(placeDraftAtFirstFree(early, [busy(720, 780, { padMin: 30 })], search)).toMatchObject({
    startMin: 810,
  });
  const closed = { ...search, hoursOf: () => null };
  expect(placeDraftAtFirstFree(early, [], closed)).toBe(early);
});

describe('a known client', () => {
  const client: KnownClient = {
    name: 'Elena Grimaldi',
    email: 'elena@example.org',
    phone: null,
    submissionId: 'a',
    projectCount: 2,
    lastAppointmentAt: '2026-05-03T08:00:00.000Z',
  };
  it('is found after three letters, and stays linked while the typed name matches', () => {
    expect(describeClientMatches('El', [client])).toEqual([]);
    expect(describeClientMatches('  ÈLE', [client], undefined, 'a')).toEqual([
      {
        key: 'a',
        linked: true,
        name: 'Elena Grimaldi',
        meta: '2 progetti · ultimo appuntamento 3 maggio',
      },
    ]);
    expect(describeClientMatches("d'an", [{ ...client, name: 'D’Angelo' }])).toHaveLength(1);
    expect(findLinkedClient(draft({ name: 'Elen', clientKey: 'a' }), [client])).toBe(client);
    expect(findLinkedClient(draft({ name: 'Elsa', clientKey: 'a' }), [client])).toBeNull();
    const short = { ...client, name: 'Bo' };
    expect(findLinkedClient(draft({ name: 'Bo', clientKey: 'a' }), [short])).toBe(short);
  });

  it('is distinguished from other clients of the same name, who can all be linked', () => {
    const project = { title: 'Drago', zones: [], styles: [] };
    const other = { ...client, name: 'Elena Grimaldini', submissionId: 'c' };
    const namesake = { ...client, submissionId: 'b', project, projectCount: 1, lastAppointmentAt: null };
    const typed = { ...client, submissionId: null, projectCount: 0 };
    const clients = [other, client, namesake, typed, { ...typed, phone: '333' }];
    const found = describeClientMatches('elena grimaldi', clients, undefined, 'b');
    expect(found.map(({ name }) => name)).toEqual([...Array<string>(4).fill(client.name), other.name]);
    expect(found.filter(({ linked }) => linked)).toMatchObject([{ meta: 'Drago' }]);
    for (const [index, { key }] of found.slice(0, 4).entries()) {
      const linked = findLinkedClient(draft({ name: 'elena', clientKey: key }), clients);
      expect(linked).toBe(clients[index + 1]);
    }
  });

  it('adds their full name and contact details to the booking', () => {
    const typed = draft({ name: 'ele', state: 'attesa' });
    const time = { startsAt: '2026-05-04T12:00:00.000Z', durationMin: 180 };
    const { email: clientEmail, phone: clientPhone, submissionId } = client;
    expect(artistBookingRequest(typed, 'Europe/Rome', client)).toEqual({
      kind: 'booking',
      body: { clientName: client.name, status: 'PENDING', ...time, clientEmail, clientPhone, submissionId },
    });
    expect(artistBookingRequest(draft({ kind: 'disponibile', name: ' ' }))).toEqual({
      kind: 'slot',
      body: { ...time, note: null },
    });
    const seat = { memberId: 'm', stationId: null };
    expect(studioBookingBody(typed, seat, 'Europe/Rome', client)).toEqual({
      ...{ ...seat, ...time, clientName: client.name, status: 'PENDING', clientEmail },
    });
  });
});

it('summarises a free slot that is about to be offered', () => {
  const offer = { client: 'Marta O.', zones: ['Coscia'], style: 'Fineline', durationMin: 180 };
  expect(smartFillSummary({ ...offer, startsAt: '2026-05-08T12:00:00.000Z' })).toEqual({
    who: 'Marta O.',
    what: 'coscia · fineline',
    when: 'VEN 8 mag · 14:00 – 17:00',
    duration: '3 ore',
  });
});
