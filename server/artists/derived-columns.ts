import { citySlug, findCity } from '../../src/app/domain/cities.ts';
import { foldAccents } from '../../src/app/domain/slug.ts';

/** A city as it is shown and as it is searched. One that nobody knows stays as it was typed. */
export function cityColumns(typed: string | null | undefined) {
  if (!typed) return { city: null, citySlug: null };
  const known = findCity(typed);
  return { city: known?.name ?? typed, citySlug: known?.slug ?? (citySlug(typed) || null) };
}

/** What a search for artists reads: name, studio and city without accents. */
export function searchText(...texts: (string | null | undefined)[]): string {
  return foldAccents(texts.filter(Boolean).join(' '));
}
