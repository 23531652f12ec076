import { isNull, and, sql } from 'drizzle-orm';
import { artists, unclaimedProfiles } from '../../database/schema/artists.ts';

/** A page that nobody took down, and whose artist hasn't yet come forward with a page of their own. */
export const isVisibleUnclaimed = and(
  isNull(unclaimedProfiles.hiddenAt),
  // Most have nobody behind them: those are counted without a look at the artists.
  sql`(${unclaimedProfiles.artistId} IS NULL OR NOT EXISTS (
    SELECT FROM ${artists}
    WHERE ${artists.id} = ${unclaimedProfiles.artistId} AND ${artists.firstPublishedAt} IS NOT NULL))`,
);
