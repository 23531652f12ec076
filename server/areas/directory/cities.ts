import { and, isNotNull, sql } from 'drizzle-orm';
import { unionAll } from 'drizzle-orm/pg-core';
import type { DirectoryCitiesQuery, DirectoryCity } from '../../../contract/directory.ts';
import { findCity } from '../../../src/app/domain/catalog/cities.ts';
import { kmBetween } from '../../base/distances.ts';
import type { Database } from '../../database/connect.ts';
import { artists, unclaimedProfiles } from '../../database/schema/artists.ts';
import { isVisibleUnclaimed } from './unclaimed.ts';

/** Cities with the number of artists in each. */
export async function citiesWithArtists(
  db: Database,
  { sort, lat, lng }: DirectoryCitiesQuery,
): Promise<DirectoryCity[]> {
  const count = sql<number>`count(*)::int`;
  // Picks one spelling for a city that isn't in the catalogue.
  const name = sql<string>`min(city)`;
  const homes = await unionAll(
    db
      .select({ slug: artists.citySlug, name, count })
      .from(artists)
      .where(and(artists.published, isNotNull(artists.citySlug)))
      .groupBy(artists.citySlug),
    db
      .select({ slug: unclaimedProfiles.citySlug, name, count })
      .from(unclaimedProfiles)
      .where(and(isVisibleUnclaimed, isNotNull(unclaimedProfiles.citySlug)))
      .groupBy(unclaimedProfiles.citySlug),
  );
  const from = lat === undefined || lng === undefined ? null : { lat, lng };
  const cities = new Map<string, DirectoryCity>();
  for (const { slug, name, count } of homes) {
    if (!slug) continue;
    const known = findCity(slug);
    const km = from && known ? kmBetween(from, known) : null;
    const before = cities.get(slug)?.count ?? 0;
    cities.set(slug, { city: known?.name ?? name, slug, count: before + count, km });
  }
  const byCount = (one: DirectoryCity, other: DirectoryCity) =>
    other.count - one.count || one.city.localeCompare(other.city, 'it');
  const byDistance = (one: DirectoryCity, other: DirectoryCity) =>
    (one.km ?? Infinity) - (other.km ?? Infinity) || byCount(one, other);
  return [...cities.values()].sort(sort === 'near' ? byDistance : byCount);
}
