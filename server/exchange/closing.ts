/** The artist says no: declines, hands the request to a colleague, or takes either back. */
import { and, desc, eq, inArray, sql } from 'drizzle-orm';
import { UNDO_TIME } from '../../contract/limits.ts';
import type { DeclineBody, PassBody } from '../../contract/requests.ts';
import { fromNow, isPast } from '../clock.ts';
import type { Database } from '../database/connect.ts';
import { projects, studioRequests, submissions, threadItems } from '../database/schema/projects.ts';
import { studios } from '../database/schema/studios.ts';
import { Refusal } from '../errors.ts';
import { dropWaiting } from '../outbox/enqueue.ts';
import { colleaguesOf } from '../studios/colleagues.ts';
import {
  closeOfFormer,
  moveDeskRequest,
  refuseOfColleague,
  refuseOfOtherStudio,
  reopenDeskRequest,
} from './desk-requests.ts';
import {
  forClient,
  lockExchange,
  lockExchanges,
  requestOf,
  tellClient,
  type Exchange,
  type Owner,
} from './exchange.ts';
import { releaseDesigns, holdDesign, keepDesign } from './flash-holds.ts';
import { keepReplies } from './kept-replies.ts';
import { lastAnswerAt, lastOfferedDate, offerAgain, withdrawDates } from './offered-dates.ts';
import { openSubmission } from './open.ts';
import { checkMove, isOpenStage, READINGS } from './stages.ts';
import { addToThread } from './thread-items.ts';
import { closingCause, undoable } from './undo.ts';

/** Declines all of these requests or, when one can't be declined any more, none of them. */
export function declineRequests(
  db: Database,
  artist: Owner,
  ids: string[],
  answer: DeclineBody,
): Promise<void> {
  return db.transaction(async (tx) => {
    const distinct = [...new Set(ids)];
    const own = and(eq(submissions.artistId, artist.id), inArray(submissions.id, distinct));
    const exchanges = await lockExchanges(tx, own);
    if (exchanges.length < distinct.length) throw new Refusal('NOT_FOUND');
    for (const exchange of exchanges) {
      if (exchange.stage !== 'declined') await decline(tx, exchange, answer);
    }
  });
}

/** Needs the lock of the request. */
export async function decline(tx: Database, exchange: Exchange, answer: DeclineBody): Promise<void> {
  checkMove('decline', exchange.stage);
  const { reason, suggestAlternatives } = answer;
  const note = (reason === 'OTHER' && answer.note) || null;
  const { id } = exchange.submission;
  await close(tx, exchange, 'DECLINED', { declineReason: reason, declineNote: note, suggestAlternatives });
  await closeOfFormer(tx, id);
  await addToThread(tx, id, { side: 'ARTIST', kind: 'DECLINED', text: note, data: { reason, note } });
  const data = { ...forClient(exchange), reason, note };
  await tellClient(tx, exchange, { template: 'declined', data, ...undoable(id) });
}

export async function close(
  tx: Database,
  { submission }: Exchange,
  state: 'DECLINED' | 'PASSED',
  answer: Partial<typeof submissions.$inferInsert> = {},
): Promise<void> {
  const now = fromNow();
  await tx
    .update(submissions)
    .set({ ...answer, state, stateBefore: submission.state, closedAt: now, respondedAt: now })
    .where(eq(submissions.id, submission.id));
  await withdrawDates(tx, [submission.id], { undoable: true });
  await releaseDesigns(tx, submission.id);
}

export function passToColleague(db: Database, artist: Owner, id: string, body: PassBody): Promise<void> {
  return db.transaction(async (tx) => {
    await lockProjectOf(tx, id);
    const exchange = await lockExchange(tx, requestOf(artist.id, id));
    const colleagues = await colleaguesOf(tx, artist.userId);
    const colleague = colleagues.find(({ artistId }) => artistId === body.toArtistId);
    if (!colleague) throw new Refusal('FORBIDDEN');
    await refuseOfOtherStudio(tx, exchange.project, colleague);
    if (exchange.stage === 'passed') {
      const continued = and(eq(submissions.passedFrom, id), eq(submissions.artistId, colleague.artistId));
      if (await tx.$count(submissions, continued)) return;
    }
    checkMove('passOn', exchange.stage);
    const passed = await passOn(tx, exchange, colleague, body.note || null);
    await moveDeskRequest(tx, id, {
      submissionId: passed,
      userId: colleague.userId,
      by: exchange.artist.displayName,
    });
  });
}

/** Opens the same project at a colleague, who takes over. Needs the locks of the project and the request. */
export async function passOn(
  tx: Database,
  exchange: Exchange,
  colleague: { artistId: string; name: string },
  text: string | null,
): Promise<string> {
  await close(tx, exchange, 'PASSED');
  const { submission, project } = exchange;
  const passed = await openSubmission(tx, project, colleague.artistId, {
    passedFrom: submission.id,
    undoable: undoable(submission.id),
  });
  await tellOfHandOver(tx, exchange, colleague.name, passed, text);
  return passed;
}

/** Both conversations say so, and the client hears of it. */
async function tellOfHandOver(
  tx: Database,
  exchange: Exchange,
  colleague: string,
  passed: string,
  text: string | null,
): Promise<void> {
  const { submission, artist } = exchange;
  const item = { side: 'ARTIST', kind: 'PASSED', text } as const;
  await addToThread(tx, submission.id, { ...item, data: { toName: colleague } });
  await addToThread(tx, passed, { ...item, data: { fromName: artist.displayName } });
  const data = { ...forClient(exchange), colleague };
  await tellClient(tx, exchange, { template: 'passed', data, ...undoable(submission.id) });
}

