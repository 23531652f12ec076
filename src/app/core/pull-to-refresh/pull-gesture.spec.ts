import { describe, expect, it } from 'vitest';
import {
  IDLE_PULL,
  cancelPull,
  endPull,
  movePull,
  pullOffset,
  pullProgress,
  startPull,
} from './pull-gesture.ts';

/** Starts a touch at (100, 100) and moves it to each of these distances from there. */
const drag = (...moves: [dx: number, dy: number][]) =>
  moves.reduce(
    (state, [dx, dy]) => movePull(state, { x: 100 + dx, y: 100 + dy }),
    startPull(IDLE_PULL, { x: 100, y: 100 }, true),
  );

describe('a pull', () => {
  it.each([
    [-20, 0, 0],
    [100, 50, 0.78],
    [128, 64, 1],
    [208, 89.28, 1],
    [5000, 104, 1],
  ])('of %i px moves the indicator by %d px', (travel, offset, progress) => {
    expect(pullOffset(travel)).toBeCloseTo(offset, 1);
    expect(pullProgress(pullOffset(travel))).toBeCloseTo(progress, 2);
  });

  it.each<[string, [number, number][], string]>([
    ['hardly moves', [[3, 7]], 'pending'],
    ['moves down', [[3, 9]], 'pulling'],
    ['moves sideways', [[12, 9]], 'idle'],
    ['moves up', [[0, -9]], 'idle'],
    [
      'moves sideways first and down later',
      [
        [12, 9],
        [12, 90],
      ],
      'idle',
    ],
  ])('waits, starts or is cancelled when the finger %s', (_, moves, phase) => {
    expect(drag(...moves).phase).toBe(phase);
  });

  it.each<[string, [number, number][], boolean]>([
    ['100 px', [[0, 100]], false],
    ['128 px', [[0, 128]], true],
    [
      '128 px and back',
      [
        [0, 128],
        [0, 90],
      ],
      false,
    ],
  ])('refreshes the page only if it was long enough when released: %s', (_, moves, refreshes) => {
    const released = endPull(drag(...moves));
    expect(released.phase).toBe(refreshes ? 'refreshing' : 'idle');
    expect(released.offset).toBe(refreshes ? 56 : 0);
  });

  it('can’t interrupt a refresh in progress', () => {
    const refreshing = endPull(drag([0, 200]));
    expect(startPull(refreshing, { x: 0, y: 0 }, true)).toBe(refreshing);
    expect(cancelPull(refreshing)).toBe(refreshing);
  });
});
