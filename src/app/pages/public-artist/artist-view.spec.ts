import { describe, expect, it } from 'vitest';
import type { TourEntry } from '../../../../contract/directory.ts';
import { inLanguage } from '../../domain/in-language.ts';
import { artistContacts, portfolioTiles, tourRow, weekdayRangeLabel } from './artist-view.ts';

it.each([
  [[6, 7, 1], 'SAB–LUN'],
  [[7, 1], 'DOM–LUN'],
  [[1, 2, 3, 4, 5], 'LUN–VEN'],
  [[1, 3, 5], 'LUN · MER · VEN'],
  [[2, 2, 9], 'MAR'],
  [[], 'TUTTO L’ANNO'],
  [[1, 2, 3, 4, 5, 6, 7], 'TUTTO L’ANNO'],
])('formats the weekdays %j as %s', (days, label) => expect(weekdayRangeLabel(days)).toBe(label));

it('abbreviates weekdays in the current language, without a full stop', () => {
  expect(inLanguage('fr', () => weekdayRangeLabel([1, 2]))).toBe('LUN–MAR');
});

describe('a tour date', () => {
  const entry = (more: Partial<TourEntry>): TourEntry => ({
    kind: 'GUEST_SPOT',
    city: 'Torino',
    venue: 'Officina',
    title: 'Da Officina',
    eventSlug: null,
    startsAt: '2027-01-25T09:00:00Z',
    endsAt: '2027-01-28T18:00:00Z',
    ...more,
  });
  const base: Partial<TourEntry> = { kind: 'BASE', startsAt: null, endsAt: null, weekdays: [1, 2] };

  it.each<[Partial<TourEntry>, string[]]>([
    [{}, ['Torino · Officina', 'Guest spot', '25–28 GEN 2027']],
    [{ city: null, venue: null }, ['Da Officina', 'Guest spot', '25–28 GEN 2027']],
    [{ kind: 'CONVENTION' }, ['Da Officina', 'Convention', '25–28 GEN 2027']],
    [{ role: 'ANNOUNCED_GUEST' }, ['Torino · Officina', 'Ospite annunciato', 'GEN 2027']],
    [{ startsAt: null }, ['Torino · Officina', 'Guest spot', '']],
    [{ ...base, venue: null }, ['Torino · sede fissa', 'Studio', 'LUN–MAR']],
    [{ ...base, venue: null, city: null }, ['sede fissa', 'Studio', 'LUN–MAR']],
  ])('with %o is shown as %j', (more, texts) => {
    const { place, kind, when } = tourRow(entry(more), 0, 'Europe/Rome', '2026-12-23T12:00:00Z');
    expect([place, kind, when]).toEqual(texts);
  });
});

it('lists one contact of each kind, and skips unsafe links and invalid email addresses', () => {
  const links = [
    { url: 'https://www.instagram.com/nina.ink/', label: 'Instagram' },
    { url: 'https://instagram.com/altra', label: '@altra' },
    { url: 'https://notinstagram.com/x', label: 'sito' },
    { url: 'https://www.nina.example/chi/', label: 'sito' },
    { url: 'javascript:alert(1)', label: 'sito' },
  ];
  expect(artistContacts(links, 'nina@example.org').map(({ value, href }) => [value, href])).toEqual([
    ['@nina.ink', 'https://www.instagram.com/nina.ink/'],
    ['notinstagram.com/x', 'https://notinstagram.com/x'],
    ['nina@example.org', 'mailto:nina@example.org'],
  ]);
  expect(artistContacts([{ url: 'https://instagram.com/%E0%A4%A', label: '' }], 'Nina <nina@a.it>')).toEqual([
    expect.objectContaining({ kind: 'instagram' }),
  ]);
});

it('shows at most six photos, of either fresh or healed tattoos', () => {
  const photo = (healed: boolean) => ({ imageUrl: '/a.webp', alt: null, style: null, zone: null, healed });
  const portfolio = [...Array.from({ length: 8 }, () => photo(false)), photo(true)];
  expect([false, true].map((healed) => portfolioTiles(portfolio, healed).length)).toEqual([6, 1]);
});
