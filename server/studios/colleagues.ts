import { and, eq, inArray, ne } from 'drizzle-orm';
import type { Database } from '../database/connect.ts';
import { artists } from '../database/schema/artists.ts';
import { studioMembers, studios } from '../database/schema/studios.ts';
import { belongsTo, isActiveMember } from './members.ts';

interface ColleagueRow {
  readonly artistId: string;
  readonly userId: string;
  readonly name: string;
}

/** The other artists of the studios that somebody works in, by their names. */
export function colleaguesOf(db: Database, userId: string): Promise<ColleagueRow[]> {
  const own = db
    .select({ id: studios.id })
    .from(studios)
    .innerJoin(studioMembers, eq(studioMembers.studioId, studios.id))
    .where(belongsTo(userId));
  return db
    .selectDistinct({ artistId: artists.id, userId: artists.userId, name: artists.displayName })
    .from(studioMembers)
    .innerJoin(artists, eq(artists.userId, studioMembers.userId))
    .where(and(inArray(studioMembers.studioId, own), isActiveMember, ne(artists.userId, userId)))
    .orderBy(artists.displayName, artists.id);
}
