import { Router } from '@angular/router';
import { TestBed } from '@angular/core/testing';
import { expect, it, vi } from 'vitest';
import type { AgendaEntry, StudioCalendar } from '../../../../../contract/studio-agenda.ts';
import { openPage } from '../../../core/testing/fake-page.ts';
import { FakeServer } from '../../../core/testing/fake-server.ts';
import { weekOf } from '../../../domain/dates/calendar-days.ts';
import { addDaysToKey, dateKeyToInstant, toDateKey } from '../../../domain/dates/day-keys.ts';
import { dateKeyUpperLabel } from '../../../domain/studios/studio-texts.ts';
import { fakeStudio } from '../fake-studio.ts';
import { StudioAgendaPage } from './agenda.ts';
import { slotDayLabel } from './slots.ts';

const ROME = 'Europe/Rome';
/** A day next week, so that the tests don't depend on the current time. */
const day = addDaysToKey(weekOf(toDateKey(ROME, Date.now()))[0], 8);
const at = (hour: number) => dateKeyToInstant(ROME, day, hour * 60).toISOString();

const chair = { id: 'st1', name: 'Postazione 1' };
const session: AgendaEntry = {
  id: 'e1',
  kind: 'BOOKING',
  startsAt: at(14),
  endsAt: at(17),
  clientName: 'Marta Rossi',
  title: null,
  conflict: false,
  stationId: chair.id,
  stationName: chair.name,
  artistName: 'Nina Ferri',
};
const agenda = (...entries: AgendaEntry[]): StudioCalendar => ({
  stationsEnabled: true,
  stations: [{ ...chair, active: true, position: 0 }],
  columns: [
    { memberId: 'nina', name: 'Nina Ferri', bookable: true, entries, off: [] },
    { memberId: 'leo', name: 'Leo Sala', bookable: true, entries: [], off: [] },
  ],
  stationColumns: [{ station: chair, entries }],
  noStation: [],
});
const everyDay = [1, 2, 3, 4, 5, 6, 7].map((weekday) => ({ weekday, startMin: 600, endMin: 1200 }));
const server = () =>
  new FakeServer().on('GET /studios/s1', fakeStudio()).on('GET /studios/s1/hours', everyDay);
const [CHECK, BOOK] = ['POST /studios/s1/calendar/bookings/check', 'POST /studios/s1/calendar/bookings'];
const checked = () => new Promise((done) => setTimeout(done, 300));

it('books a client once there are no conflicts', async () => {
  const clash = {
    rule: 'STATION_DOUBLE',
    stationName: chair.name,
    otherName: 'Leo Sala',
    startsAt: at(14),
    endsAt: at(15),
  };
  const refusal = { code: 'BOOKING_CONFLICT', statusCode: 409, message: '', conflicts: [clash] };
  const desk = server()
    .on('GET /studios/s1/calendar', agenda(), agenda(session))
    .on(CHECK, { conflicts: [] })
    .on(BOOK, refusal, 0, session);
  const page = await openPage(StudioAgendaPage, desk, { inputs: { id: 's1', giorno: day } });
  expect(page.textsOf('tbody th')).toEqual(['10:00', '12:00', '14:00', '16:00', '18:00', '20:00']);

  await page.tap('+ Prenota');
  const when = slotDayLabel(day, toDateKey(ROME, Date.now()));
  expect(page.find(`Quando: ${when} · Postazione 1 · 14:00 – 17:00`)).toBeDefined();
  await page.fill('Nome del cliente', 'M');
  expect(page.find('Prenota')?.getAttribute('aria-disabled')).toBe('true');
  await page.fill('Nome del cliente', ' Marta Rossi ');
  await page.tap('Prenota');
  expect(page.text()).toContain('Postazione 1 è già occupata dalle 14:00 alle 15:00 da Leo Sala.');
  expect(page.find('Prenota')?.getAttribute('aria-disabled')).toBe('true');

  await page.tap('Scegli altro slot');
  await page.tap('15:00');
  await checked();
  await page.settle();
  expect(page.text()).not.toContain('Conflitto di postazione');
  await page.tap('Prenota');
  expect(page.textsOf('vl-sheet [role=alert]')).toEqual([
    'Non sappiamo se siamo riusciti a prenotare l’appuntamento di Marta Rossi: controlla prima di riprovare.',
  ]);
  await page.tap('Prenota');
  expect(desk.bodies.at(desk.calls.lastIndexOf(BOOK))).toEqual({
    memberId: 'nina',
    clientName: 'Marta Rossi',
    startsAt: at(15),
    durationMin: 180,
    stationId: chair.id,
    status: 'CONFIRMED',
  });
  expect(page.text()).not.toContain('Nuova prenotazione');
  expect(page.text()).toContain('Marta Rossi è in agenda con Nina Ferri.');
  expect(page.textsOf('[data-state="booked"]')).toEqual([
    'Nina Marta 14:00 – 17:00',
    'Nina Marta 14:00 – 17:00',
  ]);
});

