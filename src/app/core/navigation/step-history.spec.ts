import { Location } from '@angular/common';
import { TestBed } from '@angular/core/testing';
import { NavigationStart, Router, provideRouter } from '@angular/router';
import { expect, it, vi } from 'vitest';
import { StepHistory } from './step-history.ts';

it('stores the steps of a page in the browser’s history without a router navigation', async () => {
  TestBed.configureTestingModule({
    providers: [provideRouter([{ path: 'accedi/recupera', children: [] }])],
  });
  const router = TestBed.inject(Router);
  router.initialNavigation();
  await router.navigateByUrl('/accedi/recupera');
  const navigations: string[] = [];
  router.events.subscribe((event) => event instanceof NavigationStart && navigations.push(event.url));

  const moved = vi.fn();
  const create = () => TestBed.runInInjectionContext(() => new StepHistory(moved));
  const history = create();
  expect(history.initial()).toBeNull();
  expect(history.pop()).toBe(false);

  history.push('sent', { email: 'a@b.it' });
  history.push('again');
  expect(create().initial()).toMatchObject({ step: 'again', data: { email: 'a@b.it' } });

  expect(history.pop()).toBe(true);
  await vi.waitFor(() => expect(moved).toHaveBeenCalledWith('sent', expect.anything()));
  TestBed.inject(Location).back();
  await vi.waitFor(() => expect(moved).toHaveBeenCalledWith(null, expect.anything()));
  expect(navigations).toEqual([]);
});
