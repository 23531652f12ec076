import { Location } from '@angular/common';
import { TestBed } from '@angular/core/testing';
import { Router } from '@angular/router';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type {
  ArtistBookingBody,
  Booking,
  CalendarAppointment,
  CalendarGap,
  CalendarRange,
} from '../../../../contract/calendar.ts';
import { FakeServer } from '../../core/testing/fake-server.ts';
import { ResponseCache } from '../../core/server-state/response-cache.ts';
import { RefetchTrigger } from '../../core/server-state/refetch-trigger.ts';
import { weekOf } from '../../domain/dates/calendar-days.ts';
import { BackNavigationService } from '../../core/navigation/back-navigation.ts';
import { SheetRegistry } from '../../core/navigation/sheet-registry.ts';
import { openPage } from '../../core/testing/fake-page.ts';
import { OPEN_SHEETS } from '../../ui/sheet-registry-token.ts';
import { ArtistCalendarPage } from './calendar.ts';

const [MONDAY, NEXT] = ['2026-05-04', '2026-05-11'];

function appointment(id: string, firstName: string, startsAt: string): CalendarAppointment {
  const client = { firstName, lastInitial: null };
  const time = { startsAt: `${startsAt}:00.000Z`, durationMin: 60 };
  return {
    id,
    status: 'CONFIRMED',
    ...time,
    client,
    clientName: firstName,
    submissionId: null,
    projectWord: null,
  };
}

const week = (monday: string, ...appointments: CalendarAppointment[]): CalendarRange => ({
  hours: null,
  rules: [],
  bufferMin: 0,
  days: weekOf(monday).map((day) => ({
    day,
    hours: { startMin: 600, endMin: 1200 },
    appointments: appointments.filter(({ startsAt }) => startsAt.startsWith(day)),
    cancelled: [],
    blocked: [],
    busy: [],
    unavailable: null,
    free: [],
    context: null,
  })),
});

const detail = (id: string, name: string, notes: string | null = null): Booking => ({
  ...{
    id,
    status: 'CONFIRMED',
    startsAt: `${MONDAY}T08:00:00.000Z`,
    durationMin: 60,
    clientName: name,
    notes,
  },
  client: { firstName: name, lastInitial: null, email: null, phone: null },
  ...{
    submissionId: null,
    hasThread: false,
    zones: [],
    styles: [],
    project: null,
    title: null,
    priceCents: null,
    depositDueCents: null,
  },
});

const [ANNA, LEO] = [appointment('a', 'Anna', `${MONDAY}T08:00`), appointment('l', 'Leo', `${MONDAY}T12:00`)];
const open = (server: FakeServer, inputs: Record<string, string> = {}, gaps: CalendarGap[] = []) =>
  openPage(ArtistCalendarPage, server.on('GET /studio/calendar/gaps', { gaps }), {
    inputs: { vista: 'giorno', ...inputs },
    providers: [{ provide: OPEN_SHEETS, useExisting: SheetRegistry }],
  });

beforeEach(() => {
  localStorage.clear();
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-05-04T06:00:00Z') });
});
afterEach(() => vi.useRealTimers());

it('doesn’t show the response for one appointment in the sheet of another', async () => {
  const saved = Promise.withResolvers<Booking>();
  const server = new FakeServer()
    .on('GET /studio/calendar', week(MONDAY, ANNA, LEO))
    .on('GET /studio/calendar/bookings/a', detail('a', 'Anna'))
    .on('GET /studio/calendar/bookings/l', detail('l', 'Leo', 'Porta il disegno'))
    .on('PUT /studio/calendar/bookings/a/notes', saved.promise);
  const page = await open(server);
  await page.tap('Anna, ');
  await page.tap('Altre azioni');
  await page.tap('Modifica dettagli');
  for (const name of ['Salva la nota', 'Chiudi', 'Leo, ']) await page.press(name);
  saved.resolve(detail('a', 'Anna', 'Solo per Anna'));
  await page.settle();
  expect(page.textsOf('vl-sheet h2')).toEqual(['Leo']);
  expect(page.textsOf('vl-well p')).toEqual(['Porta il disegno']);
});

