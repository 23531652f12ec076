import { Location } from '@angular/common';
import { TestBed } from '@angular/core/testing';
import { Router, provideRouter } from '@angular/router';
import { RouterTestingHarness } from '@angular/router/testing';
import { beforeEach, expect, it, vi } from 'vitest';
import type { DirectoryArtist, DirectoryResult } from '../../../../contract/directory.ts';
import { FakeServer } from '../../core/testing/fake-server.ts';
import { MAX_AGE_MS } from '../../core/server-state/polling.ts';
import { RefreshCoordinator } from '../../core/pull-to-refresh/refresh-coordinator.ts';
import { DirectoryFilterStore } from './filter-store.ts';
import { DirectoryPage } from './directory.ts';

const artist = (slug: string): DirectoryArtist => ({
  slug,
  displayName: slug,
  photoUrl: null,
  styles: [],
  city: 'Milano',
  studioName: null,
  where: null,
  claimed: true,
  booksStatus: 'OPEN',
  next: null,
});
const pageOf = (...slugs: string[]): DirectoryResult => ({
  items: slugs.map(artist),
  page: 1,
  hasMore: false,
  total: slugs.length,
  claimedCount: slugs.length,
  bookableCount: slugs.length,
  unclaimedCount: 0,
});

let server: FakeServer;
beforeEach(() => {
  localStorage.clear();
  const cities = [{ city: 'Milano', slug: 'milano', count: 2, km: null }];
  server = new FakeServer()
    .on('GET /artists', pageOf('nina', 'ada'))
    .on('GET /artists/cities', { items: cities });
});

const unreachable = { path: 'funzioni', loadComponent: () => Promise.reject(new Error('offline')) };

async function open(url: string) {
  const routes = ['artisti', 'stile/:slug', 'citta/:slug'].map((path) => ({
    path,
    component: DirectoryPage,
  }));
  TestBed.configureTestingModule({
    providers: [server.providers, provideRouter([...routes, unreachable])],
  });
  const harness = await RouterTestingHarness.create(url);
  const settle = () => harness.fixture.whenStable();
  await settle();
  const element = harness.routeNativeElement?.parentElement as HTMLElement;
  return {
    address: () => TestBed.inject(Location).path(),
    text: () => element.textContent,
    lists: () => server.calls.filter((call) => call === 'GET /artists').length,
    settle,
    async tap(name: string) {
      const button = [...element.querySelectorAll('button')].find((each) =>
        each.textContent.trim().startsWith(name),
      );
      button?.click();
      await settle();
    },
  };
}

it('writes the filters to the URL and keeps other query parameters', async () => {
  const page = await open('/artisti?da=%2Ffunzioni');
  await page.tap('Books aperti');
  expect(page.address()).toBe('/artisti?da=%2Ffunzioni&disponibilita=books-aperti');
  await page.tap('Milano');
  expect(page.address()).toBe('/citta/milano?da=%2Ffunzioni&disponibilita=books-aperti');
  await page.tap('Milano');
  expect(page.address()).toBe('/artisti?da=%2Ffunzioni&disponibilita=books-aperti');
  expect(page.lists()).toBe(3);
});

it('keeps its URL if another page can’t be opened', async () => {
  const page = await open('/artisti');
  await page.tap('Milano');
  await expect(TestBed.inject(Router).navigateByUrl('/funzioni')).rejects.toThrow('offline');
  expect(page.address()).toBe('/citta/milano');
});

it('resets the filters when a link leads to the URL that the page was opened with', async () => {
  const page = await open('/artisti');
  await page.tap('Milano');
  await TestBed.inject(Router).navigateByUrl('/artisti');
  await page.settle();
  expect(page.address()).toBe('/artisti');
  expect(TestBed.inject(DirectoryFilterStore).filters().city).toBeNull();
});

it('redirects from an old style name to the current one', async () => {
  const page = await open('/stile/japanese?da=%2F');
  await page.settle();
  expect(page.address()).toBe('/stile/giapponese');
});

it('sends no request for an unknown style, and links to all artists', async () => {
  const page = await open('/stile/cubismo');
  expect([page.lists(), page.text()]).toEqual([0, expect.stringContaining('Nessuno stile con questo nome.')]);
  await page.tap('Vedi tutti i tatuatori');
  expect([page.address(), page.lists()]).toEqual(['/artisti', 1]);
});

it('caches lists until the visitor refreshes or a few minutes have passed', async () => {
  const page = await open('/artisti');
  await page.tap('Books aperti');
  await page.tap('Tutti');
  expect(page.lists()).toBe(2);
  await TestBed.inject(RefreshCoordinator).run();
  await page.tap('Books aperti');
  expect(page.lists()).toBe(3);
  vi.setSystemTime(Date.now() + MAX_AGE_MS);
  await page.tap('Tutti');
  await page.tap('Books aperti');
  vi.useRealTimers();
  expect(page.lists()).toBe(5);
});

it('shows an error if the list can’t be loaded, and can retry', async () => {
  server.on('GET /artists', 0, pageOf('nina'));
  const page = await open('/artisti');
  expect(page.text()).toContain('Non riesco a caricare i tatuatori.');
  await page.tap('Riprova');
  expect(page.text()).toContain('1 prenotabile');
});
