import { TestBed } from '@angular/core/testing';
import { type Route, Router, type Routes } from '@angular/router';
import { throwError } from 'rxjs';
import { afterEach, expect, it, vi } from 'vitest';
import { fakeVisit } from '../testing/fake-visit.ts';
import { NextPages } from './next-pages.ts';
import { ROUTES } from '../routes.ts';

afterEach(() => vi.useRealTimers());

const allOf = (routes: Routes): Route[] => routes.flatMap((route) => [route, ...allOf(route.children ?? [])]);

const artist = { id: 'u1', artistSlug: 'noa', artistOnboarded: true, studios: [] };

it.each([
  { who: 'a visitor', from: '/app/progetti/brief', user: null, next: ['inviato', 'risultati'] },
  { who: 'a visitor', from: '/app/cerca', user: null, next: ['brief'] },
  {
    who: 'an artist',
    from: '/artista/richieste/r1',
    user: artist,
    next: allOf(ROUTES)
      .map(({ data }) => data?.['screen'])
      .filter((screen) => screen?.startsWith('a-')),
  },
])('preloads only the pages that $who is likely to open from $from, and ignores errors', async (visit) => {
  TestBed.configureTestingModule({ providers: [fakeVisit(visit.user)] });
  const pages = TestBed.inject(NextPages);
  await TestBed.inject(Router).navigateByUrl(visit.from);
  vi.useFakeTimers();
  const fetched: unknown[] = [];
  const failed = vi.fn();
  for (const route of allOf(ROUTES)) {
    const load = () => {
      fetched.push(route.data?.['screen']);
      return throwError(() => new Error('offline'));
    };
    pages.preload(route, load).subscribe({ error: failed });
  }
  expect(fetched).toEqual([]);
  vi.runAllTimers();
  expect(fetched).toEqual(visit.next);
  expect(failed).not.toHaveBeenCalled();
});
