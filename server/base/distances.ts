import { CITIES, findCity, type City, type Coords } from '../../src/app/domain/catalog/cities.ts';

const EARTH_KM = 6371;
const radians = (degrees: number) => (degrees * Math.PI) / 180;

/** As the crow flies, in whole kilometres. */
export function kmBetween(one: Coords, other: Coords): number {
  const height = Math.sin(radians(other.lat - one.lat) / 2) ** 2;
  const width = Math.sin(radians(other.lng - one.lng) / 2) ** 2;
  const arc = height + Math.cos(radians(one.lat)) * Math.cos(radians(other.lat)) * width;
  return Math.round(2 * EARTH_KM * Math.asin(Math.sqrt(arc)));
}

/**
 * Distance between two cities, given by slug or name. Null if one of them is unknown, unless both are the
 * same.
 */
export function cityDistanceKm(one: string | null, other: string | null): number | null {
  if (!one || !other) return null;
  const from = findCity(one);
  const to = findCity(other);
  return from && to ? kmBetween(from, to) : one === other ? 0 : null;
}

export interface NearCity {
  readonly city: City;
  readonly km: number;
}

/** The known cities within this distance, nearest first. */
export function citiesAround(center: Coords, withinKm: number): NearCity[] {
  return CITIES.map((city) => ({ city, km: kmBetween(center, city) }))
    .filter(({ km }) => km <= withinKm)
    .sort((one, other) => one.km - other.km);
}
