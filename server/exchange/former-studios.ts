/** What came through a studio stays there when its artist has left: they neither take it up again nor read it. */
import { and, eq, inArray, sql, type SQL } from 'drizzle-orm';
import { Refusal } from '../base/errors.ts';
import type { Database } from '../database/connect.ts';
import { artists } from '../database/schema/artists.ts';
import { studioRequests, submissions } from '../database/schema/projects.ts';
import { studioMembers } from '../database/schema/studios.ts';
import { dropWaitingFor } from '../outbox/enqueue.ts';
import { readDeposits } from './deposits.ts';
import type { Exchange } from './exchange.ts';
import { CLOSED_STATES } from './stages.ts';

const isOfFormerStudio = sql<boolean>`EXISTS (SELECT FROM ${studioRequests}
  WHERE ${studioRequests.projectId} = ${submissions.projectId} AND NOT EXISTS (
    SELECT FROM ${studioMembers} JOIN ${artists} ON ${artists.userId} = ${studioMembers.userId}
    WHERE ${studioMembers.studioId} = ${studioRequests.studioId} AND ${artists.id} = ${submissions.artistId}))`;

export async function refuseOfFormerStudio(tx: Database, { submission }: Exchange): Promise<void> {
  const which = and(eq(submissions.id, submission.id), isOfFormerStudio);
  if (await tx.$count(submissions, which)) throw new Refusal('FORBIDDEN');
}

/**
 * For queries of submissions: it has ended there. Its artist reads no more than what is said from then on, which is about
 * money of the client that they may still have.
 */
export const ENDED_AT_FORMER_STUDIO = sql<boolean>`(${inArray(submissions.state, CLOSED_STATES)} AND ${isOfFormerStudio})`;

/** Those of these requests of which nothing is left to read for their artist. */
export async function lostRequests(db: Database, which: SQL | undefined): Promise<Set<string>> {
  const { id } = submissions;
  const ended = await db.select({ id }).from(submissions).where(and(which, ENDED_AT_FORMER_STUDIO));
  const depositOf = await readDeposits(
    db,
    ended.map((request) => request.id),
  );
  return new Set(ended.flatMap((request) => (depositOf(request.id).openCents ? [] : request.id)));
}

/** What its artist no longer reads isn't there for them. */
export async function refuseLost(db: Database, which: SQL | undefined): Promise<void> {
  if ((await lostRequests(db, which)).size) throw new Refusal('NOT_FOUND');
}

/**
 * Takes back what still waits for somebody who has just left a studio: what that tells its people, and all about requests
 * that stayed there, with the words of their clients.
 */
export async function dropNewsOfStudio(tx: Database, userId: string, studioId: string): Promise<void> {
  const own = tx.select({ id: artists.id }).from(artists).where(eq(artists.userId, userId));
  const lost = await lostRequests(tx, inArray(submissions.artistId, own));
  await dropWaitingFor(tx, userId, (data) => {
    const request = data['requestId'] ?? data['id'];
    if (typeof request === 'string') return lost.has(request);
    return data['studioId'] === studioId && 'studio' in data;
  });
}
