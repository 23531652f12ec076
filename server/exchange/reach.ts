/** How far a client goes. */
import { ANYWHERE_KM } from '../../src/app/domain/brief-options.ts';
import { CITIES, findCity } from '../../src/app/domain/cities.ts';
import { citiesAround, cityDistanceKm } from '../base/distances.ts';
import type { ProjectRow } from './project-access.ts';

export interface Place {
  readonly slug: string;
  /** Null: nobody knows from where. */
  readonly km: number | null;
}

export interface Reach {
  readonly places: readonly Place[];
  /** Places without a known position will do, too. */
  readonly elsewhere: boolean;
}

/** Where the client would go, the nearest first. Without a known place of their own every city is as good as another. */
export function reachOf({
  originCitySlug,
  radiusKm,
}: Pick<ProjectRow, 'originCitySlug' | 'radiusKm'>): Reach {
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

/** How far a city is. Null: nobody knows. Undefined: further than the client goes. */
export function kmTo({ places, elsewhere }: Reach, citySlug: string | null): number | null | undefined {
  const place = places.find(({ slug }) => slug === citySlug);
  if (place) return place.km;
  return elsewhere && !findCity(citySlug) ? null : undefined;
}

/** Whether the client would go to a city, by slug or name. Where nobody knows, the client can be asked. */
export function wouldGoTo(
  { originCitySlug, radiusKm }: Pick<ProjectRow, 'originCitySlug' | 'radiusKm'>,
  city: string | null,
): boolean {
  const km = cityDistanceKm(originCitySlug, city);
  if (km === null || radiusKm === null) return true;
  // Anywhere means in Italy, or at home.
  return radiusKm >= ANYWHERE_KM ? km === 0 || findCity(city)?.country === 'IT' : km <= radiusKm;
}
