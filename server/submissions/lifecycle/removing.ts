/** Removes requests from an artist's list, temporarily or for good. */
import { and, eq, inArray, ne, notInArray, sql, type SQL } from 'drizzle-orm';
import { chunk } from '../../base/chunk.ts';
import { HttpError } from '../../base/errors.ts';
import { yieldToEventLoop, type Database } from '../../database/connect.ts';
import { calendarEntries } from '../../database/schema/calendar.ts';
import { submissions } from '../../database/schema/projects.ts';
import { readDeposits } from '../deposits.ts';
import { lockSubmissions, requestIds, type Owner } from '../locked-submission.ts';
import { isListed, OPEN_STATES } from '../stages.ts';
import { keepReplies } from './kept-replies.ts';

/**
 * Hides a closed or booked request from the artist's list, but keeps its conversation and appointments. `forGood`
 * deletes a declined or withdrawn one.
 */
export async function removeRequest(
  db: Database,
  artist: Owner,
  id: string,
  forGood: boolean,
): Promise<void> {
  const isOthers = and(eq(submissions.id, id), ne(submissions.artistId, artist.id));
  if (await db.$count(submissions, isOthers)) throw new HttpError('NOT_FOUND');
  const left = await removeRequests(db, artist, [id], forGood);
  if (left.length) throw new HttpError('STATE_CHANGED');
}

/** Batch size when deleting requests with their conversations. */
const DELETE_BATCH_SIZE = 50;

/**
 * Removes these requests if possible. Returns the ids of those that stay, e.g. because they were reopened on another
 * device and need a response.
 */
export async function removeRequests(
  db: Database,
  artist: Owner,
  ids: string[],
  forGood: boolean,
): Promise<string[]> {
  const { id, artistId, state, removedAt } = submissions;
  const own = and(eq(artistId, artist.id), inArray(id, ids));
  if (!forGood) {
    await db.transaction((tx) =>
      tx
        .update(submissions)
        .set({ removedAt: sql`coalesce(${removedAt}, now())` })
        .where(and(own, notInArray(state, OPEN_STATES))),
    );
    return requestIds(db, and(own, isListed));
  }
  const there = await requestIds(db, own);
  for (const some of chunk(there, DELETE_BATCH_SIZE)) {
    await db.transaction((tx) => deleteClosed(tx, and(eq(artistId, artist.id), inArray(id, some))));
    await yieldToEventLoop();
  }
  return requestIds(db, own);
}

async function deleteClosed(tx: Database, where: SQL | undefined): Promise<void> {
  const { id, state } = submissions;
  const closed = await lockSubmissions(tx, and(where, inArray(state, ['DECLINED', 'WITHDRAWN'])));
  const ids = closed.map(({ submission }) => submission.id);
  const depositOf = await readDeposits(tx, ids);
  // Keep requests whose artist may have the client's money: both must still be able to write.
  const deletable = ids.filter((each) => !depositOf(each).openCents);
  const locked = inArray(id, deletable);
  // Clients can still see how their request ended.
  await keepReplies(tx, locked, { artistGoes: false });
  // The artist's calendar hides the contact details of closed requests. Without the request, it would show them again.
  const { status, submissionId } = calendarEntries;
  await tx
    .update(calendarEntries)
    .set({ clientEmail: null, clientPhone: null })
    .where(and(eq(status, 'CANCELLED'), inArray(submissionId, deletable)));
  await tx.delete(submissions).where(locked);
}

export async function restoreRequest(db: Database, artist: Owner, id: string): Promise<void> {
  const left = await restoreRequests(db, artist, [id]);
  if (left.length) throw new HttpError('NOT_FOUND');
}

/** Puts these requests back on the artist's list. Returns the ids of those that have been deleted. */
export async function restoreRequests(db: Database, artist: Owner, ids: string[]): Promise<string[]> {
  const own = and(eq(submissions.artistId, artist.id), inArray(submissions.id, ids));
  await db.transaction((tx) => tx.update(submissions).set({ removedAt: null }).where(own));
  const found = new Set(await requestIds(db, own));
  return ids.filter((each) => !found.has(each));
}
