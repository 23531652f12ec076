/** Declines requests, passes them on to colleagues, and undoes either. */
import { and, desc, eq, gt, inArray, ne, notInArray, or, sql } from 'drizzle-orm';
import { UNDO_TIME } from '../../../contract/limits.ts';
import type { ArtistRequestState, DeclineBody, PassBody } from '../../../contract/requests.ts';
import { isPast, isoNow } from '../../base/clock.ts';
import { HttpError } from '../../base/errors.ts';
import { yieldToEventLoop, type Database } from '../../database/connect.ts';
import { projects, studioRequests, submissions, threadItems } from '../../database/schema/projects.ts';
import { studios } from '../../database/schema/studios.ts';
import { cancelQueued, releaseQueued } from '../../outbox/enqueue.ts';
import { colleaguesOf } from '../../workplaces/colleagues.ts';
import { heldDepositData, readDeposit } from '../deposits.ts';
import { holdDesign, isDesignTaken, keepDesign, releaseDesigns, sellDesign } from '../flash-holds.ts';
import {
  lockSubmission,
  lockSubmissions,
  refuseIfClientGone,
  requestIds,
  tellArtist,
  tellClient,
  whereRequest,
  type LockedSubmission,
  type Owner,
} from '../locked-submission.ts';
import { askingCause, lastAnswerAt, lastOfferedDate, offerAgain, withdrawDates } from '../offered-dates.ts';
import { checkMove, CLOSED_STATES, OPEN_STATES, REFUSED_STATES, stateForArtist } from '../stages.ts';
import { addToThread } from '../thread-items.ts';
import { changeCause, closingCause, undoable } from '../undo.ts';
import { refuseOfFormerStudio } from '../views/former-studios.ts';
import { announceRequest, copyMessages, openSubmission, type OpenOptions } from './open.ts';
import {
  archiveStudioRequest,
  moveStudioRequest,
  refuseIfReassigned,
  reopenStudioRequest,
  returnDeclined,
} from './studio-requests.ts';

/**
 * `from` has the states that the artist saw. Requests that have changed since are skipped, and their ids returned.
 * Without `from`, either all requests are declined or none.
 */
export function declineRequests(
  db: Database,
  artist: Owner,
  ids: string[],
  answer: DeclineBody,
  from?: Readonly<Record<string, ArtistRequestState>>,
): Promise<string[]> {
  return db.transaction(async (tx) => {
    const distinct = [...new Set(ids)];
    const own = and(eq(submissions.artistId, artist.id), inArray(submissions.id, distinct));
    const requests = await lockSubmissions(tx, own);
    if (requests.length < distinct.length) throw new HttpError('NOT_FOUND');
    const left: string[] = [];
    for (const locked of requests) {
      const { id, state } = locked.submission;
      if (state === 'DECLINED') continue;
      if (from && from[id] !== stateForArtist(state)) left.push(id);
      else await decline(tx, locked, answer);
    }
    return left;
  });
}

/** Declines the request. Needs its lock. `studio` is the studio's name if its desk declines instead of the artist. */
export async function decline(
  tx: Database,
  locked: LockedSubmission,
  answer: DeclineBody,
  studio: string | null = null,
): Promise<void> {
  checkMove('decline', locked.submission.state);
  const { reason, suggestAlternatives } = answer;
  const note = (reason === 'OTHER' && answer.note) || null;
  const { id } = locked.submission;
  const said = { declineReason: reason, declineNote: note, declinedBy: studio, suggestAlternatives };
  await close(tx, locked, 'DECLINED', said);
  await addToThread(tx, id, { side: 'ARTIST', kind: 'DECLINED', text: note, data: { reason, note, studio } });
  const ofDesk = eq(studioRequests.submissionId, id);
  const { userId, displayName: name } = locked.artist;
  const searching = studio
    ? null
    : await returnDeclined(tx, ofDesk, { userId, name }, { reason, note }, undoable(id));
  const money = await heldDepositData(tx, locked);
  if (searching) {
    const data = { ...money, studio: searching };
    return tellClient(tx, locked, { template: 'returned', data, ...undoable(id) });
  }
  await archiveStudioRequest(tx, id, null);
  const data = { ...(studio && { artist: studio, studio: null }), ...money, reason, note };
  await tellClient(tx, locked, { template: 'declined', data, ...undoable(id) });
}

export async function close(
  tx: Database,
  { submission }: LockedSubmission,
  state: 'DECLINED' | 'PASSED',
  answer: Partial<typeof submissions.$inferInsert> = {},
): Promise<void> {
  const now = isoNow();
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
    const locked = await lockSubmission(tx, whereRequest(artist.id, id));
    const colleagues = await colleaguesOf(tx, artist.userId, locked.project.id);
    const colleague = colleagues.find(({ artistId }) => artistId === body.toArtistId);
    if (!colleague) throw new HttpError('FORBIDDEN');
    const { state } = locked.submission;
    if (state === 'PASSED') {
      const taken = await lockContinued(tx, id);
      if (taken?.artist.id === colleague.artistId) return;
    }
    checkMove('passOn', state);
    const passed = await passOn(tx, locked, colleague, body.note || null);
    await moveStudioRequest(tx, id, {
      submissionId: passed,
      userId: colleague.userId,
      by: locked.artist.displayName,
    });
  });
}

