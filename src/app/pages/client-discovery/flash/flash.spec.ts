import { TestBed } from '@angular/core/testing';
import { beforeEach, expect, it } from 'vitest';
import type { Flash } from '../../../../../contract/discovery.ts';
import { FakeServer } from '../../../core/testing/fake-server.ts';
import { RefetchTrigger } from '../../../core/server-state/refetch-trigger.ts';
import { openPage } from '../../../core/testing/fake-page.ts';
import { flashBoardEmpty, isTruthyParam } from './flash-board.ts';
import { FlashPage } from './flash.ts';

const design = (title: string, artist: string, more: Partial<Flash> = {}): Flash => ({
  ...{ id: title, title, imageUrl: null, status: 'AVAILABLE', priceCents: 9000, sizeCm: 8, sizeMaxCm: null },
  ...{ placement: null, style: { slug: 'blackwork', name: 'Blackwork' }, availableUntil: null },
  ...{ reservedUntil: null, archivedAt: null, requestable: true, myRequestToken: null, watchedByMe: false },
  artist: {
    ...{ id: artist, slug: artist, displayName: artist, photoUrl: null, styles: [], city: null },
    booksStatus: 'OPEN',
  },
  ...more,
});

const user = { name: 'Marta', email: 'marta@example.org' };
const rule = (age: number) => ({ id: 'r', createdAt: new Date(Date.now() - age).toISOString() });
let server: FakeServer;

beforeEach(() => {
  localStorage.clear();
  server = new FakeServer().on('GET /flash', [
    design('Falena', 'nina', { requestable: false }),
    design('Lupo', 'nina', { requestable: false }),
    design('Rosa', 'elio', { status: 'RESERVED' }),
    design('Faro', 'elio', { status: 'SOLD' }),
    design('Ancora', 'elio'),
  ]);
});

const actions = (page: Awaited<ReturnType<typeof openPage>>) => page.textsOf('button.action');

it('shows an alert on an artist’s books on all of their designs, and undo removes it from all', async () => {
  server.on('POST /alerts', rule(0)).on('DELETE /alerts/r', {});
  const page = await openPage(FlashPage, server, { user });
  expect(actions(page)).toEqual(['Avvisami', 'Avvisami', 'Avvisami', 'Vedi simili', 'Riserva']);
  await page.tap('Avvisami Falena');
  expect(server.bodies.at(-1)).toEqual({ kind: 'ARTIST_BOOKS', artistId: 'nina' });
  expect(actions(page).slice(0, 3)).toEqual(['Avviso attivo', 'Avviso attivo', 'Avvisami']);
  expect(page.text()).toContain('Ti avviso quando nina apre i books');
  await page.tap('Annulla');
  expect(actions(page).slice(0, 3)).toEqual(['Avvisami', 'Avvisami', 'Avvisami']);
  expect(server.calls.at(-1)).toBe('DELETE /alerts/r');
});

it('undo only pauses an alert that already existed, and keeps it if the request fails', async () => {
  server.on('POST /alerts', rule(120_000)).on('PATCH /alerts/r', 500, {});
  const page = await openPage(FlashPage, server, { user });
  await page.tap('Avvisami Rosa');
  expect(server.bodies.at(-1)).toEqual({ kind: 'FLASH_AVAILABLE', flashId: 'Rosa' });
  await page.tap('Annulla');
  expect(page.text()).toContain('Non sono riuscito a togliere l’avviso. Lo trovi in Avvisi.');
  expect(actions(page)[2]).toBe('Avviso attivo');
  await page.tap('Riprova');
  expect(server.bodies.at(-1)).toEqual({ active: false });
  expect(actions(page)[2]).toBe('Avvisami');
});

it('undoes an alert even if the board was reloaded in between', async () => {
  const reserved = design('Rosa', 'elio', { status: 'RESERVED' });
  server.on('GET /flash', [reserved], [{ ...reserved, watchedByMe: true }]);
  server.on('POST /alerts', rule(0)).on('DELETE /alerts/r', {});
  const page = await openPage(FlashPage, server, { user });
  await page.tap('Avvisami Rosa');
  TestBed.inject(RefetchTrigger).next();
  await page.settle();
  await page.tap('Annulla');
  expect(actions(page)).toEqual(['Avvisami']);
});

it('sets an alert for a visitor without an account once they enter a valid email address', async () => {
  localStorage.setItem('vellora.project.tokens', '["t2","t1"]');
  server.on('POST /alerts', rule(0));
  const page = await openPage(FlashPage, server);
  await page.tap('Avvisami Rosa');
  await page.fill('Email', 'anna');
  await page.submit();
  expect(page.text()).toContain('Controlla l’indirizzo: manca qualcosa.');
  await page.fill('Email', 'anna@example.org');
  await page.submit();
  expect(server.bodies.at(-1)).toEqual({
    kind: 'FLASH_AVAILABLE',
    flashId: 'Rosa',
    email: 'anna@example.org',
  });
  expect(page.text()).toContain('Fatto. Se torna disponibile ti scrivo ad anna@example.org.');
});

it('applies the filters in the URL', async () => {
  const inputs = { stile: 'blackwork', simile: 'Faro', disponibili: 'Sì' };
  const page = await openPage(FlashPage, server, { inputs });
  expect(server.queries.at(-1)).toBe('includeSold=true&style=blackwork&onlyAvailable=true');
  expect(page.textsOf('vl-flash-card .title')).toEqual(['Falena', 'Lupo', 'Rosa', 'Ancora']);
  expect(page.find('Togli il filtro Blackwork')).toBeDefined();
});

it.each([
  ['RESERVED' as const, true],
  ['SOLD' as const, false],
])('if the only design is %s, says that reserved designs may become free: %s', async (status, is) => {
  server.on('GET /flash', [], [design('Faro', 'elio', { status })]);
  const page = await openPage(FlashPage, server, { inputs: { disponibili: '1' } });
  expect(page.text().includes('quelli riservati possono tornare liberi')).toBe(is);
});

it.each([
  ['1', true],
  [' TRUE ', true],
  ['no', false],
  [undefined, false],
])('reads the URL parameter %j as %s', (value, is) => expect(isTruthyParam(value)).toBe(is));

const none = { styleSlug: null, onlyAvailable: false, hasReserved: false, isSimilar: false };
it.each([
  [{ ...none, styleSlug: 'blackwork', onlyAvailable: true }, 'Nessun flash blackwork disponibile, per ora.'],
  [{ ...none, styleSlug: 'blackwork', isSimilar: true }, 'Nessun altro flash blackwork, per ora.'],
  [
    { ...none, onlyAvailable: true, hasReserved: true },
    'Nessun flash disponibile adesso: quelli riservati possono tornare liberi.',
  ],
  [none, 'Quando un tatuatore ne pubblica uno, lo trovi qui.'],
])('explains why the board is empty with the filters %j', (filter, text) => {
  expect(flashBoardEmpty(filter).text).toBe(text);
});
