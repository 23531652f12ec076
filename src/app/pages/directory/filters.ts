/** The directory's filters, and how they appear in URLs, requests and texts. */
import type { DirectoryAvailability, DirectoryCity, DirectoryQuery } from '../../../../contract/directory.ts';
import { findCity } from '../../domain/catalog/cities.ts';
import { type CityChoice, cityDistanceLabel, isSameCity } from '../../domain/catalog/city-choice.ts';
import { styleDisplayName, styleInlineName, styleNameBySlug } from '../../domain/catalog/style-names.ts';
import { findStyle, styleBySlug } from '../../domain/catalog/styles.ts';
import { capitalizeFirst, joinParts } from '../../domain/short-texts.ts';
import { msg, translate } from '../../domain/translate.ts';

export interface DirectoryFilters {
  /** Slug of a style in the current catalogue. */
  readonly style: string | null;
  readonly city: CityChoice | null;
  readonly availability: DirectoryAvailability;
  /** Lists nearby cities first. Doesn't affect the list of artists. */
  readonly near: boolean;
}

export const DEFAULT_DIRECTORY_FILTERS: DirectoryFilters = {
  style: null,
  city: null,
  availability: 'all',
  near: true,
};

export const DIRECTORY_PAGE_SIZE = 18;

interface AvailabilityOption {
  readonly value: DirectoryAvailability;
  readonly label: string;
  /** Value in the URL. Null for the default option, which isn't written there. */
  readonly slug: string | null;
}

export const AVAILABILITY_OPTIONS: readonly AvailabilityOption[] = [
  { value: 'all', label: msg('Tutti'), slug: null },
  { value: 'on_platform', label: msg('Su Vellora'), slug: 'su-vellora' },
  { value: 'books_open', label: msg('Books aperti'), slug: 'books-aperti' },
];

const optionOf = (availability: DirectoryAvailability) =>
  AVAILABILITY_OPTIONS.find(({ value }) => value === availability) ?? AVAILABILITY_OPTIONS[0];

// URLs

/** The style or city that the path of a directory URL names, if any. */
export type FacetResolution =
  | { readonly kind: 'none' }
  /** A style that doesn't exist. */
  | { readonly kind: 'unknown' }
  /**
   * `redirect` is the path with the style's current slug if the URL has an outdated one, and null otherwise.
   */
  | { readonly kind: 'style'; readonly slug: string; readonly name: string; readonly redirect: string | null }
  | { readonly kind: 'city'; readonly city: CityChoice };

/** Query parameters that contain filters. All others must be kept as they are. */
export const FACET_QUERY_KEYS = ['stile', 'citta', 'disponibilita'] as const;

export type FacetQuery = Readonly<Partial<Record<(typeof FACET_QUERY_KEYS)[number], string>>>;

const NO_FACET: FacetResolution = { kind: 'none' };

export function resolveFacet(
  facet: 'style' | 'city' | null,
  typed: string | null | undefined,
): FacetResolution {
  if (!facet || !typed) return NO_FACET;
  const wanted = typed.trim().toLowerCase();
  if (facet === 'city') return { kind: 'city', city: cityOf(wanted) };
  const style = findStyle(wanted);
  if (!style) return { kind: 'unknown' };
  const { slug } = style;
  return {
    kind: 'style',
    slug,
    name: styleDisplayName(style),
    redirect: slug === wanted ? null : `/stile/${slug}`,
  };
}

/** The name of an unknown city is derived from its slug. */
function cityOf(slug: string): CityChoice {
  const known = findCity(slug);
  if (known) return { name: known.name, slug: known.slug };
  const words = slug.split('-').filter(Boolean);
  return { name: words.map(capitalizeFirst).join(' '), slug };
}

export function facetPath(facet: FacetResolution): string {
  switch (facet.kind) {
    case 'style':
      return `/stile/${facet.slug}`;
    case 'city':
      return `/citta/${facet.city.slug}`;
    default:
      return '/artisti';
  }
}

/** Returns the filter that determines the URL's path. The style takes precedence over the city. */
export function filtersToFacet({ style, city }: DirectoryFilters): FacetResolution {
  const known = style ? styleBySlug(style) : undefined;
  if (known) return { kind: 'style', slug: known.slug, name: styleDisplayName(known), redirect: null };
  return city ? { kind: 'city', city } : NO_FACET;
}

export function filtersToUrl(filters: DirectoryFilters): { path: string; query: FacetQuery } {
  const facet = filtersToFacet(filters);
  const { slug } = optionOf(filters.availability);
  return {
    path: facetPath(facet),
    query: {
      ...(facet.kind === 'style' && filters.city && { citta: filters.city.slug }),
      ...(slug && { disponibilita: slug }),
    },
  };
}

export function filtersFromUrl(
  facet: FacetResolution,
  { stile, citta, disponibilita }: FacetQuery,
): Omit<DirectoryFilters, 'near'> {
  const style = facet.kind === 'style' || facet.kind === 'unknown' ? facet : resolveFacet('style', stile);
  const city = facet.kind === 'city' ? facet : resolveFacet('city', citta);
  const option = AVAILABILITY_OPTIONS.find(({ slug }) => slug !== null && slug === disponibilita);
  return {
    style: style.kind === 'style' ? style.slug : null,
    city: city.kind === 'city' ? city.city : null,
    availability: option?.value ?? 'all',
  };
}