it.each([
  ['appuntamento', 'l', 'Leo'],
  ['slot', 's', 'Posto libero'],
])('opens the %s from the URL only once, and closes it with the back button', async (key, id, title) => {
  const place = { id: 's', status: 'OPEN', startsAt: `${MONDAY}T14:00:00.000Z`, durationMin: 60 };
  const server = new FakeServer()
    .on('GET /studio/calendar', week(MONDAY, ANNA, LEO))
    .on('GET /studio/calendar/bookings/l', detail('l', 'Leo'))
    .on('GET /studio/open-slots/s', place);
  const page = await open(server);
  await TestBed.inject(Router).navigateByUrl(`/?${key}=${id}`);
  await page.turn(key, id);
  await page.settle();
  expect(page.textsOf('vl-sheet h2')).toEqual([title]);
  const location = TestBed.inject(Location);
  expect(location.path()).toBe('?vista=giorno');
  location.back();
  await vi.waitFor(() => expect(page.textsOf('vl-sheet h2')).toEqual([]));
});

it.each([
  ['today', MONDAY, 'Domani'],
  ['another day', '2026-05-07', 'Gio 7'],
])('suggests free time on a later day only if the selected day is today: %s', async (_, giorno, day) => {
  const full = { ...ANNA, startsAt: `${giorno}T08:00:00.000Z`, durationMin: 540 };
  const page = await open(new FakeServer().on('GET /studio/calendar', week(MONDAY, full)), { giorno });
  await page.tap('+ Aggiungi a mano');
  expect(page.textsOf('.days [aria-checked="true"]')).toEqual([day]);
});

it('shows a moved appointment only in its new week', async () => {
  const moved = { ...ANNA, startsAt: `${NEXT}T08:00:00.000Z` };
  const server = new FakeServer().on('GET /studio/calendar', week(MONDAY, ANNA), week(NEXT, moved));
  const page = await open(server);
  expect(page.find('Anna, ')).toBeUndefined();
  await page.tap('Settimana successiva');
  expect(page.find('Anna, Lunedì 11 maggio')).toBeDefined();
});

it('doesn’t show a moved appointment at its old time because of a stale cached week', async () => {
  const later = '2026-05-18';
  const before = { ...ANNA, startsAt: `${later}T08:00:00.000Z` };
  const server = new FakeServer().on('GET /studio/calendar', week(MONDAY, ANNA), week(NEXT), week(later));
  const page = await open(server);
  TestBed.inject(ResponseCache).of(`week:${later}`).keeper()(week(later, before));
  const weeks = ['successiva', 'successiva', 'precedente', 'precedente'];
  for (const which of weeks) await page.tap(`Settimana ${which}`);
  expect(page.find('Anna, Lunedì 4 maggio')).toBeDefined();
});

it('shows an error with a retry button only if there is no data to show', async () => {
  const server = new FakeServer().on('GET /studio/calendar', 500, 500, week(MONDAY, ANNA), 500);
  const page = await open(server);
  expect(page.text()).toContain('Calendario non caricato');
  await page.tap('Riprova');
  expect(page.find('Anna, ')).toBeDefined();
});

it('retries in the background if reloading after a change gets no response', async () => {
  const moved = { ...ANNA, startsAt: `${MONDAY}T12:00:00.000Z` };
  const weeks = [week(MONDAY, ANNA), week(NEXT), 0, 0, week(MONDAY, moved), week(NEXT)];
  const page = await open(new FakeServer().on('GET /studio/calendar', ...weeks));
  vi.useFakeTimers();
  TestBed.inject(RefetchTrigger).next();
  await vi.advanceTimersByTimeAsync(3100);
  expect(page.find('Anna, Lunedì 4 maggio, 14:00')).toBeDefined();
});

it('lets the artist move on from a month that failed to load', async () => {
  const page = await open(new FakeServer().on('GET /studio/calendar', 500), { vista: 'mese' });
  expect(page.text()).toContain('Calendario non caricato');
  await page.tap('Mese successivo');
  expect(page.textsOf('h2.vl-h2')).toEqual(['Giugno 2026']);
});

it('keeps the undo button until the offer is actually withdrawn', async () => {
  const candidate = {
    ...{ submissionId: 'r', client: { firstName: 'Marta', lastInitial: null } },
    ...{ fitLabel: 'ALTA' as const, zones: [], style: null, neededMinutes: 120 },
  };
  const [startsAt, endsAt] = [`${MONDAY}T12:00:00.000Z`, `${MONDAY}T16:00:00.000Z`];
  const gap = { startsAt, endsAt, freeMinutes: 240, fitting: 1, candidates: [candidate] };
  const withdrawn = Promise.withResolvers<null>();
  const limit = { code: 'RATE_LIMITED', statusCode: 429, message: 'Troppe email in poco tempo.' };
  const server = new FakeServer()
    .on('GET /studio/calendar', week(MONDAY))
    .on('POST /studio/requests/r/offers', limit, { slot: { id: 's' } })
    .on('DELETE /studio/requests/r/offers/s', 500, withdrawn.promise);
  const page = await open(server, {}, [gap]);
  await page.tap('Proponi questo slot a Marta');
  await page.tap('Invia proposta');
  expect(page.text()).toContain(limit.message);
  await page.tap('Invia proposta');
  await page.tap('Annulla');
  expect(page.text()).toContain('Proposta a Marta non ritirata');
  await page.press('Riprova');
  expect(page.textsOf('vl-undo-bar')).toHaveLength(1);
  withdrawn.resolve(null);
  await page.settle();
  expect(page.textsOf('vl-undo-bar')).toEqual([]);
  expect(page.find('Proponi questo slot a Marta')).toBeDefined();
});

