import { citySlug, findCity, otherCityNames } from '../../src/app/domain/cities.ts';
import { foldAccents } from '../../src/app/domain/slug.ts';

/** A city as it is shown and as it is searched. One that nobody knows stays as it was typed. */
export function cityColumns(typed: string | null | undefined) {
  if (!typed) return { city: null, citySlug: null };
  const known = findCity(typed);
  return { city: known?.name ?? typed, citySlug: known?.slug ?? (citySlug(typed) || null) };
}

/** What a search for artists reads, without accents: name, studio and city, which visitors may call Rome. */
export function searchText(city: string | null, ...names: (string | null | undefined)[]): string {
  return foldAccents([...names, city, ...otherCityNames(city ?? '')].filter(Boolean).join(' '));
}