it('checks only the latest choice for conflicts, and books despite them if the studio allows that', async () => {
  const lost = Promise.withResolvers();
  const outside = { rule: 'OUTSIDE_STUDIO_HOURS', startsAt: at(14), endsAt: at(17) };
  const desk = server()
    .on(
      'GET /studios/s1',
      fakeStudio({ preferences: { ...fakeStudio().preferences, preventConflicts: false } }),
    )
    .on('GET /studios/s1/calendar', agenda())
    .on(CHECK, lost.promise, { conflicts: [outside] });
  const page = await openPage(StudioAgendaPage, desk, { inputs: { id: 's1', giorno: day, artista: 'leo' } });
  await page.tap('+ Prenota');
  await page.fill('Nome del cliente', 'Marta');
  await checked();
  await page.press('Nina Ferri');
  await checked();
  lost.resolve({ conflicts: [] });
  await page.settle();
  const asked = desk.bodies.filter((_, place) => desk.calls[place] === CHECK);
  expect(asked).toMatchObject([{ memberId: 'leo' }, { memberId: 'nina', stationId: chair.id }]);
  expect(page.text()).toContain('Conflitto di persona');
  expect(page.find('Prenota')?.getAttribute('aria-disabled')).toBeNull();

  // Conflicts of the previous time disappear even if the new check gets no response.
  desk.on(CHECK, new Promise(() => undefined));
  await page.press('Quando');
  await page.press('15:00');
  await vi.waitFor(() => expect(page.text()).not.toContain('Conflitto di persona'));
});

it('opens the week from the URL, and shows an error if it can’t be loaded', async () => {
  const conflict = { ...session, conflict: true };
  const desk = server().on('GET /studios/s1/calendar', 500, agenda(conflict));
  const inputs = { id: 's1', giorno: day, vista: 'settimana' };
  const page = await openPage(StudioAgendaPage, desk, { inputs });
  expect(page.text()).toContain('L’agenda non si è caricata');
  const shown = vi.spyOn(Element.prototype, 'scrollIntoView');
  await page.tap('Riprova');
  expect(shown.mock.contexts).toEqual([
    expect.objectContaining({ textContent: expect.stringContaining('1 prenotazione') }),
  ]);
  expect(page.textsOf('.when')).toEqual([expect.stringContaining('CONFLITTO')]);
  expect(page.all('vl-week-strip .is-conflict')).toHaveLength(1);

  await page.tap('Settimana successiva');
  const router = TestBed.inject(Router);
  expect(router.url).toBe(`/studio/s1/agenda?giorno=${addDaysToKey(day, 7)}`);
});

it('lists the day’s appointments while no station is active', async () => {
  const desk = server().on('GET /studios/s1/calendar', {
    ...agenda(session),
    stations: [],
    stationColumns: [],
    noStation: [session],
  });
  const page = await openPage(StudioAgendaPage, desk, { inputs: { id: 's1', giorno: day } });
  expect(page.text()).toContain('Nessuna postazione attiva: aggiungile da Studio › Postazioni.');
  expect(page.text()).toContain('Senza postazione: Nina 14:00 – 17:00');
});

it('shows the new day if the page is left open overnight', async () => {
  const desk = server().on('GET /studios/s1/calendar', agenda());
  const page = await openPage(StudioAgendaPage, desk, { inputs: { id: 's1' } });
  const tomorrow = addDaysToKey(toDateKey(ROME, Date.now()), 1);
  vi.setSystemTime(dateKeyToInstant(ROME, tomorrow, 540));
  document.dispatchEvent(new Event('visibilitychange'));
  vi.useRealTimers();
  await page.settle();
  expect(page.textsOf('h2')).toEqual([dateKeyUpperLabel(tomorrow)]);
});
