import { TestBed } from '@angular/core/testing';
import { provideRouter, Router } from '@angular/router';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { ArtistAttentionCard, ArtistToday } from '../../../../../contract/requests.ts';
import { ScrollService } from '../../../core/navigation/scroll.ts';
import { FakeServer } from '../../../core/testing/fake-server.ts';
import { ArtistTodayPage } from './today.ts';

const card = (id: string, changes: Partial<ArtistAttentionCard>): ArtistAttentionCard => ({
  id,
  kind: 'REQUEST_NEW',
  tone: 'lime',
  accent: false,
  primary: 'OPEN_REQUEST',
  alt: 'DECLINE_REQUEST',
  data: {
    submissionId: id,
    state: 'NEW',
    client: { firstName: 'Marta', lastInitial: 'R' },
    zones: [`Zona ${id}`],
  },
  ...changes,
});
const BOOKS = card('books', { kind: 'BOOKS_CLOSED', primary: 'OPEN_BOOKS', alt: null, data: {} });
const DAY: ArtistToday = {
  date: '2026-05-03',
  counters: { newRequests: 1, inProgress: 0, appointmentsToday: 0 },
  keepsNoHours: false,
  conversations: [],
  attention: [card('a', {}), BOOKS],
};

beforeEach(() => vi.useFakeTimers());
afterEach(() => vi.useRealTimers());

async function open(server: FakeServer) {
  TestBed.configureTestingModule({
    providers: [server.providers, provideRouter([{ path: '**', children: [] }])],
  });
  const page = TestBed.createComponent(ArtistTodayPage);
  const element: HTMLElement = page.nativeElement;
  const wait = async (ms = 20) => {
    page.detectChanges();
    await vi.advanceTimersByTimeAsync(ms);
    page.detectChanges();
  };
  await wait();
  return {
    wait,
    text: () => element.textContent ?? '',
    linkOf: (name: string) =>
      [...element.querySelectorAll('a')]
        .find(({ textContent }) => textContent.includes(name))
        ?.getAttribute('href'),
    async tap(name: string) {
      const named = [...element.querySelectorAll('button')].filter(
        ({ textContent }) => textContent?.trim() === name,
      );
      if (!named.length) throw new Error(`No ${name}`);
      named.at(-1)?.click();
      await wait();
    },
  };
}

it('opens the books for a month without leaving the page', async () => {
  const server = new FakeServer().on('GET /studio/today', DAY).on('POST /studio/books', 500, {});
  const page = await open(server);
  await page.tap('Apri i books');
  expect(page.text()).toContain('Non siamo riusciti ad aprire i books. Riprova.');
  await page.tap('Apri i books');
  expect(server.bodies.at(-1)).toEqual({ status: 'OPEN', until: '2026-06-02T21:59:00.000Z' });
  expect(page.text()).not.toContain('Chi ti sceglie può scriverti lo stesso');
  expect(page.text()).toContain('Books aperti fino al 2 giugno');
  await page.tap('Cambia');
  expect(TestBed.inject(Router).url).toContain('/artista/impostazioni/books');
});

it('dismisses a client’s request to move an appointment', async () => {
  const asked = card('move', {
    kind: 'MOVE_ASKED',
    ...{ primary: 'OPEN_CALENDAR', alt: 'KEEP_DATE', data: { appointmentId: 'a' } },
  });
  const kept = 'DELETE /studio/calendar/bookings/a/reschedule-request';
  const server = new FakeServer().on('GET /studio/today', { ...DAY, attention: [asked] }).on(kept, null);
  const page = await open(server);
  await page.tap('Resta così');
  expect(server.calls).toContain(kept);
  expect(page.text()).not.toContain('SPOSTAMENTO RICHIESTO');
});

it('asks for working hours if none are set', async () => {
  const nothing = { ...DAY, attention: [], keepsNoHours: true };
  const server = new FakeServer()
    .on('GET /studio/today', nothing, { ...nothing, keepsNoHours: false })
    .on('PUT /studio/calendar/schedule', []);
  const page = await open(server);
  expect(page.text()).not.toContain('Niente ha bisogno di te adesso');
  await page.tap('Imposta giorni e orari');
  expect(page.text()).toContain('Giorni e orari di lavoro');
});

