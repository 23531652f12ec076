import { isNull, and, sql } from 'drizzle-orm';
import { artists, unclaimedProfiles } from '../../database/schema/artists.ts';

/** Condition for unclaimed pages that aren't hidden and that the artist hasn't replaced with their own. */
export const isVisibleUnclaimed = and(
  isNull(unclaimedProfiles.hiddenAt),
  // Most pages have no artist yet. The first condition matches them without reading `artists`.
  sql`(${unclaimedProfiles.artistId} IS NULL OR NOT EXISTS (
    SELECT FROM ${artists}
    WHERE ${artists.id} = ${unclaimedProfiles.artistId} AND ${artists.firstPublishedAt} IS NOT NULL))`,
);