it('asks for working hours if none are set, instead of showing defaults', async () => {
  const none = week(MONDAY);
  const unknown = { ...none, days: none.days.map((day) => ({ ...day, hours: null })) };
  const server = new FakeServer().on('GET /studio/calendar', unknown).on('PUT /studio/calendar/schedule', []);
  const page = await open(server);
  expect(page.text()).toContain('Non hai ancora detto in che giorni lavori');
  for (const untrue of ['Giornata', 'Niente buchi']) expect(page.text()).not.toContain(untrue);

  await page.tap('Imposta giorni e orari');
  page.all('#hs-1-switch')[0].click();
  await page.settle();
  server.on('GET /studio/calendar', none);
  await page.tap('Salva gli orari');
  expect(server.bodies).toContainEqual({ rules: [expect.objectContaining({ weekday: 1 })], from: [] });
  expect(page.text()).toContain('Giornata 10:00');
  expect(page.text()).not.toContain('in che giorni lavori');
});

it.each([
  [null, false, 'il nuovo orario glielo dici tu', 'Avvisa il cliente'],
  [null, true, 'Avvisa il cliente', 'glielo dici tu'],
  ['anna@example.org', false, 'Avvisa il cliente', 'glielo dici tu'],
])(
  'offers to notify the client of a new time only if there is an email address (%s) or the studio does it (%s)',
  async (email, toldByStudio, yes, no) => {
    const anna = detail('a', 'Anna');
    const server = new FakeServer()
      .on('GET /studio/calendar', week(MONDAY, ANNA))
      .on('GET /studio/calendar/bookings/a', { ...anna, toldByStudio, client: { ...anna.client, email } });
    const page = await open(server);
    for (const key of ['ArrowDown', 'Enter']) {
      page.find('Anna, ')?.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }));
      await page.settle();
    }
    expect(page.text()).toContain(yes);
    expect(page.text()).not.toContain(no);
  },
);

const movesAnna = async (page: Awaited<ReturnType<typeof open>>, ...keys: KeyboardEventInit[]) => {
  for (const key of [...keys, { key: 'Enter' }]) {
    page.find('Anna, ')?.dispatchEvent(new KeyboardEvent('keydown', { ...key, bubbles: true }));
    await page.settle();
  }
};

it('shows the next day when the arrow keys move an appointment there, and returns if the move is cancelled', async () => {
  const server = new FakeServer()
    .on('GET /studio/calendar', week(MONDAY, ANNA))
    .on('GET /studio/calendar/bookings/a', detail('a', 'Anna'));
  const page = await open(server, { vista: 'giorno' });
  const title = () => page.textsOf('h2.vl-h2').at(0);
  const before = title();
  page.find('Anna, ')?.focus();
  await movesAnna(page, { key: 'ArrowRight' });
  expect(title()).toBe('MAR 5 mag');
  expect(page.text()).toContain('Conferma spostamento');
  await page.tap('Annulla');
  expect([title(), page.find('Anna, ') !== undefined]).toEqual([before, true]);
});

it('doesn’t move an appointment that was changed elsewhere, and shows its new time', async () => {
  const moved = { ...ANNA, startsAt: `${MONDAY}T13:00:00.000Z` };
  const refusal = { code: 'STATE_CHANGED', statusCode: 409, message: 'Cambiato.' };
  const server = new FakeServer()
    .on('GET /studio/calendar', week(MONDAY, ANNA))
    .on('GET /studio/calendar/bookings/a', detail('a', 'Anna'))
    .on('POST /studio/calendar/bookings/a/reschedule', refusal);
  const page = await open(server);
  await movesAnna(page, { key: 'ArrowDown', shiftKey: true });
  server.on('GET /studio/calendar', week(MONDAY, moved));
  await page.tap('Conferma la durata');
  expect(server.bodies).toContainEqual({
    ...{ startsAt: ANNA.startsAt, durationMin: 90, notify: true },
    from: { startsAt: ANNA.startsAt, durationMin: 60 },
  });
  expect(page.text()).toContain('Nel frattempo l’appuntamento è cambiato');
  expect(page.find('Conferma la durata')?.ariaDisabled).toBe('true');
  await page.tap('Annulla');
  expect(page.find('Anna, ')?.ariaLabel).toContain('15:00 – 16:00');
});

