import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { Swipe } from './swipe.ts';

const at = (clientX: number, clientY: number, pointerId = 1) =>
  ({ clientX, clientY, pointerId }) as PointerEvent;

beforeEach(() => vi.useFakeTimers());
afterEach(() => vi.useRealTimers());

it.each([
  ['to the left goes forward', at(52, 120), 1],
  ['to the right goes back', at(148, 80), -1],
  ['that is too short counts as a tap', at(147, 100), 0],
  ['mostly downwards counts as scrolling', at(148, 133), 0],
  ['of another finger is ignored', at(10, 100, 2), 0],
])('a movement %s', (_, end, step) => {
  const swipe = new Swipe();
  swipe.begin(at(100, 100));
  expect([swipe.end(end), swipe.end(end), swipe.hasJustEnded()]).toEqual([step, 0, step !== 0]);
  vi.advanceTimersByTime(400);
  expect(swipe.hasJustEnded()).toBe(false);
});