/** Closes the request and sends its project to a colleague. Needs the locks of the project and the request. */
async function passOn(
  tx: Database,
  locked: LockedSubmission,
  colleague: { artistId: string; name: string },
  text: string | null,
): Promise<string> {
  await close(tx, locked, 'PASSED');
  const { submission, project } = locked;
  const atColleague = and(
    eq(submissions.projectId, project.id),
    eq(submissions.artistId, colleague.artistId),
  );
  const [before] = await lockSubmissions(tx, atColleague);
  if (before && before.submission.state !== 'PASSED') throw new HttpError('COLLEAGUE_HAS_IT');
  const { id: passedFrom } = submission;
  const options = {
    passedFrom,
    originId: originOf(submission),
    giver: { name: locked.artist.displayName, note: text },
    undo: undoable(passedFrom),
  };
  const passed = before
    ? await reopenForFormerArtist(tx, before, options)
    : await openSubmission(tx, project, colleague.artistId, options);
  await tellOfHandOver(tx, locked, colleague.name, passed, text);
  return passed;
}

/** Records the hand-over in both conversations and emails the client. */
async function tellOfHandOver(
  tx: Database,
  locked: LockedSubmission,
  colleague: string,
  passed: string,
  text: string | null,
): Promise<void> {
  const { submission, artist } = locked;
  const item = { side: 'ARTIST', kind: 'PASSED', text } as const;
  await addToThread(tx, submission.id, { ...item, data: { toName: colleague } });
  await addToThread(tx, passed, { ...item, data: { fromName: artist.displayName } });
  const data = { ...(await heldDepositData(tx, locked)), colleague };
  await tellClient(tx, locked, { template: 'passed', data, ...undoable(submission.id) });
}

/** Reopens the request of an artist who has had this project before. Returns its id. */
export async function reopenForFormerArtist(
  tx: Database,
  before: LockedSubmission,
  { passedFrom, originId, isAnnounced, ...notice }: OpenOptions,
): Promise<string> {
  checkMove('reopen', before.submission.state);
  await openAgain(tx, before);
  const { submission, project, artist } = before;
  const { id, closedAt } = submission;
  if (!passedFrom) await copyMessages(tx, submission, closedAt);
  await tx
    .update(submissions)
    .set({ passedFrom: passedFrom ?? null, originId: originId ?? null, receivedAt: isoNow() })
    .where(eq(submissions.id, id));
  if (!isAnnounced) await announceRequest(tx, project, { id, userId: artist.userId }, notice);
  return id;
}

/** Undoes a refusal or a hand-over. Does nothing if the request is already open. */
export function reopenRequest(db: Database, artist: Owner, id: string): Promise<void> {
  return db.transaction(async (tx) => {
    await lockProjectOf(tx, id);
    const locked = await lockSubmission(tx, whereRequest(artist.id, id));
    if (!CLOSED_STATES.includes(locked.submission.state)) return;
    await refuseOfFormerStudio(tx, locked);
    await reopen(tx, locked);
  });
}

/** Reopens these requests one by one. Returns the ids of those that can't be reopened. */
export async function reopenRequests(db: Database, artist: Owner, ids: string[]): Promise<string[]> {
  const open = new Set<string>();
  // Each request takes a transaction, so skip those that aren't the artist's.
  for (const id of await requestIds(
    db,
    and(eq(submissions.artistId, artist.id), inArray(submissions.id, ids)),
  )) {
    try {
      await reopenRequest(db, artist, id);
      open.add(id);
    } catch (error) {
      if (!(error instanceof HttpError)) throw error;
    }
    await yieldToEventLoop();
  }
  return ids.filter((id) => !open.has(id));
}

/**
 * Reopens a closed request, taking it back from a colleague if necessary. Needs the locks of the project and the
 * request.
 */
export async function reopen(tx: Database, locked: LockedSubmission): Promise<void> {
  const { state } = locked.submission;
  checkMove('reopen', state);
  refuseIfClientGone(locked.project);
  const isTaken = state === 'PASSED' && (await takeFromColleague(tx, locked));
  if (!isTaken) await refuseIfHeldByColleague(tx, locked);
  await refuseIfReassigned(tx, locked);
  await openAgain(tx, locked);
}