it('doesn’t offer to notify the client when the session in progress is extended', async () => {
  vi.setSystemTime(new Date(`${MONDAY}T08:30:00Z`));
  const server = new FakeServer()
    .on('GET /studio/calendar', week(MONDAY, ANNA))
    .on('GET /studio/calendar/bookings/a', detail('a', 'Anna'))
    .on('POST /studio/calendar/bookings/a/reschedule', null);
  const page = await open(server);
  await movesAnna(page, { key: 'ArrowDown', shiftKey: true });
  for (const untrue of ['Avvisa il cliente', 'glielo dici tu']) expect(page.text()).not.toContain(untrue);
  await page.tap('Conferma la durata');
  expect(server.bodies).toContainEqual(expect.objectContaining({ durationMin: 90, notify: false }));
});

it.each([
  ['a phone’s back button leaves the page', () => TestBed.inject(BackNavigationService).back('hardware')],
  [
    'Escape does anything else',
    (block?: HTMLElement) =>
      !block?.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', bubbles: true, cancelable: true })),
  ],
])('stops moving an appointment before %s', async (_, leave) => {
  const server = new FakeServer()
    .on('GET /studio/calendar', week(MONDAY, ANNA))
    .on('GET /studio/calendar/bookings/a', detail('a', 'Anna'));
  const page = await open(server);
  await page.tap('Anna, ');
  await page.tap('Sposta');
  expect(page.text()).toContain('Tocca il nuovo orario per Anna');
  expect(leave(page.find('Anna, '))).toBe(true);
  await page.settle();
  expect(page.text()).not.toContain('Tocca il nuovo orario');
  expect(page.find('Anna, ')).toBeDefined();
});

it('explains to screen readers why an appointment can’t be moved onto another one', async () => {
  const server = new FakeServer()
    .on('GET /studio/calendar', week(MONDAY, ANNA, appointment('b', 'Bruno', `${MONDAY}T13:00`)))
    .on('GET /studio/calendar/bookings/a', detail('a', 'Anna'));
  const page = await open(server);
  for (const name of ['Anna, ', 'Sposta', 'Bruno, ']) await page.tap(name);
  expect(page.textsOf('[aria-live]').join()).toContain('C’è già Bruno dalle 15:00');
});

it('moves an appointment to the same time if the artist won’t be at the agreed place', async () => {
  const server = new FakeServer()
    .on('GET /studio/calendar', week(MONDAY, { ...ANNA, placeLost: true }))
    .on('GET /studio/calendar/bookings/a', detail('a', 'Anna'))
    .on('POST /studio/calendar/bookings/a/reschedule', null);
  const page = await open(server);
  for (const name of ['Anna, ', 'Sposta', 'Anna, ', 'Conferma spostamento']) await page.tap(name);
  expect(server.bodies).toContainEqual(expect.objectContaining({ startsAt: ANNA.startsAt, durationMin: 60 }));
});

it('focuses the note field when the artist edits the details', async () => {
  const server = new FakeServer()
    .on('GET /studio/calendar', week(MONDAY, ANNA))
    .on('GET /studio/calendar/bookings/a', detail('a', 'Anna'));
  const page = await open(server);
  for (const name of ['Anna, ', 'Altre azioni', 'Modifica dettagli']) await page.tap(name);
  expect(document.activeElement?.tagName).toBe('TEXTAREA');
});

it('links to the availability settings when the artist blocks time', async () => {
  const page = await open(new FakeServer().on('GET /studio/calendar', week(MONDAY)));
  await page.tap('+ Aggiungi a mano');
  expect(page.find('Ferie o giorni interi?')).toBeUndefined();
  await page.tap('Bloccato');
  const link = page.find('Ferie o giorni interi?')?.getAttribute('href');
  expect(link).toMatch(/^\/artista\/impostazioni\/disponibilita\?da=/);
});

it('shows the day of an appointment that was added by hand', async () => {
  const server = new FakeServer()
    .on('GET /studio/calendar', week(MONDAY), week(NEXT))
    .on('POST /studio/calendar/bookings', null);
  const page = await open(server, { giorno: NEXT });
  expect(page.textsOf('h2.vl-h2')).toEqual(['LUN 11 mag']);
  await page.tap('+ Aggiungi a mano');
  await page.fill('Nome del cliente', 'Zoé');
  await page.tap('Oggi');
  await page.tap('Prenota');
  expect(page.textsOf('h2.vl-h2')).toEqual(['LUN 4 mag']);
});

