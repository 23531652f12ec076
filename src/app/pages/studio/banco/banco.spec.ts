import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { CounterSnapshot } from '../../../../../contract/studio-agenda.ts';
import { openPage } from '../../../core/testing/fake-page.ts';
import { FakeServer } from '../../../core/testing/fake-server.ts';
import { fakeStudio } from '../fake-studio.ts';
import { StudioCounterPage } from './banco.ts';

const at = (time: string) => `2026-05-04T${time}:00.000Z`;
const tommaso = {
  memberId: 'm2',
  name: 'Tommaso Ghelfi',
  freeUntil: at('16:00'),
  until: 'NEXT_BOOKING',
  nextClient: null,
  station: { id: 'st1', name: 'Specchio' },
} as const;
const snapshot: CounterSnapshot = {
  now: at('13:10'),
  timezone: 'Europe/Rome',
  open: true,
  closesAt: at('18:00'),
  stations: { total: 2, freeNow: 1, nextFreeAt: null },
  free: [tommaso],
  busy: [],
};
const entry = {
  id: 'e1',
  kind: 'BOOKING',
  startsAt: at('14:00'),
  endsAt: at('15:00'),
  clientName: 'Olga Tosi',
};
const known = { email: 'marta@example.org', phone: null, submissionId: null, projectCount: 0 };

const studio = () =>
  new FakeServer()
    .on('GET /studios/s1', fakeStudio())
    .on('GET /studios/s1/counter', snapshot)
    .on('GET /studios/s1/calendar', { columns: [{ memberId: 'm2', entries: [entry] }] })
    .on('GET /studios/s1/clients', [{ ...known, name: 'Marta Rossi', lastAppointmentAt: null }]);

beforeEach(() => {
  // This device's clock is five minutes fast.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.parse(at('13:15')) });
});
afterEach(() => void vi.useRealTimers());

it('books a walk-in client with an artist who is free', async () => {
  const conflict = {
    code: 'BOOKING_CONFLICT',
    statusCode: 409,
    message: '',
    conflicts: [
      { rule: 'STATION_DOUBLE', stationName: 'Specchio', startsAt: at('15:00'), endsAt: at('16:00') },
    ],
  };
  const server = studio().on('POST /studios/s1/calendar/bookings', conflict, 500, { ...entry, id: 'e2' });
  const page = await openPage(StudioCounterPage, server, { inputs: { id: 's1' } });
  expect(page.textsOf('time')).toEqual(['15:10']);
  expect(page.text()).toContain('2h 50m');

  await page.tap('Mettilo qui');
  expect(page.text()).toContain('Con Tommaso Ghelfi · Specchio');
  await page.fill('Nome del cliente', 'mar');
  // The agenda has an appointment that the counter doesn't know of yet.
  expect(page.text()).toContain('C’è già Olga Tosi dalle 16:00 alle 17:00.');
  await page.tap('17:00');
  expect(page.text()).not.toContain('Olga Tosi');
  await vi.waitFor(() => expect(page.text()).toContain('Marta Rossi'));

  await page.tap('Prenota');
  expect(page.text()).toContain('Specchio è già occupata dalle 17:00 alle 18:00.');
  await page.tap('15:30');
  await page.tap('17:00');
  expect(page.find('Prenota')?.ariaDisabled).toBe('true');
});

it('links a walk-in to a known client only if the user selects that client', async () => {
  const server = studio()
    .on('GET /studios/s1/calendar', { columns: [] })
    .on('POST /studios/s1/calendar/bookings', { ...entry, id: 'e2' });
  const page = await openPage(StudioCounterPage, server, { inputs: { id: 's1' } });
  const book = async (...taps: string[]) => {
    await page.tap('Mettilo qui');
    await page.fill('Nome del cliente', 'Marta');
    await vi.waitFor(() => expect(page.text()).toContain('Marta Rossi'));
    for (const name of [...taps, 'Prenota']) await page.tap(name);
    return server.bodies[server.calls.lastIndexOf('POST /studios/s1/calendar/bookings')];
  };
  expect(await book()).not.toHaveProperty('clientEmail');
  expect(await book('Marta Rossi')).toMatchObject({ clientName: 'Marta Rossi', clientEmail: known.email });
});

it('keeps typed text if booking fails, and confirms a successful booking', async () => {
  const server = studio()
    .on('GET /studios/s1/calendar', 500)
    .on('POST /studios/s1/calendar/bookings', 500, { ...entry, id: 'e2' });
  const page = await openPage(StudioCounterPage, server, { inputs: { id: 's1' } });
  await page.tap('Mettilo qui');
  await page.fill('Nome del cliente', ' Zoe ');
  await page.tap('Prenota');
  expect(page.text()).toContain('Prenotazione non salvata');
  await page.tap('Prenota');
  expect(server.bodies[server.calls.lastIndexOf('POST /studios/s1/calendar/bookings')]).toEqual({
    memberId: 'm2',
    stationId: 'st1',
    clientName: 'Zoe',
    startsAt: at('13:30'),
    durationMin: 150,
    status: 'CONFIRMED',
  });
  expect(page.text()).toContain('Zoe è in agenda con Tommaso Ghelfi.');
  expect(page.find('Prenota')).toBeUndefined();
  expect(server.calls.filter((call) => call.endsWith('/counter'))).toHaveLength(2);
});

it('confirms a booking even if the sheet was closed before the response arrived', async () => {
  const answer = Promise.withResolvers();
  const server = studio().on('POST /studios/s1/calendar/bookings', answer.promise);
  const page = await openPage(StudioCounterPage, server, { inputs: { id: 's1' } });
  await page.tap('Mettilo qui');
  await page.fill('Nome del cliente', 'Zoe');
  await page.tap('17:00');
  await page.press('Prenota');
  await page.press('Chiudi');
  answer.resolve({ ...entry, id: 'e2' });
  await page.settle();
  expect(page.text()).toContain('Zoe è in agenda con Tommaso Ghelfi.');
});

it('shows an error if the free artists can’t be loaded', async () => {
  const server = studio().on('GET /studios/s1/counter', 500, snapshot);
  const page = await openPage(StudioCounterPage, server, { inputs: { id: 's1' } });
  expect(page.text()).toContain('Non riusciamo a rispondere');
  await page.tap('Riprova');
  expect(page.text()).toContain('Una postazione libera adesso.');
});
