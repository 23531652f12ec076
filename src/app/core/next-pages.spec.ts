import { TestBed } from '@angular/core/testing';
import { type Route, Router, type Routes } from '@angular/router';
import { throwError } from 'rxjs';
import { afterEach, expect, it, vi } from 'vitest';
import { fakeVisit } from './fake-visit.ts';
import { NextPages } from './next-pages.ts';
import { ROUTES } from './routes.ts';

afterEach(() => vi.useRealTimers());

const allOf = (routes: Routes): Route[] => routes.flatMap((route) => [route, ...allOf(route.children ?? [])]);

it('fetches the pages that a brief leads to, and no others, and lives with failures', async () => {
  TestBed.configureTestingModule({ providers: [fakeVisit(null)] });
  const pages = TestBed.inject(NextPages);
  await TestBed.inject(Router).navigateByUrl('/app/progetti/brief');
  vi.useFakeTimers();
  const fetched: unknown[] = [];
  const failed = vi.fn();
  for (const route of allOf(ROUTES)) {
    const load = () => {
      fetched.push(route.path);
      return throwError(() => new Error('offline'));
    };
    pages.preload(route, load).subscribe({ error: failed });
  }
  expect(fetched).toEqual([]);
  vi.runAllTimers();
  expect(fetched).toEqual(['progetti/inviato', 'risultati']);
  expect(failed).not.toHaveBeenCalled();
});
