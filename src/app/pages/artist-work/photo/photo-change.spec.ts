import { expect, it } from 'vitest';
import { parsePortfolioDetail } from './photo-change.ts';
import { zoneSearch } from './zone-search.ts';

it.each([
  ['hours', '3 h', 3],
  ['hours', '3 ore', 3],
  ['hours', '201', undefined],
  ['hours', '2.5', undefined],
  ['hours', ' ', null],
  ['sizeCm', '12 cm', 12],
] as const)('parses the %s %j as %j', (fact, text, value) => {
  expect(parsePortfolioDetail(fact, text)).toBe(value);
});

it('sorts zones by where the query matches: start of the name, start of a word, anywhere', () => {
  const labels = zoneSearch('BRÀCCIO').map(({ label }) => label);
  const ranks = labels.map((label) => (/^Braccio/.test(label) ? 0 : /\sbraccio/i.test(label) ? 1 : 2));
  expect(labels).toHaveLength(8);
  expect(ranks).toEqual([...ranks].sort());
  expect(zoneSearch('b')).toEqual([]);
  const [first] = zoneSearch('braccio');
  expect(zoneSearch('braccio', first.slug)).not.toContainEqual(first);
});
