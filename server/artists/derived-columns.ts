import { citySlug, findCity, otherCityNames } from '../../src/app/domain/catalog/cities.ts';
import { foldAccents } from '../../src/app/domain/slug.ts';

/** Name and slug of a city. An unknown city keeps the name that was typed. */
export function cityColumns(typed: string | null | undefined) {
  if (!typed) return { city: null, citySlug: null };
  const known = findCity(typed);
  return { city: known?.name ?? typed, citySlug: known?.slug ?? (citySlug(typed) || null) };
}

/**
 * The text that the artist search looks through, without accents. It includes other names of the city, such
 * as Rome for Roma.
 */
export function searchText(city: string | null, ...names: (string | null | undefined)[]): string {
  return foldAccents([...names, city, ...otherCityNames(city ?? '')].filter(Boolean).join(' '));
}
