import { HttpErrorResponse } from '@angular/common/http';
import {
  EnvironmentInjector,
  PLATFORM_ID,
  createEnvironmentInjector,
  runInInjectionContext,
} from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { afterEach, expect, it, vi } from 'vitest';
import { STORAGE_KEYS } from '../device/storage.ts';
import { GlobalErrors } from '../frame/global-errors.ts';
import { DeferredMutation } from './deferred-mutation.ts';

afterEach(() => vi.restoreAllMocks());

const action = (request: () => unknown[] | Promise<unknown>) => ({
  id: 'lupo',
  label: 'Eliminato',
  request,
  task: 'eliminare {name}',
  fallback: 'Non ho eliminato {name}.',
  values: { name: 'Lupo' },
  failed: vi.fn(),
});

it.each([
  { device: 'a phone', isCoarse: true, sent: 1 },
  { device: 'a computer', isCoarse: false, sent: 0 },
])('sends a held-back action $sent times when the page is hidden on $device', ({ isCoarse, sent }) => {
  vi.stubGlobal('matchMedia', () => ({ matches: isCoarse }));
  TestBed.configureTestingModule({ providers: [{ provide: PLATFORM_ID, useValue: 'browser' }] });
  const held = TestBed.runInInjectionContext(() => new DeferredMutation());
  const request = vi.fn(() => []);
  held.hold(action(request));
  vi.spyOn(document, 'visibilityState', 'get').mockReturnValue('hidden');
  document.dispatchEvent(new Event('visibilitychange'));
  expect(request).toHaveBeenCalledTimes(sent);
});

it.each([
  { isLeft: false, told: undefined },
  { isLeft: true, told: 'Non sappiamo se siamo riusciti a eliminare Lupo: controlla prima di riprovare.' },
])('shows an error in the app frame if the user has left the page: $isLeft', async ({ isLeft, told }) => {
  const page = createEnvironmentInjector([], TestBed.inject(EnvironmentInjector));
  const held = runInInjectionContext(page, () => new DeferredMutation());
  const deletion = action(() => Promise.reject(new HttpErrorResponse({ status: 0 })));
  held.hold(deletion);
  expect(held.has('lupo')).toBe(true);
  if (isLeft) page.destroy();
  else held.flush();
  await vi.waitFor(() => expect(held.has('lupo')).toBe(false));
  expect(TestBed.inject(GlobalErrors).shown()?.text()).toBe(told);
  expect(deletion.failed).toHaveBeenCalledTimes(isLeft ? 0 : 1);

  window.dispatchEvent(new StorageEvent('storage', { key: STORAGE_KEYS.signingOut, newValue: '1' }));
  expect(TestBed.inject(GlobalErrors).shown()).toBeNull();
});
