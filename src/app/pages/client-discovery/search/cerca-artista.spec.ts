import { convertToParamMap } from '@angular/router';
import { expect, it } from 'vitest';
import type { DirectoryArtist } from '../../../../../contract/directory.ts';
import { FakeServer } from '../../../core/testing/fake-server.ts';
import { openPage } from '../../../core/testing/fake-page.ts';
import { CercaArtistaPage } from './cerca-artista.ts';
import {
  NO_FILTERS,
  searchEmptyState,
  searchPersonRow,
  searchStateFromQuery,
  searchUrlParams,
} from './search-state.ts';

const artist = (slug: string, more: Partial<DirectoryArtist> = {}): DirectoryArtist => ({
  ...{ slug, displayName: slug, photoUrl: null, city: 'Milano', studioName: null, where: null, next: null },
  ...{ styles: [{ slug: 'blackwork', name: 'Blackwork' }], claimed: true, booksStatus: 'OPEN' },
  ...more,
});

const answer = (items: DirectoryArtist[]) => ({
  ...{
    items,
    page: 1,
    hasMore: false,
    total: items.length,
    claimedCount: items.length,
    bookableCount: 0,
    unclaimedCount: 0,
  },
});

it.each([
  [
    { q: 'x'.repeat(100), filtro: 'tutto' },
    { ...NO_FILTERS, q: 'x'.repeat(80) },
  ],
  [
    { stile: 'japanese', citta: ' FORLI ' },
    { ...NO_FILTERS, q: '', style: 'giapponese', city: 'Forlì' },
  ],
  [
    { stile: 'boh', citta: 'Paesino', filtro: 'books-aperti' },
    { q: '', avail: 'books_open', style: null, city: 'Paesino' },
  ],
])('reads the search from the URL parameters %j', (query, state) => {
  expect(searchStateFromQuery(convertToParamMap(query))).toEqual(state);
});

it('writes only the search text and active filters to the URL', () => {
  const nothing = { q: null, filtro: null, stile: null, citta: null };
  expect(searchUrlParams({ ...NO_FILTERS, q: ' ' })).toEqual(nothing);
  expect(searchUrlParams({ ...NO_FILTERS, q: 'ago', avail: 'on_platform' })).toEqual({
    ...nothing,
    q: 'ago',
    filtro: 'su-vellora',
  });
});

it('shows an artist’s city and styles, and takes the city of an unclaimed page from its location', () => {
  expect(searchPersonRow(artist('Nina'))).toMatchObject({ sub: 'Milano · Blackwork', books: 'OPEN' });
  const waiting = { city: null, where: 'Parma · da Instagram', claimed: false, styles: [] };
  expect(searchPersonRow(artist('Ada', waiting))).toMatchObject({ sub: 'Parma', books: null });
});

it.each([
  [
    { style: 'blackwork', city: 'Roma' },
    'Nessun tatuatore in stile blackwork a Roma con questi filtri.',
    'filters',
  ],
  [{ avail: 'books_open' as const }, 'Nessun tatuatore con questi filtri.', 'filters'],
  [{}, 'Nessun tatuatore, studio o città per «ago». Prova con meno lettere.', 'query'],
])('with the filters %j, explains an empty result: "%s"', (filters, text, action) => {
  expect(searchEmptyState({ ...NO_FILTERS, q: 'ago', ...filters })).toEqual({ text, action });
});

it('sends one request for the same search text, ignoring spaces around it', async () => {
  const server = new FakeServer().on(
    'GET /artists',
    answer([artist('Nina')]),
    answer([]),
    answer([artist('Elio')]),
  );
  const page = await openPage(CercaArtistaPage, server);
  expect(page.textsOf('li .heading')).toEqual(['Nina']);
  await page.fill('Nome, studio, città', 'xyz');
  await page.fill('Nome, studio, città', 'xyz ');
  await page.submit();
  expect(page.text()).toContain('per «xyz»');
  await page.tap('Cancella la ricerca');
  expect(page.textsOf('li .heading')).toEqual(['Elio']);
  expect(server.calls.filter((call) => call === 'GET /artists')).toHaveLength(3);
});