/** Takes back a refusal or a hand-over. A request that is open already stays as it is. */
export function reopenRequest(db: Database, artist: Owner, id: string): Promise<void> {
  return db.transaction(async (tx) => {
    await lockProjectOf(tx, id);
    const exchange = await lockExchange(tx, requestOf(artist.id, id));
    if (!READINGS[exchange.stage].closed) return;
    await refuseOfOtherStudio(tx, exchange.project, artist);
    await reopen(tx, exchange);
  });
}

/** Needs the locks of the project and the request. */
export async function reopen(tx: Database, exchange: Exchange): Promise<void> {
  checkMove('reopen', exchange.stage);
  if (exchange.stage === 'passed') await takeFromColleague(tx, exchange);
  await refuseOfColleague(tx, exchange);
  await openAgain(tx, exchange);
}

/** Puts it back to where it was or, after a while, among the new ones. */
export async function openAgain(tx: Database, exchange: Exchange): Promise<void> {
  const { submission, project } = exchange;
  const { id, closedAt, stateBefore } = submission;
  await dropWaiting(tx, closingCause(id));
  await reopenDeskRequest(tx, id);

  const isUndo = closedAt !== null && !isPast(closedAt, UNDO_TIME);
  const state = (isUndo && stateBefore) || 'NEW';
  if (isUndo) await dropClosingItem(tx, id);
  await tx
    .update(submissions)
    .set({
      state,
      stateBefore: null,
      closedAt: null,
      removedAt: null,
      declineReason: null,
      declineNote: null,
      suggestAlternatives: false,
      respondedAt: lastAnswerAt,
      // Among the new ones it begins anew.
      ...(!isUndo && { changeRequestedAt: null }),
    })
    .where(eq(submissions.id, id));

  await holdDesign(tx, project, submission);
  if (state !== 'QUOTED') return;
  await offerAgain(tx, id);
  const last = await lastOfferedDate(tx, id);
  if (last) await keepDesign(tx, exchange, last);
}

/** The colleague's request goes, unless the colleague has taken it up. */
async function takeFromColleague(tx: Database, { submission, artist }: Exchange): Promise<void> {
  const [taken] = await lockExchanges(tx, eq(submissions.passedFrom, submission.id));
  if (!taken) return;
  const written = and(eq(threadItems.submissionId, taken.submission.id), eq(threadItems.kind, 'TEXT'));
  const isAnswered = taken.stage !== 'new' || taken.submission.respondedAt !== null;
  if (isAnswered || (await tx.$count(threadItems, written))) throw new Refusal('STATE_CHANGED');
  await moveDeskRequest(tx, taken.submission.id, {
    submissionId: submission.id,
    userId: artist.userId,
    by: artist.displayName,
  });
  await tx.delete(submissions).where(eq(submissions.id, taken.submission.id));
}

/** What was undone at once never happened. */
async function dropClosingItem(tx: Database, id: string): Promise<void> {
  const last = tx
    .select({ id: threadItems.id })
    .from(threadItems)
    .where(and(eq(threadItems.submissionId, id), inArray(threadItems.kind, ['DECLINED', 'PASSED'])))
    .orderBy(desc(threadItems.seq))
    .limit(1);
  await tx.delete(threadItems).where(eq(threadItems.id, sql`${last}`));
}

/**
 * Where another request of the same project comes or goes, the project is locked before them, and before it the studio
 * that it came through, so that nobody leaves it meanwhile.
 */
async function lockProjectOf(tx: Database, submissionId: string): Promise<void> {
  const project = tx
    .select({ id: submissions.projectId })
    .from(submissions)
    .where(eq(submissions.id, submissionId));
  await tx
    .select({ id: studios.id })
    .from(studios)
    .innerJoin(studioRequests, eq(studioRequests.studioId, studios.id))
    .where(eq(studioRequests.projectId, sql`${project}`))
    .for('share', { of: studios });
  await tx
    .select({ id: projects.id })
    .from(projects)
    .where(eq(projects.id, sql`${project}`))
    .for('no key update');
}

/** Hides a closed or booked request from the artist's list; conversation and appointments stay. */
export async function removeRequest(
  db: Database,
  artist: Owner,
  id: string,
  forGood: boolean,
): Promise<void> {
  await db.transaction(async (tx) => {
    const [exchange] = await lockExchanges(tx, eq(submissions.id, id));
    // Gone already, which is what was asked for.
    if (!exchange) return;
    if (exchange.artist.id !== artist.id) throw new Refusal('NOT_FOUND');
    // Reopened meanwhile, perhaps on another device: off the list nobody would answer the client.
    if (isOpenStage(exchange.stage)) throw new Refusal('STATE_CHANGED');
    if (!forGood) {
      await tx
        .update(submissions)
        .set({ removedAt: sql`coalesce(${submissions.removedAt}, now())` })
        .where(eq(submissions.id, id));
      return;
    }
    if (!['declined', 'withdrawn'].includes(exchange.stage)) throw new Refusal('STATE_CHANGED');
    // The client goes on reading how it ended.
    await keepReplies(tx, eq(submissions.id, id), { artistGoes: false });
    await tx.delete(submissions).where(eq(submissions.id, id));
  });
}

export async function restoreRequest(db: Database, artist: Owner, id: string): Promise<void> {
  const restored = await db
    .update(submissions)
    .set({ removedAt: null })
    .where(requestOf(artist.id, id))
    .returning({ id: submissions.id });
  if (!restored.length) throw new Refusal('NOT_FOUND');
}
