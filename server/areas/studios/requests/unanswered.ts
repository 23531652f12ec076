import { and, asc, eq, gt, inArray, isNotNull, lte, notExists, or, sql, type SQL } from 'drizzle-orm';
import { DAY, isoNow } from '../../../base/clock.ts';
import type { Database } from '../../../database/connect.ts';
import { artists } from '../../../database/schema/artists.ts';
import { projects, studioRequests, submissions, threadItems } from '../../../database/schema/projects.ts';
import { studios } from '../../../database/schema/studios.ts';

/** How long artists have to respond before the desk is notified. */
export const RESPONSE_TIME = 3 * DAY;

const { receivedAt, answeredAt, changeRequestedAt } = submissions;

/** When the client began to wait for the artist. For queries of `submissions`. */
export const WAITS_SINCE = sql<string>`greatest(${receivedAt}, ${answeredAt}, ${changeRequestedAt})`;

/** The client waits for a first response, or for another proposal. */
const isWaiting = or(
  eq(submissions.state, 'NEW'),
  and(eq(submissions.state, 'QUOTED'), isNotNull(changeRequestedAt)),
);

/** Returns assigned requests whose artists haven't responded for days, longest waiting first. */
export function readUnanswered(db: Database, where: SQL | undefined) {
  const { submissionId, side, kind, createdAt } = threadItems;
  // Messages only count for a while: the artist may have written "I'll reply tomorrow". Cancelling or declining counts
  // for as long, so that a reopened request isn't overdue at once.
  const isResponse = and(eq(side, 'ARTIST'), inArray(kind, ['TEXT', 'CANCELLED', 'DECLINED']));
  const response = db
    .select({ id: threadItems.id })
    .from(threadItems)
    .where(and(eq(submissionId, submissions.id), isResponse, gt(createdAt, isoNow(-RESPONSE_TIME))));
  return db
    .select({
      id: studioRequests.id,
      since: WAITS_SINCE,
      project: projects,
      artist: { id: artists.id, userId: artists.userId, name: artists.displayName },
      studio: { id: studios.id, name: studios.name },
    })
    .from(studioRequests)
    .innerJoin(submissions, eq(submissions.id, studioRequests.submissionId))
    .innerJoin(projects, eq(projects.id, studioRequests.projectId))
    .innerJoin(artists, eq(artists.id, submissions.artistId))
    .innerJoin(studios, eq(studios.id, studioRequests.studioId))
    .where(
      and(
        eq(studioRequests.state, 'ASSIGNED'),
        isWaiting,
        lte(WAITS_SINCE, isoNow(-RESPONSE_TIME)),
        notExists(response),
        where,
      ),
    )
    .orderBy(asc(WAITS_SINCE));
}
