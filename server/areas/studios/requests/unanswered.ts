import { and, asc, eq, type SQL } from 'drizzle-orm';
import type { Database } from '../../../database/connect.ts';
import { artists, artistSettings } from '../../../database/schema/artists.ts';
import { projects, studioRequests, submissions } from '../../../database/schema/projects.ts';
import { studios } from '../../../database/schema/studios.ts';
import { isLate, WAITS_SINCE } from '../../../submissions/waiting-clients.ts';

/** Returns assigned requests to which the artist should have responded by now, longest waiting first. */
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