it('removes a declined request at once, and restores it on undo', async () => {
  const later = Promise.withResolvers<ArtistToday>();
  const server = new FakeServer()
    .on('GET /studio/today', DAY, later.promise, DAY)
    .on('GET /studio/colleagues', { items: [] })
    .on('POST /studio/requests/a/decline', null)
    .on('POST /studio/requests/a/reopen', {});
  const page = await open(server);
  expect(page.text()).toContain('1richiesta nuova');
  await page.tap('Declina');
  await page.tap('Declina');
  expect(page.text()).not.toContain('Zona a');
  expect(page.text()).toContain('0richieste nuove');
  expect(page.text()).toContain('Richiesta declinata');
  await page.tap('Annulla');
  expect(server.calls).toContain('POST /studio/requests/a/reopen');
  expect(page.text()).toContain('Zona a');
});

it('shows an error if the day can’t be loaded, and an empty state if nothing needs attention', async () => {
  const server = new FakeServer().on('GET /studio/today', 0, { ...DAY, attention: [] });
  const page = await open(server);
  expect(page.text()).toContain('Non riesco a leggere la giornata.');
  await page.tap('Riprova');
  expect(page.text()).toContain('Niente ha bisogno di te adesso.');
});

it('shows the new day once the tab is visible again', async () => {
  const server = new FakeServer().on('GET /studio/today', DAY);
  const page = await open(server);
  const look = vi.spyOn(document, 'visibilityState', 'get').mockReturnValue('hidden');
  server.on('GET /studio/today', { ...DAY, date: '2026-05-04' });
  await page.wait(24 * 60 * 60_000);
  expect(page.text()).toContain('Domenica 3 maggio');
  look.mockRestore();
  document.dispatchEvent(new Event('visibilitychange'));
  await page.wait();
  expect(page.text()).toContain('Lunedì 4 maggio');
  await page.wait(60_000);
  expect(server.calls).toHaveLength(2);
});

it('loads the next batch once everything loaded is rendered, and retries when back online', async () => {
  const cards = Array.from({ length: 130 }, (_, index) => card(`r${index}`, {}));
  const first = { ...DAY, attention: cards.slice(0, 100) };
  const server = new FakeServer().on('GET /studio/today', first, 0, first, {
    ...DAY,
    attention: cards.slice(99),
  });
  const page = await open(server);
  const container = document.createElement('main');
  TestBed.inject(ScrollService).attach(container);
  const scroll = async (times: number) => {
    for (let i = 0; i < times; i++) container.dispatchEvent(new Event('scroll'));
    await page.wait();
  };
  await scroll(7);
  expect(server.queries).toEqual(['take=100']);
  await scroll(1);
  expect(server.queries).toEqual(['take=100', 'skip=99&take=101']);
  await scroll(2);
  expect(server.queries).toHaveLength(2);
  window.dispatchEvent(new Event('online'));
  await page.wait();
  await scroll(2);
  expect(page.text()).toContain('Zona r129');
});

it('doesn’t skip a card when the list gets shorter because a request was answered on another device', async () => {
  const cards = Array.from({ length: 130 }, (_, index) => card(`r${index}`, {}));
  const left = cards.slice(1);
  const server = new FakeServer().on(
    'GET /studio/today',
    { ...DAY, attention: cards.slice(0, 100) },
    { ...DAY, attention: left.slice(99) },
    { ...DAY, attention: left },
  );
  const page = await open(server);
  const container = document.createElement('main');
  TestBed.inject(ScrollService).attach(container);
  for (let i = 0; i < 12; i++) {
    container.dispatchEvent(new Event('scroll'));
    await page.wait();
  }
  expect(server.queries.at(-1)).toBe('take=200');
  expect(page.text()).toContain('Zona r100');
  expect(page.text()).not.toContain('Zona r0');
});

it('shows unread conversations instead of the empty state', async () => {
  const project = { title: 'Lupo', zones: [], styles: [] };
  const written = {
    submissionId: 'r1',
    client: { firstName: 'Marta', lastInitial: 'R' },
    unread: 2,
    ...project,
  };
  const quiet = { ...DAY, attention: [] };
  const server = new FakeServer().on('GET /studio/today', { ...quiet, conversations: [written] }, quiet);
  const page = await open(server);
  expect(page.text()).toContain('Marta R. · Lupo2 NUOVI');
  expect(page.text()).not.toContain('Niente ha bisogno di te');
  expect(page.linkOf('Marta R.')).toMatch(/^\/artista\/richieste\/r1\/conversazione/);
});
