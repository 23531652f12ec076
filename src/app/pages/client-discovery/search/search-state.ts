/** The artist search: its URL parameters, request, result rows and empty state. */
import type { ParamMap } from '@angular/router';
import type {
  DirectoryArtist,
  DirectoryAvailability,
  DirectoryQuery,
} from '../../../../../contract/directory.ts';
import type { PersonRow } from '../../../domain/artists/artist-rows.ts';
import { midSentenceLabel, styleLabel } from '../../../domain/brief/stored-names.ts';
import { cityByName } from '../../../domain/catalog/cities.ts';
import { styleNameBySlug } from '../../../domain/catalog/style-names.ts';
import { currentStyleSlug } from '../../../domain/catalog/styles.ts';
import { joinNames, joinParts } from '../../../domain/short-texts.ts';
import { translate } from '../../../domain/translate.ts';
import { AVAILABILITY_OPTIONS, DIRECTORY_PAGE_SIZE } from '../../directory/filters.ts';

export const SEARCH_QUERY_MAX = 80;
const SEARCH_CITY_MAX = 64;

export interface SearchState {
  readonly q: string;
  readonly avail: DirectoryAvailability;
  /** Slug of a style in the current catalogue. */
  readonly style: string | null;
  readonly city: string | null;
}

export const NO_FILTERS: Omit<SearchState, 'q'> = { avail: 'all', style: null, city: null };

export function searchStateFromQuery(query: ParamMap): SearchState {
  const option = AVAILABILITY_OPTIONS.find(({ slug }) => slug !== null && slug === query.get('filtro'));
  return {
    q: (query.get('q') ?? '').slice(0, SEARCH_QUERY_MAX),
    avail: option?.value ?? 'all',
    style: currentStyleSlug(query.get('stile')),
    city: searchCityFromParam(query.get('citta')),
  };
}

/** Returns the official spelling of a known city, or any other text as typed. */
function searchCityFromParam(typed: string | null): string | null {
  const city = (typed ?? '').trim().slice(0, SEARCH_CITY_MAX).trim();
  return cityByName(city)?.name ?? (city || null);
}

/** Returns the query parameters. A null removes the parameter from the URL. */
export function searchUrlParams({ q, avail, style, city }: SearchState): Record<string, string | null> {
  const option = AVAILABILITY_OPTIONS.find(({ value }) => value === avail);
  return { q: q.trim() || null, filtro: option?.slug ?? null, stile: style, citta: city?.trim() || null };
}

export function searchDirectoryQuery({ q, avail, style, city }: SearchState, page: number): DirectoryQuery {
  return {
    q: q.trim() || undefined,
    style: style ?? undefined,
    city: city?.trim() || undefined,
    availability: avail,
    page,
    pageSize: DIRECTORY_PAGE_SIZE,
  };
}

export function searchPersonRow(artist: DirectoryArtist): PersonRow {
  const { slug, displayName, photoUrl, claimed, booksStatus, city, where } = artist;
  const styles = artist.styles.slice(0, 2).filter(({ name }) => name);
  // Some unclaimed pages have no `city`. Their `where` starts with it.
  const place = city?.trim() || (claimed ? '' : (where ?? '').split('·')[0].trim());
  return {
    key: slug,
    name: displayName,
    photoUrl,
    claimed,
    books: claimed ? booksStatus : null,
    styles: joinNames(styles),
    sub: joinParts(place, ...styles.map(styleLabel)),
  };
}

interface SearchEmpty {
  readonly text: string;
  readonly action: 'filters' | 'query' | null;
}

/** Suggests removing the filters before clearing the search text. */
export function searchEmptyState({ q, avail, style, city }: SearchState): SearchEmpty {
  const styleName = midSentenceLabel(styleNameBySlug(style) ?? '');
  if (styleName && city) {
    const values = { style: styleName, city };
    return {
      text: translate('Nessun tatuatore in stile {style} a {city} con questi filtri.', values),
      action: 'filters',
    };
  }
  if (styleName) {
    const text = translate('Nessun tatuatore in stile {style} con questi filtri.', { style: styleName });
    return { text, action: 'filters' };
  }
  if (city)
    return { text: translate('Nessun tatuatore a {city} con questi filtri.', { city }), action: 'filters' };
  if (avail !== 'all') return { text: translate('Nessun tatuatore con questi filtri.'), action: 'filters' };
  if (q) {
    const text = translate('Nessun tatuatore, studio o città per «{q}». Prova con meno lettere.', { q });
    return { text, action: 'query' };
  }
  return { text: translate('Non ci sono ancora tatuatori da mostrare.'), action: null };
}
