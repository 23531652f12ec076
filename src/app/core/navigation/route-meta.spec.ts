import { TransferState } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { Router } from '@angular/router';
import { afterEach, expect, it } from 'vitest';
import { fakeVisit } from '../testing/fake-visit.ts';
import { HeaderTitleService } from './header-title.ts';
import { showCatalogue } from '../language/locale.ts';
import { EMPTY_ROUTE_META, ROUTE_META_TRANSFER_KEY, RouteMetaService } from './route-meta.ts';

const ARTIST = { id: 'a1', artistSlug: 'anna', artistOnboarded: true };

afterEach(() => showCatalogue('it'));

it.each([
  ['/artisti/anna', null, true, false],
  ['/artisti', null, false, false],
  ['/app/cerca', null, false, true],
  ['/artista/richieste', ARTIST, true, true],
  ['/studio/nuovo', ARTIST, true, false],
])('shows the header and the tabs where they belong: %s', async (url, user, hasHeader, hasTabs) => {
  TestBed.configureTestingModule({ providers: [fakeVisit(user, [])] });
  const route = TestBed.inject(RouteMetaService);
  expect([route.hasHeader(), route.hasTabs()]).toEqual([false, false]);
  await TestBed.inject(Router).navigateByUrl(url);
  expect([route.hasHeader(), route.hasTabs()]).toEqual([hasHeader, hasTabs]);
});

it('starts with the route data of the server-rendered page', () => {
  const meta = { ...EMPTY_ROUTE_META, screen: 'artista', url: '/artisti/anna' };
  TestBed.configureTestingModule({ providers: [fakeVisit(null)] });
  TestBed.inject(TransferState).set(ROUTE_META_TRANSFER_KEY, meta);
  expect(TestBed.inject(RouteMetaService).meta()).toEqual(meta);
});

it('shows the route’s translated title, or the page’s own until the next navigation', async () => {
  TestBed.configureTestingModule({ providers: [fakeVisit(null)] });
  const header = TestBed.inject(HeaderTitleService);
  const router = TestBed.inject(Router);
  await router.navigateByUrl('/app/risultati');
  showCatalogue('en', new Map([['Risultati', 'Results']]));
  expect([header.title(), header.headingLevel()]).toEqual(['Results', 'h1']);

  header.setTitle('3 artists');
  header.setHeadingLevel('div');
  expect([header.title(), header.headingLevel()]).toEqual(['3 artists', 'div']);
  await router.navigateByUrl('/app/flash');
  expect([header.title(), header.headingLevel()]).toEqual(['Flash', 'h1']);
});
