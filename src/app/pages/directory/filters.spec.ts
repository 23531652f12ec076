import { describe, expect, it } from 'vitest';
import type { DirectoryCity } from '../../../../contract/directory.ts';
import { inLanguage } from '../../domain/in-language.ts';
import {
  DEFAULT_DIRECTORY_FILTERS,
  type DirectoryFilters,
  cityRow,
  directoryCountLine,
  directoryEmptyText,
  directoryQuery,
  filtersFromUrl,
  filtersToUrl,
  isHeaderCollapsed,
  resolveFacet,
  sortCities,
} from './filters.ts';

const MILANO = { name: 'Milano', slug: 'milano' };
const wish = (filters: Partial<DirectoryFilters>) => ({ ...DEFAULT_DIRECTORY_FILTERS, ...filters });

describe('the path of a directory URL', () => {
  it.each([
    ['style', ' Blackwork ', { kind: 'style', slug: 'blackwork', redirect: null }],
    ['style', 'japanese', { kind: 'style', slug: 'giapponese', redirect: '/stile/giapponese' }],
    ['style', 'cubismo', { kind: 'unknown' }],
    ['style', 'constructor', { kind: 'unknown' }],
    ['city', 'milan', { kind: 'city', city: MILANO }],
    ['city', 'quarto--oggiaro', { kind: 'city', city: { name: 'Quarto Oggiaro', slug: 'quarto--oggiaro' } }],
    ['style', '', { kind: 'none' }],
    [null, 'milano', { kind: 'none' }],
  ] as const)('with %s %j is resolved to %o', (facet, slug, meaning) => {
    expect(resolveFacet(facet, slug)).toMatchObject(meaning);
  });
});

describe('directory filters', () => {
  it.each([
    [wish({}), '/artisti', {}],
    [wish({ city: MILANO }), '/citta/milano', {}],
    [
      wish({ style: 'dotwork', city: MILANO, availability: 'books_open' }),
      '/stile/dotwork',
      { citta: 'milano', disponibilita: 'books-aperti' },
    ],
  ])('can be written to a URL and read back: case %#', (filters, path, query) => {
    expect(filtersToUrl(filters)).toEqual({ path, query });
    const [, section, slug] = path.split('/');
    const facet = resolveFacet(section === 'stile' ? 'style' : section === 'citta' ? 'city' : null, slug);
    expect(filtersFromUrl(facet, query)).toEqual({ ...filters, near: undefined });
  });

  it('are taken from the query only where the path doesn’t set them', () => {
    const { style, city, availability } = filtersFromUrl(resolveFacet('city', 'milano'), {
      stile: 'japanese',
      citta: 'roma',
      disponibilita: 'domani',
    });
    expect([style, city, availability]).toEqual(['giapponese', MILANO, 'all']);
    expect(filtersFromUrl({ kind: 'unknown' }, { stile: 'dotwork' }).style).toBeNull();
  });
});

it('requests a city by its name, and sends only active filters', () => {
  expect(directoryQuery(wish({ city: MILANO }), 2)).toEqual({ city: 'Milano', page: 2, pageSize: 18 });
});

describe('the cities', () => {
  const city = (name: string, count: number, km: number | null): DirectoryCity => ({
    city: name,
    slug: name.toLowerCase(),
    count,
    km,
  });
  const cities = [city('Roma', 6, 480), city('Bari', 1, null), city('Asti', 6, 100), city('Lodi', 2, 30)];
  const names = (list: readonly DirectoryCity[]) => list.map((each) => each.city);

  it('are sorted by distance or by number of artists', () => {
    expect(names(sortCities(cities, true))).toEqual(['Lodi', 'Asti', 'Roma', 'Bari']);
    expect(names(sortCities(cities, false))).toEqual(['Asti', 'Roma', 'Lodi', 'Bari']);
  });

  it.each([
    ['the first three', null, ['Roma', 'Bari', 'Asti']],
    ['the chosen city in its usual position', { name: 'BARI', slug: 'bari' }, ['Roma', 'Bari', 'Asti']],
    ['the chosen city before the others', { name: 'Lodi', slug: 'lodi' }, ['Lodi', 'Roma', 'Bari']],
    ['a chosen city without artists', { name: 'Enna', slug: 'enna' }, ['Enna', 'Roma', 'Bari']],
  ])('include %s', (_case, chosen, top) => {
    const row = cityRow(cities, chosen);
    expect([names(row.top), row.rest]).toEqual([top, 1]);
  });
});

it.each([
  [1, 1, 0, '1 prenotabile'],
  [5, 3, 1, '3 prenotabili, ordinati per prossima data · 1 non ancora su Vellora'],
  [5, 0, 0, 'Nessuno prenotabile, per ora'],
  [0, 0, 1, '1 profilo non ancora su Vellora'],
])(
  'describes %i artists, %i of them bookable, and %i unclaimed pages as "%s"',
  (claimed, bookable, unclaimed, line) => {
    expect(directoryCountLine(claimed, bookable, unclaimed)).toBe(line);
  },
);

it('capitalises a style name within a sentence in English, but not in Italian', () => {
  const none = { style: null, city: null, availability: 'all', near: false } as const;
  const filters = { ...none, style: 'giapponese' };
  expect(directoryEmptyText(filters)).toBe('Nessun tatuatore in stile giapponese con questi filtri.');
  expect(inLanguage('en', () => directoryEmptyText(filters))).toContain('Japanese');
  expect(directoryEmptyText(none)).toBe('Nessun tatuatore su Vellora, per ora.');
});

it('collapses the header after 76 pixels and restores it at the top', () => {
  const states = [76, 77, 11, 10].reduce<boolean[]>(
    (before, scrolled) => [...before, isHeaderCollapsed(before.at(-1) ?? false, scrolled)],
    [],
  );
  expect(states).toEqual([false, true, true, false]);
});
