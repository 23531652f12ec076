import { expect, it } from 'vitest';
import { ITALIAN, inCatalogue } from '../translate.ts';
import { noStyleHits, styleFamilyGroups } from './style-choice.ts';

const found = (search: string) =>
  styleFamilyGroups(search).flatMap(({ items }) => items.map(({ name }) => name));

it('finds styles by their translated name', () => {
  expect(found('  GIAPP ')).toEqual(['Giapponese']);
  const english = { ...ITALIAN, locale: 'en' } as const;
  expect(inCatalogue(english, () => [found('giapp'), found('japan')])).toEqual([[], ['Japanese']]);
});

it.each([
  ['', false],
  ['  ', false],
  ['black', false],
  ['xyz', true],
])('reports that no style matches %j: %j', (search, none) => {
  expect(noStyleHits(search, styleFamilyGroups(search))).toBe(none);
});
