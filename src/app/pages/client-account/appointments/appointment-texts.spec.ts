import { describe, expect, it } from 'vitest';
import type { Appointment, Place } from '../../../../../contract/projects.ts';
import { paymentPage } from '../../../domain/requests/proposal-texts.ts';
import {
  appointmentCountdown,
  appointmentCountLine,
  appointmentPendingLines,
  appointmentRow,
  appointmentTimeLine,
  cancellationPolicyLine,
  isPastFreeCancellation,
  mapSearchLink,
} from './appointment-texts.ts';
import { fakeAppointment } from './fake-appointment.ts';

it.each([
  ['a start late today', '2026-12-14T22:30:00Z', '2026-12-13T23:10:00Z', 'OGGI'],
  ['a start a few minutes ahead, after midnight', '2026-12-14T23:15:00Z', '2026-12-14T22:50:00Z', 'DOMANI'],
  ['a start that is over', '2026-12-12T09:00:00Z', '2026-12-14T09:00:00Z', 'OGGI'],
  ['a start in two weeks', '2026-12-28T09:00:00Z', '2026-12-14T22:00:00Z', 'FRA 14 GIORNI'],
])('counts calendar days in Rome until %s', (_, startsAt, now, text) => {
  expect(appointmentCountdown(startsAt, now)).toBe(text);
});

describe('an appointment that the artist hasn’t confirmed yet', () => {
  const due = {
    state: 'DUE',
    amountCents: 5000,
    remainingCents: null,
    dueAt: null,
    paymentLink: 'https://pay.example/n',
    methods: [],
    note: null,
  } satisfies Appointment['deposit'];
  it.each<[string, Partial<Appointment>, string, string | null]>([
    ['has an unpaid deposit', { deposit: due }, 'quando riceve la caparra di 50 €.', due.paymentLink],
    ['has no payment link', { deposit: { ...due, paymentLink: null } }, 'quando riceve la caparra', null],
    ['needs no deposit', { deposit: { ...due, amountCents: 0 } }, 'deve ancora confermare la data.', null],
    [
      'has a paid deposit',
      { deposit: { ...due, state: 'PAID_VERIFIED' } },
      'deve ancora confermare la data.',
      null,
    ],
  ])('says what the artist is waiting for if it %s', (_, change, line, link) => {
    const appointment = fakeAppointment({ status: 'PENDING', ...change });
    expect(appointmentPendingLines(appointment).join()).toContain(line);
    expect(paymentPage(appointment.deposit)).toBe(link);
    expect(appointmentCountLine(appointment, appointment.startsAt)).toBe('OGGI · DA CONFERMARE');
  });

  it('no longer names a missing step once it is confirmed', () => {
    expect(appointmentPendingLines(fakeAppointment({ deposit: due }))).toEqual([]);
  });
});

it.each([
  [48, 'Disdetta gratuita fino a 48 h prima.', [47, 49]],
  [72, 'Disdetta gratuita fino a 3 giorni prima.', [71, 73]],
  [36, 'Disdetta gratuita fino a 36 h prima.', [35, 37]],
])(
  'allows free cancellation up to %s hours before the appointment',
  (cancellationHours, line, [late, inTime]) => {
    const appointment = fakeAppointment({ cancellationHours });
    const before = (hours: number) => Date.parse(appointment.startsAt) - hours * 3_600_000;
    expect(cancellationPolicyLine(cancellationHours)).toBe(line);
    expect([late, inTime].map((hours) => isPastFreeCancellation(appointment, before(hours)))).toEqual([
      true,
      false,
    ]);
    const free = fakeAppointment({ cancellationHours: null });
    expect([cancellationPolicyLine(0), isPastFreeCancellation(free, before(1))]).toEqual(['', false]);
  },
);

it.each([
  ['lupo sul braccio', 180, 'Lupo sul braccio · 3 ore'],
  ['ritocco', 60, 'Ritocco'],
  [null, 90, '1,5 ore'],
  [' ', 60, ''],
])('describes the appointment "%s" of %s minutes in one row', (title, durationMin, what) => {
  expect(appointmentRow(fakeAppointment({ title, durationMin }))).toMatchObject({ what, when: '14 DIC' });
});

it('marks an unconfirmed appointment in its row', () => {
  const pending = fakeAppointment({ title: 'ritocco', durationMin: 60, status: 'PENDING' });
  expect(appointmentRow(pending).what).toBe('Ritocco · Da confermare');
});

it('shows start, end and duration in one line', () => {
  expect(appointmentTimeLine(fakeAppointment())).toBe('10:00 – 13:00 · 3 ORE');
});

it.each<[string, Partial<Place> | null, string | null]>([
  ['the address', { venue: 'Ago', address: 'Via Po 1', city: 'Torino' }, 'Ago, Via Po 1, Torino'],
  ['the coordinates if there is no address', { venue: 'Ago', address: ' ' }, '45,7.5'],
  ['the names if there are no coordinates either', { venue: 'Ago', lat: null }, 'Ago, Torino'],
  ['nothing if only the city is known', { lat: null, lng: null }, null],
  ['nothing without a place', null, null],
])('searches the map for %s', (_, change, query) => {
  const place = change && { venue: null, address: null, city: 'Torino', lat: 45, lng: 7.5, ...change };
  const link = mapSearchLink(place);
  expect(link && new URL(link).searchParams.get('query')).toBe(query);
});
