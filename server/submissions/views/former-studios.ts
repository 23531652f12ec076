/** Artists who leave a studio lose the closed requests that came through it: they can neither reopen nor read them. */
import { and, eq, inArray, sql, type SQL } from 'drizzle-orm';
import { HttpError } from '../../base/errors.ts';
import type { Database } from '../../database/connect.ts';
import { artists } from '../../database/schema/artists.ts';
import { studioRequests, submissions } from '../../database/schema/projects.ts';
import { studioMembers } from '../../database/schema/studios.ts';
import { cancelQueuedFor } from '../../outbox/enqueue.ts';
import { readDeposits } from '../deposits.ts';
import type { LockedSubmission } from '../locked-submission.ts';
import { CLOSED_STATES } from '../stages.ts';

const isOfFormerStudio = sql<boolean>`EXISTS (SELECT FROM ${studioRequests}
  WHERE ${studioRequests.projectId} = ${submissions.projectId} AND NOT EXISTS (
    SELECT FROM ${studioMembers} JOIN ${artists} ON ${artists.userId} = ${studioMembers.userId}
    WHERE ${studioMembers.studioId} = ${studioRequests.studioId} AND ${artists.id} = ${submissions.artistId}))`;

export async function refuseOfFormerStudio(tx: Database, { submission }: LockedSubmission): Promise<void> {
  const where = and(eq(submissions.id, submission.id), isOfFormerStudio);
  if (await tx.$count(submissions, where)) throw new HttpError('FORBIDDEN');
}

/**
 * Closed requests that came through a studio which the artist has left. While the artist may still have the client's
 * deposit, they see the messages sent since the request was closed, but no earlier ones. For queries of `submissions`.
 */
export const ENDED_AT_FORMER_STUDIO = sql<boolean>`(${inArray(submissions.state, CLOSED_STATES)} AND ${isOfFormerStudio})`;

/** The requests that their artist can't read at all any more. */
export async function lostRequests(db: Database, where: SQL | undefined): Promise<Set<string>> {
  const { id } = submissions;
  const ended = await db.select({ id }).from(submissions).where(and(where, ENDED_AT_FORMER_STUDIO));
  const depositOf = await readDeposits(
    db,
    ended.map((request) => request.id),
  );
  return new Set(ended.flatMap((request) => (depositOf(request.id).openCents ? [] : request.id)));
}

/** Throws a 404 if the artist can no longer read the request. */
export async function refuseLost(db: Database, where: SQL | undefined): Promise<void> {
  if ((await lostRequests(db, where)).size) throw new HttpError('NOT_FOUND');
}

/**
 * Drops unsent messages to a member who has left a studio: its internal notifications, and emails about requests that
 * stay there, which may quote clients.
 */
export async function dropNewsOfStudio(tx: Database, userId: string, studioId: string): Promise<void> {
  const own = tx.select({ id: artists.id }).from(artists).where(eq(artists.userId, userId));
  const lost = await lostRequests(tx, inArray(submissions.artistId, own));
  await cancelQueuedFor(tx, userId, (data) => {
    const request = data['requestId'] ?? data['id'];
    if (typeof request === 'string') return lost.has(request);
    return data['studioId'] === studioId && 'studio' in data;
  });
}
