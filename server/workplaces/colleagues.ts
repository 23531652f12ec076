import { and, eq, inArray, ne, notExists, or, type SQL } from 'drizzle-orm';
import type { Database } from '../database/connect.ts';
import { artists } from '../database/schema/artists.ts';
import { studioRequests } from '../database/schema/projects.ts';
import { studioMembers, studios } from '../database/schema/studios.ts';
import { belongsTo, takesRequests } from './members.ts';

/**
 * Returns the other artists in the user's studios who take requests, sorted by name. With `projectId`, only
 * those who may take over the project.
 */
export function colleaguesOf(db: Database, userId: string, projectId?: string) {
  const own = db
    .select({ id: studios.id })
    .from(studios)
    .innerJoin(studioMembers, eq(studioMembers.studioId, studios.id))
    .where(and(belongsTo(userId), projectId ? mayHave(db, projectId) : undefined));
  return db
    .selectDistinct({ artistId: artists.id, userId: artists.userId, name: artists.displayName })
    .from(studioMembers)
    .innerJoin(artists, eq(artists.userId, studioMembers.userId))
    .where(and(inArray(studioMembers.studioId, own), takesRequests, ne(artists.userId, userId)))
    .orderBy(artists.displayName, artists.id);
}

/** A project that came through a studio can't leave it. */
function mayHave(db: Database, projectId: string): SQL | undefined {
  const giver = db
    .select({ id: studioRequests.studioId })
    .from(studioRequests)
    .where(eq(studioRequests.projectId, projectId));
  return or(notExists(giver), inArray(studios.id, giver));
}