// Requests

export function directoryQuery(filters: DirectoryFilters, page = 1): DirectoryQuery {
  const { style, city, availability } = filters;
  return {
    ...(style && { style }),
    ...(city && { city: city.name }),
    ...(availability !== 'all' && { availability }),
    page,
    pageSize: DIRECTORY_PAGE_SIZE,
  };
}

/** Returns the same key for all filters that list the same artists. */
export const directoryCacheKey = (filters: DirectoryFilters): string =>
  JSON.stringify(directoryQuery(filters));

// Cities

export interface CityRow {
  readonly top: readonly DirectoryCity[];
  /** Number of cities that aren't in `top`. */
  readonly rest: number;
}

const TOP_CITIES = 3;

/** Returns the first cities, always including the chosen one. */
export function cityRow(cities: readonly DirectoryCity[], chosen: CityChoice | null): CityRow {
  const unlisted = chosen && { city: chosen.name, slug: chosen.slug, count: 0, km: null };
  const own = cities.find(({ city }) => isSameCity(city, chosen)) ?? unlisted;
  const first = cities.slice(0, TOP_CITIES);
  const isAmongThem = !own || first.some(({ city }) => isSameCity(city, chosen));
  return {
    top: isAmongThem ? first : [own, ...first].slice(0, TOP_CITIES),
    rest: Math.max(0, cities.length - TOP_CITIES),
  };
}

export function sortCities(cities: readonly DirectoryCity[], near: boolean): DirectoryCity[] {
  return cities.toSorted((one, other) => {
    if (!near) return other.count - one.count || one.city.localeCompare(other.city, 'it');
    if (one.km === null || other.km === null) return Number(one.km === null) - Number(other.km === null);
    return one.km - other.km;
  });
}

export function citySuffix({ km, count }: DirectoryCity, near: boolean): string {
  if (near && km !== null) return cityDistanceLabel(km);
  return count > 0 ? String(count) : '';
}

export function otherCitiesLabel(count: number): string {
  return count === 1 ? translate('1 altra città') : translate('{n} altre città', { n: count });
}

export function sortCaption(near: boolean, home: string | null): string {
  return near && home
    ? translate('Vicino a me · da {city}', { city: home })
    : translate('Per numero di tatuatori');
}

export function citySheetLead(sort: string): string {
  return translate("{sort}. Solo città dove c'è almeno un tatuatore.", { sort });
}

// Texts

export type FilterGroup = 'av' | 'luogo' | 'stile';

export interface FilterChip {
  readonly group: FilterGroup;
  readonly label: string;
  readonly on: boolean;
}

/** Chips in the bar that replaces the filters while scrolling. */
export function filterChips({ availability, city, style }: DirectoryFilters): FilterChip[] {
  const isFiltered = availability !== 'all';
  return [
    {
      group: 'av',
      label: isFiltered ? translate(optionOf(availability).label) : translate('Disponibilità'),
      on: isFiltered,
    },
    { group: 'luogo', label: city?.name ?? translate('Ovunque'), on: city !== null },
    { group: 'stile', label: styleNameBySlug(style) ?? translate('Stile'), on: style !== null },
  ];
}

/** `bookable` is the number of claimed artists whose books are open. */
export function directoryCountLine(claimed: number, bookable: number, unclaimed: number): string {
  if (!claimed) {
    return unclaimed === 1
      ? translate('1 profilo non ancora su Vellora')
      : translate('{n} profili non ancora su Vellora', { n: unclaimed });
  }
  return joinParts(
    bookableText(bookable),
    unclaimed ? translate('{n} non ancora su Vellora', { n: unclaimed }) : '',
  );
}

function bookableText(n: number): string {
  if (n === 0) return translate('Nessuno prenotabile, per ora');
  return n === 1
    ? translate('1 prenotabile')
    : translate('{n} prenotabili, ordinati per prossima data', { n });
}

export const isFiltered = (filters: DirectoryFilters): boolean =>
  directoryCacheKey(filters) !== directoryCacheKey(DEFAULT_DIRECTORY_FILTERS);

export function directoryEmptyText(filters: DirectoryFilters): string {
  if (!isFiltered(filters)) return translate('Nessun tatuatore su Vellora, per ora.');
  const style = filters.style ? styleBySlug(filters.style) : undefined;
  return style
    ? translate('Nessun tatuatore in stile {style} con questi filtri.', { style: styleInlineName(style) })
    : translate('Nessun tatuatore con questi filtri.');
}

export function directoryEndLabel(total: number): string {
  return total === 1
    ? translate('{n} tatuatore · fine della lista', { n: total })
    : translate('{n} tatuatori · fine della lista', { n: total });
}

// Scrolling

/** The header collapses only once it is out of view, and comes back only at the very top. */
export function isHeaderCollapsed(isCollapsed: boolean, scrolled: number): boolean {
  return scrolled > (isCollapsed ? 10 : 76);
}
