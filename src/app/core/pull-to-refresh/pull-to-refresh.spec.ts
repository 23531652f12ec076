import { TestBed } from '@angular/core/testing';
import { Router } from '@angular/router';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { HAPTIC_TAP } from '../../ui/haptic-tap.ts';
import { fakeVisit } from '../testing/fake-visit.ts';
import { fakePhone } from '../testing/fake-phone.ts';
import { PullToRefreshController } from './pull-to-refresh.ts';
import { RefreshCoordinator } from './refresh-coordinator.ts';
import { SheetRegistry } from '../navigation/sheet-registry.ts';

const hapticTap = vi.fn();
const refresh = vi.fn();
let page: HTMLElement;

beforeEach(() => {
  document.body.innerHTML = '<main><p></p></main>';
  page = document.querySelector('p')!;
  hapticTap.mockClear();
  refresh.mockReset().mockResolvedValue(undefined);
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

/** Opens a screen on a phone with pull-to-refresh. */
async function open(url: string) {
  const phone = fakePhone('ios');
  TestBed.configureTestingModule({
    providers: [
      fakeVisit(null),
      phone.providers,
      PullToRefreshController,
      { provide: HAPTIC_TAP, useValue: hapticTap },
    ],
  });
  const controller = TestBed.inject(PullToRefreshController);
  await TestBed.inject(Router).navigateByUrl(url);
  controller.attach(document.querySelector('main')!);
  TestBed.inject(RefreshCoordinator).setFallback(refresh);
  vi.useFakeTimers();
  return controller.view;
}

function touch(type: string, ...fingers: [x: number, y: number][]): Event {
  const event = new Event(type, { bubbles: true, cancelable: true });
  const touches = fingers.map(([clientX, clientY]) => ({ clientX, clientY }));
  page.dispatchEvent(Object.assign(event, { touches }));
  return event;
}

function pull(...travel: number[]): Event[] {
  touch('touchstart', [50, 100]);
  return travel.map((distance) => touch('touchmove', [50, 100 + distance]));
}

it('follows the finger, vibrates once at the threshold, and refreshes when released', async () => {
  const view = await open('/app/cerca');
  const moves = pull(4, 100, 128, 140);
  expect(moves.map((event) => event.defaultPrevented)).toEqual([false, true, true, true]);
  expect(hapticTap).toHaveBeenCalledTimes(1);
  expect(view()).toMatchObject({ mode: 'pull', progress: 1 });

  touch('touchend');
  expect(refresh).toHaveBeenCalledTimes(1);
  await vi.advanceTimersByTimeAsync(449);
  expect(view()).toEqual({ mode: 'refresh', offset: 56, progress: 1 });
  await vi.advanceTimersByTimeAsync(1);
  expect(view()).toEqual({ mode: 'leave', offset: 0, progress: 1 });
  await vi.advanceTimersByTimeAsync(200);
  expect(view()).toBeNull();
});

it('doesn’t refresh after a short pull, a second finger or a move that the page has claimed', async () => {
  const view = await open('/app/cerca');
  pull(100);
  expect(view()?.progress).toBeCloseTo(0.78);
  touch('touchend');
  expect(view()?.mode).toBe('leave');

  pull(140);
  touch('touchmove', [50, 240], [80, 240]);
  touch('touchend');

  pull(140);
  page.addEventListener('touchmove', (event) => event.preventDefault(), { once: true });
  touch('touchmove', [50, 250]);
  touch('touchend');
  expect(refresh).not.toHaveBeenCalled();
});

it('doesn’t start in conversations or behind an open sheet', async () => {
  const view = await open('/app/progetti/t1/anna');
  pull(140);
  expect(view()).toBeNull();

  await TestBed.inject(Router).navigateByUrl('/app/cerca');
  const close = TestBed.inject(SheetRegistry).register(() => undefined);
  pull(140);
  expect(view()).toBeNull();
  close();
  pull(140);
  expect(view()).not.toBeNull();
});

it('hides the indicator after ten seconds, or as soon as the user navigates', async () => {
  refresh.mockReturnValue(new Promise(() => undefined));
  const view = await open('/app/cerca');
  pull(140);
  touch('touchend');
  await vi.advanceTimersByTimeAsync(9_999);
  expect(view()?.mode).toBe('refresh');
  await vi.advanceTimersByTimeAsync(1);
  expect(view()?.mode).toBe('leave');

  pull(140);
  touch('touchend');
  expect(view()?.mode).toBe('refresh');
  void TestBed.inject(Router).navigateByUrl('/app/flash');
  await vi.advanceTimersByTimeAsync(0);
  expect(view()?.mode).toBe('leave');
});
