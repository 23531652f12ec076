import { and, asc, eq, lte, type SQL } from 'drizzle-orm';
import { DAY, isoNow } from '../../../base/clock.ts';
import type { Database } from '../../../database/connect.ts';
import { artists } from '../../../database/schema/artists.ts';
import { projects, studioRequests, submissions } from '../../../database/schema/projects.ts';
import { studios } from '../../../database/schema/studios.ts';
import { isArtistsTurn, WAITS_SINCE } from '../../../submissions/waiting-clients.ts';

/** How long artists have to respond before the desk is notified. */
const RESPONSE_TIME = 3 * DAY;

/** Returns assigned requests whose clients have been waiting for the artist for days, longest waiting first. */
export function readUnanswered(db: Database, where: SQL | undefined) {
  const { zoneSlugs, styleSlugs, sizeCm } = projects;
  return db
    .select({
      id: studioRequests.id,
      since: WAITS_SINCE,
      project: { zoneSlugs, styleSlugs, sizeCm },
      artist: { id: artists.id, userId: artists.userId, name: artists.displayName },
      studio: { id: studios.id, name: studios.name, zone: studios.timezone },
    })
    .from(studioRequests)
    .innerJoin(submissions, eq(submissions.id, studioRequests.submissionId))
    .innerJoin(projects, eq(projects.id, studioRequests.projectId))
    .innerJoin(artists, eq(artists.id, submissions.artistId))
    .innerJoin(studios, eq(studios.id, studioRequests.studioId))
    .where(
      and(
        eq(studioRequests.state, 'ASSIGNED'),
        isArtistsTurn,
        lte(WAITS_SINCE, isoNow(-RESPONSE_TIME)),
        where,
      ),
    )
    .orderBy(asc(WAITS_SINCE));
}
