import { TestBed } from '@angular/core/testing';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { User } from '../../../../contract/auth.ts';
import type { ClaimedArtist } from '../../../../contract/directory.ts';
import type { AlertRule } from '../../../../contract/discovery.ts';
import { GlobalErrors } from '../../core/frame/global-errors.ts';
import { AuthService } from '../../core/session/auth.ts';
import { openPage } from '../../core/testing/fake-page.ts';
import { FakeServer } from '../../core/testing/fake-server.ts';
import { ArtistPage } from './artist.ts';

const NINA: ClaimedArtist = {
  claimed: true,
  id: 'a1',
  slug: 'nina',
  displayName: 'Nina Ferri',
  booksStatus: 'CLOSED',
  styles: [],
  city: 'Milano',
  studioName: null,
  studio: null,
  photoUrl: null,
  coverUrls: [],
  books: {
    status: 'CLOSED',
    until: null,
    agendaFullUntil: null,
    nextOpeningAt: null,
    nextOpeningMonthOnly: false,
    guestOnly: false,
  },
  next: null,
  portfolio: [],
  bio: null,
  lookingForText: null,
  socials: [],
  publicEmail: null,
  flashAvailable: [],
  flashRequestable: false,
  acceptsCustom: true,
  tour: [],
};
const SET = 'Avvisami quando apre i books';
const IS_SET = 'Avviso attivo · gestiscilo in Avvisi';

const rule = (ageMs: number): AlertRule => ({
  id: 'r1',
  kind: 'ARTIST_BOOKS',
  active: true,
  activeSince: new Date().toISOString(),
  createdAt: new Date(Date.now() - ageMs).toISOString(),
  radiusKm: null,
  city: null,
  style: null,
  artist: { slug: 'nina', displayName: 'Nina Ferri' },
  unclaimed: null,
  flash: null,
});

let server: FakeServer;
beforeEach(() => {
  server = new FakeServer().on('GET /artists/nina', NINA).on('GET /alerts', []);
});
afterEach(() => vi.useRealTimers());

const sent = () => server.calls.filter((call) => !call.startsWith('GET'));

const MARTA = { id: 'u', name: 'Marta', email: 'marta@example.org' };
const open = (user: Partial<User> = MARTA) =>
  openPage(ArtistPage, server, { inputs: { slug: 'nina' }, user });

it.each([
  ['deletes a new alert', 0, 'DELETE /alerts/r1'],
  ['pauses an older alert', 61_000, 'PATCH /alerts/r1'],
])('undo %s', async (_case, age, call) => {
  server.on('POST /alerts', rule(age)).on(call, rule(age));
  const page = await open();
  await page.tap(SET);
  expect(page.find(IS_SET)).toBeDefined();
  await page.tap('Annulla');
  expect([sent(), page.find(SET) !== undefined]).toEqual([['POST /alerts', call], true]);
});

it('keeps the alert if undo fails, and can retry', async () => {
  server.on('POST /alerts', rule(0)).on('DELETE /alerts/r1', 500, null);
  const page = await open();
  await page.tap(SET);
  await page.tap('Annulla');
  expect(page.text()).toContain('Non sono riuscito a togliere l’avviso. Lo trovi in Avvisi.');
  expect(page.find(IS_SET)).toBeDefined();
  await page.tap('Riprova');
  expect(page.find(SET)).toBeDefined();
});

it('shows the studio’s own city if it differs from the artist’s', async () => {
  const studio = { name: 'Bottega Nera', slug: 'bottega-nera', city: 'Torino' };
  server.on('GET /artists/nina', { ...NINA, studio });
  expect((await open()).textsOf('.place a')).toEqual(['Bottega Nera, Torino']);
});

it('shows an existing alert as active', async () => {
  server.on('GET /alerts', [rule(99_000)]);
  expect((await open()).find(IS_SET)).toBeDefined();
});

it('asks visitors without an account for their email address first', async () => {
  const page = await openPage(ArtistPage, server, { inputs: { slug: 'nina' } });
  await page.tap(SET);
  await vi.waitFor(() => expect(page.text()).toContain('Ti scrivo una volta sola'));
  expect([server.calls.includes('GET /alerts'), sent()]).toEqual([false, []]);
});

it('keeps the waiting list form filled in until it has been sent', async () => {
  const [refusal, answer] = [Promise.withResolvers<unknown>(), Promise.withResolvers<unknown>()];
  server.on('POST /waitlist/nina', refusal.promise, answer.promise);
  const page = await openPage(ArtistPage, server, { inputs: { slug: 'nina' } });
  const open = () => page.press('Lista d’attesa');
  const typed = () => page.all('vl-sheet input').map((field) => (field as HTMLInputElement).value);
  await open();
  await page.fill('Nome', 'Anna');
  await page.tap('Mettimi in lista');
  await page.press('Chiudi');
  await open();
  expect([typed()[0], page.textsOf('[role=alert]')]).toEqual(['Anna', ['Serve un indirizzo email valido.']]);
  await page.fill('Email', 'anna@example.org');
  await page.press('Mettimi in lista');
  await page.press('Chiudi');
  refusal.resolve(500);
  await page.settle();
  const missed = TestBed.inject(GlobalErrors).shown()?.text();
  expect(missed).toBe('Non siamo riusciti a metterti in lista.');
  await open();
  await page.press('Mettimi in lista');
  await page.press('Chiudi');
  answer.resolve(null);
  await page.settle();
  await open();
  expect(page.textsOf('vl-sheet [role=status]')[0]).toContain('Sei in lista.');
  await page.press('Chiudi');
  await open();
  expect(typed()).toEqual(['', '', '', '']);
});

it('clears the visitor’s name and email address after sign-out', async () => {
  server.on('POST /auth/logout', null);
  const page = await open();
  const typed = () => page.all('vl-sheet input').map((field) => (field as HTMLInputElement).value);
  await page.press('Lista d’attesa');
  expect(typed()).toEqual(['Marta', 'marta@example.org', '', '']);
  await page.press('Chiudi');
  await TestBed.inject(AuthService).logout();
  await page.press('Lista d’attesa');
  expect(typed()).toEqual(['', '', '', '']);
});

it('offers no alert to artists', async () => {
  const page = await open({ id: 'u', email: 'irene@example.org', artistSlug: 'irene' });
  expect(page.find(SET)).toBeUndefined();
});

it('shows that an unknown page doesn’t exist', async () => {
  server.on('GET /artists/nina', 404);
  expect((await open()).text()).toContain('Questa pagina non c’è');
});
