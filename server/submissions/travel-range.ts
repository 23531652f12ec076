/** How far a client is willing to travel. */
import { ANYWHERE_KM } from '../../src/app/domain/brief/brief-options.ts';
import { CITIES, findCity } from '../../src/app/domain/catalog/cities.ts';
import { citiesAround, cityDistanceKm } from '../base/distances.ts';
import type { ProjectRow } from './project-access.ts';

export interface Place {
  readonly slug: string;
  /** Null if the client's own position is unknown. */
  readonly km: number | null;
}

export interface TravelRange {
  readonly places: readonly Place[];
  /** Whether cities with an unknown position are included. */
  readonly elsewhere: boolean;
}

/**
 * Returns the cities to which the client would travel, nearest first. If the client's own position is unknown, every
 * Italian city is included.
 */
export function travelRangeOf({
  originCitySlug,
  radiusKm,
}: Pick<ProjectRow, 'originCitySlug' | 'radiusKm'>): TravelRange {
  const origin = findCity(originCitySlug);
  const isAnywhere = radiusKm === null || radiusKm >= ANYWHERE_KM;
  if (!origin) {
    const own = originCitySlug ? [{ slug: originCitySlug, km: 0 }] : [];
    if (own.length && radiusKm === 0) return { places: own, elsewhere: false };
    return { places: [...own, ...italianCities().map(({ slug }) => ({ slug, km: null }))], elsewhere: true };
  }
  const near = citiesAround(origin, isAnywhere ? Infinity : radiusKm);
  const places = near.filter(({ city }) => !isAnywhere || city.country === 'IT' || city === origin);
  return { places: places.map(({ city, km }) => ({ slug: city.slug, km })), elsewhere: isAnywhere };
}

const italianCities = () => CITIES.filter(({ country }) => country === 'IT');

/** Returns the distance to a city: null if unknown, undefined if the client won't travel that far. */
export function kmTo({ places, elsewhere }: TravelRange, citySlug: string | null): number | null | undefined {
  const place = places.find(({ slug }) => slug === citySlug);
  if (place) return place.km;
  return elsewhere && !findCity(citySlug) ? null : undefined;
}

/**
 * Whether the client would travel to a city, given by slug or name. True if that's unknown, since the artist can ask.
 */
export function wouldGoTo(
  { originCitySlug, radiusKm }: Pick<ProjectRow, 'originCitySlug' | 'radiusKm'>,
  city: string | null,
): boolean {
  const km = cityDistanceKm(originCitySlug, city);
  if (km === null || radiusKm === null) return true;
  // "Anywhere" means anywhere in Italy, or the client's own city abroad.
  return radiusKm >= ANYWHERE_KM ? km === 0 || findCity(city)?.country === 'IT' : km <= radiusKm;
}
