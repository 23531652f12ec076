import { expect, it } from 'vitest';
import type { UnclaimedProfile } from '../../../../../contract/admin.ts';
import {
  EMPTY_FORM,
  type UnclaimedForm,
  styleMatches,
  toggleUnclaimedStyle,
  unclaimedBody,
  checkUnclaimedForm,
} from './unclaimed-form.ts';
import { unclaimedView } from './unclaimed-rows.ts';

const page = (displayName: string, change: Partial<UnclaimedProfile> = {}): UnclaimedProfile => ({
  slug: displayName.toLowerCase().replace(' ', '-'),
  displayName,
  where: 'Como',
  city: null,
  instagram: null,
  styles: [],
  sourceText: null,
  sourceUrl: null,
  hidden: false,
  pendingClaims: 0,
  ...change,
});
const FORM = { ...EMPTY_FORM, displayName: 'Ada Remoldini', where: 'Como' };

it.each<[Partial<UnclaimedForm>, string[]]>([
  [{}, []],
  [{ displayName: ' ', where: '' }, ['displayName', 'where']],
  [{ displayName: '!?' }, ['displayName']],
  [{ displayName: 'IRMA Zanò' }, ['displayName']],
  [{ instagram: 'a'.repeat(31) }, ['instagram']],
  [{ instagram: 'ada remoldini' }, ['instagram']],
  [{ sourceUrl: 'fiera' }, ['sourceUrl']],
  [{ sourceUrl: `a.it/${'x'.repeat(495)}` }, ['sourceUrl']],
  [{ sourceUrl: 'ftp://a.it' }, ['sourceUrl']],
])('checks a form with %o: invalid fields are %o', (change, fields) => {
  const known = [page('Irma Zano', { hidden: true })];
  expect(Object.keys(checkUnclaimedForm({ ...FORM, ...change }, known))).toEqual(fields);
});

it('sends complete URLs and bare Instagram names', () => {
  const instagram = 'https://www.Instagram.com/ada.remoldini/?hl=it';
  expect(unclaimedBody({ ...FORM, instagram, sourceUrl: ' fiera.it/ospiti ' })).toEqual({
    displayName: 'Ada Remoldini',
    where: 'Como',
    city: null,
    instagram: 'ada.remoldini',
    styleSlugs: [],
    sourceText: null,
    sourceUrl: 'https://fiera.it/ospiti',
  });
});

it('accepts at most six styles, and only known ones', () => {
  const six = ['blackwork', 'fineline', 'dotwork', 'realismo', 'lettering', 'traditional'];
  expect(toggleUnclaimedStyle(six, 'giapponese')).toBe(six);
  expect(toggleUnclaimedStyle(six, 'dotwork')).toHaveLength(5);
  expect(toggleUnclaimedStyle([], 'nothing')).toEqual([]);
  expect(styleMatches('TRADÌ', ['traditional']).map(({ slug }) => slug)).toEqual(['neo-traditional']);
  expect(styleMatches(' ', [])).toEqual([]);
});

it('sorts pages by name, with those taken down last, and finds them by Instagram name', () => {
  const pages = [
    page('Zoe'),
    page('Èlia', { hidden: true }),
    page('anna', { instagram: 'anna.ink' }),
    page('Bea'),
  ];
  const names = (query: string, limit = 20) => {
    const view = unclaimedView(pages, query, limit);
    return [...view.pages.map(({ displayName }) => displayName), view.more];
  };
  expect(names('')).toEqual(['anna', 'Bea', 'Zoe', 'Èlia', 0]);
  expect(names('', 3)).toEqual(['anna', 'Bea', 'Zoe', 1]);
  expect([names('@Anna.'), names('elia'), names('x')]).toEqual([['anna', 0], ['Èlia', 0], [0]]);
});
