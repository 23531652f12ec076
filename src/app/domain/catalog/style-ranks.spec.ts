import { expect, it } from 'vitest';
import { cycleStyleRank, EMPTY_STYLE_RANKS, type StyleRanks } from './style-ranks.ts';

const tap = (ranks: StyleRanks, ...slugs: string[]) => slugs.reduce(cycleStyleRank, ranks);

it.each([
  ['four styles', ['a', 'b', 'c', 'd'], ['a', 'b', 'c'], ['d']],
  ['a main style again', ['a', 'b', 'a'], ['b'], ['a']],
  ['a secondary style again', ['a', 'a', 'a'], [], []],
  ['a seventh style', ['a', 'b', 'c', 'd', 'e', 'f', 'g'], ['a', 'b', 'c'], ['d', 'e', 'f']],
  [
    'a main style when there is no room for another secondary one',
    ['a', 'b', 'c', 'd', 'e', 'f', 'b'],
    ['a', 'c'],
    ['d', 'e', 'f'],
  ],
])('updates the ranks after tapping %s', (_, taps, primary, secondary) => {
  expect(tap(EMPTY_STYLE_RANKS, ...taps)).toEqual({ primary, secondary });
});

it('returns the same object if a tap changes nothing', () => {
  const full = tap(EMPTY_STYLE_RANKS, 'a', 'b', 'c', 'd', 'e', 'f');
  expect(cycleStyleRank(full, 'g')).toBe(full);
});