/** Restores the request's previous state. Once it's too late for an undo, it becomes a new request instead. */
async function openAgain(tx: Database, locked: LockedSubmission): Promise<void> {
  const { submission, project, artist } = locked;
  const { id, closedAt, stateBefore } = submission;
  await cancelQueued(tx, closingCause(id));
  await reopenStudioRequest(tx, id);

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
      declinedBy: null,
      suggestAlternatives: false,
      respondedAt: lastAnswerAt,
      // A new request starts without the client's earlier wish for another proposal.
      ...(!isUndo && { changeRequestedAt: null, receivedAt: isoNow() }),
    })
    .where(eq(submissions.id, id));

  await holdDesign(tx, project, submission);
  // A client who has paid a deposit keeps the design for longer than the one-day hold.
  const { held } = await readDeposit(tx, id);
  if (held?.isPaid && !(await isDesignTaken(tx, project, artist.id))) await sellDesign(tx, locked);
  if (isUndo) await releaseQueued(tx, closedAt, askingCause(id), changeCause(id));
  if (state !== 'QUOTED') return;
  await offerAgain(tx, id, closedAt ?? undefined);
  const last = await lastOfferedDate(tx, id);
  if (last) await keepDesign(tx, locked, last);
}

/** Locks the colleague's request that continues this one: the latest, if it was passed on several times. */
async function lockContinued(tx: Database, id: string): Promise<LockedSubmission | undefined> {
  const continued = await lockSubmissions(tx, eq(submissions.passedFrom, id));
  return continued.sort((one, other) =>
    one.submission.receivedAt < other.submission.receivedAt ? 1 : -1,
  )[0];
}

/**
 * Takes the request back from the colleague. Throws if the colleague or the client has acted on it since. Returns false
 * if no colleague has it.
 */
async function takeFromColleague(tx: Database, { submission, artist }: LockedSubmission): Promise<boolean> {
  const taken = await lockContinued(tx, submission.id);
  if (!taken) return false;
  const { id, state } = taken.submission;
  if (state === 'WITHDRAWN') throw new HttpError('STATE_CHANGED');
  if (state === 'DECLINED') throw new HttpError('COLLEAGUE_DECLINED');
  const [handOver, ...before] = await tx
    .select({ id: threadItems.id, kind: threadItems.kind })
    .from(threadItems)
    .where(eq(threadItems.submissionId, id))
    .orderBy(desc(threadItems.seq));
  // A newer item than the hand-over means that the colleague or the client has acted since.
  if (!OPEN_STATES.includes(state) || handOver.kind !== 'PASSED') throw new HttpError('COLLEAGUE_HAS_IT');
  await moveStudioRequest(tx, id, {
    submissionId: submission.id,
    userId: artist.userId,
    by: artist.displayName,
  });
  const hadItBefore = before.length > 1;
  if (hadItBefore) {
    await close(tx, taken, 'PASSED');
    await tx.delete(threadItems).where(eq(threadItems.id, handOver.id));
  } else {
    await tx.delete(submissions).where(eq(submissions.id, id));
  }
  if (submission.closedAt && isPast(submission.closedAt, UNDO_TIME)) {
    // The client and the colleague have already been told about the hand-over.
    const colleague = artist.displayName;
    await tellClient(tx, taken, { template: 'passed', data: { colleague } });
    await tellArtist(tx, taken, { template: 'taken-back', data: { colleague } });
  }
  // Restore the origin: it changed if another request was passed on to this artist in the meantime.
  const originId = originOf(taken.submission);
  await tx.update(submissions).set({ originId }).where(eq(submissions.id, submission.id));
  return true;
}

/** The request that started the chain of hand-overs. Older versions only stored `passedFrom`. */
const originOf = ({ id, passedFrom, originId }: LockedSubmission['submission']) =>
  originId ?? passedFrom ?? id;

/**
 * Throws if another artist has taken over the request. However often a request is passed on, only one artist may have
 * it at a time. Ignores requests that the client withdrew before this one was closed.
 */
async function refuseIfHeldByColleague(
  tx: Database,
  { submission, project }: LockedSubmission,
): Promise<void> {
  const { id, projectId, passedFrom, originId, state, closedAt } = submissions;
  const isSame =
    project.entryMode === 'DISCOVERY'
      ? eq(sql`coalesce(${originId}, ${passedFrom}, ${id})`, originOf(submission))
      : undefined;
  const isHeld = or(ne(state, 'WITHDRAWN'), gt(closedAt, submission.closedAt ?? isoNow()));
  const [holder] = await tx
    .select({ state })
    .from(submissions)
    .where(
      and(
        eq(projectId, project.id),
        isSame,
        ne(id, submission.id),
        notInArray(state, REFUSED_STATES),
        isHeld,
      ),
    );
  if (holder) throw new HttpError(holder.state === 'WITHDRAWN' ? 'STATE_CHANGED' : 'COLLEAGUE_HAS_IT');
}

/** Removes the refusal or hand-over from the conversation after an immediate undo. */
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
 * Locks the project before its requests. Needed when requests may be added or removed. First locks the studio that the
 * project came through, so that nobody leaves it meanwhile.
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
