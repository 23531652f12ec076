/** Requests for which a studio's desk has to do something, longest waiting first. */
import { and, asc, eq, isNotNull, or, sql, type SQL } from 'drizzle-orm';
import type { Database } from '../../../database/connect.ts';
import { artists, artistSettings } from '../../../database/schema/artists.ts';
import { projects, studioRequests, submissions } from '../../../database/schema/projects.ts';
import { studioMembers, studios } from '../../../database/schema/studios.ts';
import { isLate, WAITS_SINCE } from '../../../submissions/waiting-clients.ts';
import { memberName } from '../../../workplaces/members.ts';

/** Returns requests that nobody has: unassigned ones, and those that `artistName` has declined. */
export function readUnassigned(db: Database, where: SQL | undefined) {
  const { id, state, receivedAt, unassignedSince, declinedAt, assigneeId } = studioRequests;
  return db
    .select({
      id,
      unassignedSince,
      declinedAt,
      project: projects,
      studio: { id: studios.id, name: studios.name },
      artistName: memberName,
      /** The request was assigned before. Compares times, because the former artist's account may no longer exist. */
      returned: sql<boolean>`${unassignedSince} > ${receivedAt}`,
    })
    .from(studioRequests)
    .innerJoin(projects, eq(projects.id, studioRequests.projectId))
    .innerJoin(studios, eq(studios.id, studioRequests.studioId))
    .leftJoin(studioMembers, eq(studioMembers.id, assigneeId))
    .leftJoin(artists, eq(artists.userId, studioMembers.userId))
    .where(and(or(eq(state, 'UNASSIGNED'), and(eq(state, 'ASSIGNED'), isNotNull(declinedAt))), where))
    .orderBy(asc(unassignedSince));
}

/** Returns assigned requests to which the artist should have responded by now. */
export function readUnanswered(db: Database, where: SQL | undefined) {
  const { zoneSlugs, styleSlugs, sizeCm } = projects;
  return db
    .select({
      id: studioRequests.id,
      since: WAITS_SINCE,
      project: { zoneSlugs, styleSlugs, sizeCm },
      artist: { id: artists.id, userId: artists.userId, name: artists.displayName },
      studio: { id: studios.id, name: studios.name },
    })
    .from(studioRequests)
    .innerJoin(submissions, eq(submissions.id, studioRequests.submissionId))
    .innerJoin(projects, eq(projects.id, studioRequests.projectId))
    .innerJoin(artists, eq(artists.id, submissions.artistId))
    .innerJoin(artistSettings, eq(artistSettings.artistId, artists.id))
    .innerJoin(studios, eq(studios.id, studioRequests.studioId))
    .where(and(eq(studioRequests.state, 'ASSIGNED'), isLate, where))
    .orderBy(asc(WAITS_SINCE));
}