it('suggests the first free time of the selected day, even during a guest spot', async () => {
  const { days, ...nextWeek } = week(NEXT, appointment('z', 'Zoe', `${NEXT}T08:00`));
  const context = { kind: 'GUEST_SPOT', city: 'Torino' } as const;
  const server = new FakeServer()
    .on('GET /studio/calendar', week(MONDAY), { ...nextWeek, days: days.map((day) => ({ ...day, context })) })
    .on('POST /studio/calendar/bookings', null);
  const page = await open(server, { giorno: NEXT });
  await page.tap('+ Aggiungi a mano');
  await page.fill('Nome del cliente', 'Anna');
  await page.tap('Prenota');
  expect(server.bodies).toContainEqual(expect.objectContaining({ startsAt: `${NEXT}T09:00:00.000Z` }));
});

it('books the next planned session for the same client, request and length, three weeks later', async () => {
  const client = { firstName: 'Anna', lastInitial: 'B', email: 'anna@example.org', phone: null };
  const server = new FakeServer()
    .on('GET /studio/calendar', week(MONDAY, ANNA))
    .on('GET /studio/calendar/bookings/a', {
      ...detail('a', 'Anna Bo'),
      ...{ client, durationMin: 150, submissionId: 'r1', hasThread: true, morePlanned: true },
    })
    .on('GET /studio/clients', [])
    .on('POST /studio/calendar/bookings', null);
  const page = await open(server);
  for (const name of ['Anna, ', 'Prenota', 'Prenota']) await page.tap(name);
  expect(server.bodies.at(server.calls.indexOf('POST /studio/calendar/bookings'))).toMatchObject({
    clientName: 'Anna Bo',
    clientEmail: 'anna@example.org',
    submissionId: 'r1',
    durationMin: 150,
    startsAt: expect.stringContaining('2026-05-25'),
  });
});

it('can resend a booking whose response was lost, without a conflict with the saved one', async () => {
  const stored: CalendarAppointment[] = [];
  const server = new FakeServer()
    .on('GET /studio/calendar', () => week(MONDAY, ...stored))
    .on(
      'POST /studio/calendar/bookings',
      ({ startsAt, durationMin }: ArtistBookingBody) => {
        stored.push({ ...ANNA, startsAt, durationMin });
        return 0;
      },
      null,
    );
  const page = await open(server);
  await page.tap('+ Aggiungi a mano');
  await page.fill('Nome del cliente', 'Anna');
  await page.tap('Prenota');
  expect(page.textsOf('vl-sheet [role=alert]')).toEqual([
    'Non sappiamo se siamo riusciti a prenotare l’appuntamento di Anna: controlla prima di riprovare.',
  ]);
  await page.tap('Prenota');
  expect(page.all('vl-sheet dialog')).toEqual([]);
  expect(server.bodies.filter(Boolean)).toHaveLength(2);
});

it('reads the day and the view from the URL, ignores invalid ones, and saves the selection there', async () => {
  const server = new FakeServer().on('GET /studio/calendar', week(MONDAY));
  const page = await open(server, { vista: 'mese', giorno: '2026-13-01' });
  expect(page.textsOf('h2.vl-h2')).toEqual(['Maggio 2026']);
  await page.tap('Lunedì 11 maggio');
  expect(page.textsOf('h2.vl-h2')).toEqual(['LUN 11 mag']);
  expect(TestBed.inject(Location).path()).toBe('?giorno=2026-05-11&vista=giorno');
});

it('suggests the first free time for the next session, although its week is only loaded afterwards', async () => {
  const zoe = { ...appointment('z', 'Zoe', '2026-05-25T08:00'), durationMin: 300 };
  const server = new FakeServer()
    .on('GET /studio/calendar', week(MONDAY, ANNA), week(NEXT), week('2026-05-25', zoe))
    .on('GET /studio/calendar/bookings/a', { ...detail('a', 'Anna'), morePlanned: true })
    .on('GET /studio/clients', [])
    .on('POST /studio/calendar/bookings', null);
  const page = await open(server);
  for (const name of ['Anna, ', 'Prenota', 'Prenota']) await page.tap(name);
  expect(server.bodies.at(server.calls.indexOf('POST /studio/calendar/bookings'))).toMatchObject({
    startsAt: '2026-05-25T13:00:00.000Z',
  });
});
