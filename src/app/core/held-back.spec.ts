import { PLATFORM_ID } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { afterEach, expect, it, vi } from 'vitest';
import { HeldBack } from './held-back.ts';

afterEach(() => vi.restoreAllMocks());

it.each([
  { device: 'a phone', isCoarse: true, sent: 1 },
  { device: 'a computer', isCoarse: false, sent: 0 },
])('on $device, sends as soon as the page may be stopped: $sent', ({ isCoarse, sent }) => {
  vi.stubGlobal('matchMedia', () => ({ matches: isCoarse }));
  TestBed.configureTestingModule({ providers: [{ provide: PLATFORM_ID, useValue: 'browser' }] });
  const held = TestBed.runInInjectionContext(() => new HeldBack());
  const send = vi.fn();
  held.hold({ label: 'Eliminato', send, sendOnUnload: vi.fn(), undo: vi.fn() });
  vi.spyOn(document, 'visibilityState', 'get').mockReturnValue('hidden');
  document.dispatchEvent(new Event('visibilitychange'));
  expect(send).toHaveBeenCalledTimes(sent);
});
