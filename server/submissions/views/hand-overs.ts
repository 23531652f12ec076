import { and, eq, inArray, ne, sql, type SQL } from 'drizzle-orm';
import type { Colleague } from '../../../contract/requests.ts';
import type { ThreadItemData } from '../../../contract/threads.ts';
import { HttpError } from '../../base/errors.ts';
import type { Database } from '../../database/connect.ts';
import { submissions, threadItems } from '../../database/schema/projects.ts';
import { colleaguesOf } from '../../workplaces/colleagues.ts';
import { whereRequest, type LockedSubmission, type Owner } from '../locked-submission.ts';
import { canMove, REFUSED_STATES } from '../stages.ts';

export type HandOver = Pick<ThreadItemData, 'fromName' | 'toName' | 'returned'>;

/**
 * Returns who passed each request on, and to whom. Read from the request's own conversation, which keeps the names even
 * after the colleague's request is deleted.
 */
export async function readHandOvers(
  db: Database,
  submissionIds: readonly string[],
): Promise<Map<string, HandOver>> {
  if (!submissionIds.length) return new Map();
  const { submissionId, kind, data, seq } = threadItems;
  const items = await db
    .select({ submissionId, data })
    .from(threadItems)
    .where(and(inArray(submissionId, [...submissionIds]), eq(kind, 'PASSED')))
    .orderBy(seq);
  const known = new Map<string, HandOver>();
  for (const { submissionId, data } of items) {
    const before = known.get(submissionId);
    known.set(submissionId, { ...before, ...data, returned: data?.returned ?? false });
  }
  return known;
}

/**
 * The requests that this one continues. If the client chose a single artist or studio, these are all of the project's
 * requests that were passed on or declined. Otherwise only the direct predecessor counts, as several artists have
 * requests of their own.
 */
export const wherePredecessors = ({
  submission,
  project,
}: Pick<LockedSubmission, 'submission' | 'project'>): SQL | undefined =>
  project.entryMode === 'DISCOVERY'
    ? sql`${submissions.id} = ${submission.passedFrom}`
    : and(eq(submissions.projectId, project.id), inArray(submissions.state, REFUSED_STATES));

/**
 * The colleagues to whom an artist can pass a request on. Leaves out those who have the project or have declined it.
 */
export async function takersOf(db: Database, artist: Owner, id: string): Promise<Colleague[]> {
  const { projectId, artistId, state } = submissions;
  const [request] = await db
    .select({ projectId, state })
    .from(submissions)
    .where(whereRequest(artist.id, id));
  if (!request) throw new HttpError('NOT_FOUND');
  if (!canMove('passOn', request.state)) return [];
  const others = await db
    .select({ artistId })
    .from(submissions)
    .where(and(eq(projectId, request.projectId), ne(state, 'PASSED')));
  const colleagues = await colleaguesOf(db, artist.userId, request.projectId);
  return colleagues.filter((colleague) => !others.some((other) => other.artistId === colleague.artistId));
}

/**
 * Takes these requests out of their chains of hand-overs, by linking the next request to the previous one.
 * Call it before deleting them.
 */
export async function bridgeHandOvers(tx: Database, where: SQL | undefined): Promise<void> {
  const { id, passedFrom } = submissions;
  const gone = tx.select({ id, passedFrom }).from(submissions).where(where).as('gone');
  await tx
    .update(submissions)
    .set({ passedFrom: sql`nullif(${gone.passedFrom}, ${id})` })
    .from(gone)
    .where(eq(passedFrom, gone.id));
}
