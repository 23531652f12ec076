import { expect, it } from 'vitest';
import { type AlertForm, alertRequestFromForm, emptyAlertForm, styleChoices } from './alert-form.ts';

it.each<[string, Partial<AlertForm>, object | null]>([
  ['a style without a city', { styleSlug: 'blackwork', city: 'M' }, null],
  ['a city without a style', {}, null],
  [
    'a style and a city',
    { styleSlug: 'blackwork', city: ' Milano ' },
    { kind: 'STYLE_RADAR', styleSlug: 'blackwork', radiusKm: 50, city: 'Milano' },
  ],
  ['books without an artist', { kind: 'ARTIST_BOOKS' }, null],
  [
    'an artist’s books',
    { kind: 'ARTIST_BOOKS', artistSlug: 'nina', styleSlug: 'blackwork' },
    { kind: 'ARTIST_BOOKS', artistId: 'nina' },
  ],
  ['guest spots in a city', { kind: 'GUEST_SPOT_CITY' }, { kind: 'GUEST_SPOT_CITY', city: 'Bari' }],
])('builds a request only from a complete form: %s', (_, change, request) => {
  expect(alertRequestFromForm({ ...emptyAlertForm('Bari'), ...change })).toEqual(request);
});

it('offers nine styles first, then all of them or the search results, and always the chosen one', () => {
  const slugs = (...choice: Parameters<typeof styleChoices>) =>
    styleChoices(...choice).map(({ slug }) => slug);
  expect([slugs('', false, null).length, slugs(' ', true, null).length]).toEqual([9, 36]);
  const last = slugs('', true, null).at(-1) ?? '';
  expect(slugs('', false, last)).toEqual([last, ...slugs('', false, null)]);
  expect(slugs('BLÀCKwork', false, last)).toEqual([last, 'blackwork']);
  expect(slugs('xyz', false, null)).toEqual([]);
});
