/**
 * Dates that an artist offers to a client. They don't reserve any time: each read checks whether they are still free,
 * so code that changes a calendar needn't update them.
 */
import { and, desc, eq, getTableColumns, gt, inArray, ne, notExists, or, sql, type SQL } from 'drizzle-orm';
import type { Instant } from '../../contract/shared.ts';
import { isPast } from '../base/clock.ts';
import { stillFree } from '../calendar/availability.ts';
import { isNoShow, isNotCancelled } from '../calendar/entries.ts';
import type { Database } from '../database/connect.ts';
import { isAnyOf } from '../database/is-any-of.ts';
import { artists } from '../database/schema/artists.ts';
import { calendarEntries } from '../database/schema/calendar.ts';
import { offeredDates, proposals, submissions, threadItems } from '../database/schema/projects.ts';
import { cancelQueued, forgetNotified, holdQueued, releaseQueued } from '../outbox/enqueue.ts';
import { changeCause, offerCause } from './undo.ts';

export type ProposalRow = typeof proposals.$inferSelect;
type OfferedDateRow = typeof offeredDates.$inferSelect;

export interface OfferedDate extends Omit<OfferedDateRow, 'status'> {
  readonly status: OfferedDateRow['status'] | 'TAKEN';
}

/**
 * Returns all dates of these requests, sorted by start. Dates that have passed count as withdrawn, and those whose
 * time is booked as taken.
 */
export async function readDates(db: Database, submissionIds: readonly string[]): Promise<OfferedDate[]> {
  const dates = await storedDates(db, isAnyOf(offeredDates.submissionId, submissionIds));
  const offered = dates.filter(({ status, startsAt }) => status === 'OFFERED' && !isPast(startsAt));
  const free = await stillFree(db, offered);
  return dates.map((date) => {
    if (date.status !== 'OFFERED' || free.has(date)) return date;
    return { ...date, status: isPast(date.startsAt) ? 'WITHDRAWN' : 'TAKEN' };
  });
}

/** Returns only the dates that clients can still choose. Faster for a busy artist, most of whose dates have passed. */
export async function choosableDates(
  db: Database,
  submissionIds: readonly string[],
): Promise<OfferedDateRow[]> {
  const { submissionId, status, startsAt } = offeredDates;
  const isOpen = and(isAnyOf(submissionId, submissionIds), eq(status, 'OFFERED'), gt(startsAt, sql`now()`));
  return [...(await stillFree(db, await storedDates(db, isOpen)))];
}

function storedDates(db: Database, where: SQL | undefined) {
  return db
    .select({ ...getTableColumns(offeredDates), personId: artists.userId })
    .from(offeredDates)
    .innerJoin(submissions, eq(submissions.id, offeredDates.submissionId))
    .innerJoin(artists, eq(artists.id, submissions.artistId))
    .where(where)
    .orderBy(offeredDates.startsAt);
}

export async function newestProposal(tx: Database, submissionId: string): Promise<ProposalRow | undefined> {
  return (await newestProposals(tx, [submissionId])).get(submissionId);
}

/** Returns the latest proposal of each request, keyed by request id. */
export async function newestProposals(
  db: Database,
  submissionIds: readonly string[],
): Promise<Map<string, ProposalRow>> {
  const rows = await db
    .selectDistinctOn([proposals.submissionId])
    .from(proposals)
    .where(isAnyOf(proposals.submissionId, submissionIds))
    .orderBy(proposals.submissionId, desc(proposals.sentAt));
  return new Map(rows.map((proposal) => [proposal.submissionId, proposal]));
}

/** Whether more sessions are planned than already have a date. */
export const plansMore = (proposal: ProposalRow | null | undefined, dated: number): boolean =>
  dated < (proposal?.sessions ?? 1);

/** Returns the id of the request's last appointment, if more sessions are planned that have no date yet. */
export async function sessionToContinue(db: Database, submissionId: string): Promise<string | undefined> {
  const booked = await db
    .select({ id: calendarEntries.id })
    .from(calendarEntries)
    .where(and(eq(calendarEntries.submissionId, submissionId), isNotCancelled))
    .orderBy(calendarEntries.startsAt);
  return plansMore(await newestProposal(db, submissionId), booked.length) ? booked.at(-1)?.id : undefined;
}

/**
 * When the artist last asked a question, sent a proposal or offered a date. Restores `respondedAt` after a later
 * response is undone.
 */
export const lastAnswerAt = sql`greatest(${submissions.askedAt}, (
  SELECT max(${proposals.sentAt}) FROM ${proposals} WHERE ${proposals.submissionId} = ${submissions.id}), (
  SELECT max(${threadItems.createdAt}) FROM ${threadItems}
  WHERE ${threadItems.submissionId} = ${submissions.id} AND ${threadItems.kind} = 'SLOT_OFFERED'))`;

/**
 * When the client asked for another proposal, if that is still open. Restores `changeRequestedAt` after a response is
 * undone.
 */
export const pendingChangeAt = sql`(
  SELECT CASE ${threadItems.kind} WHEN 'CHANGE_REQUESTED' THEN ${threadItems.createdAt} END FROM ${threadItems}
  WHERE ${threadItems.submissionId} = ${submissions.id} AND ${submissions.state} = 'QUOTED'
    AND ${threadItems.kind} IN ('CHANGE_REQUESTED', 'PROPOSAL_SENT', 'SLOT_OFFERED', 'DATE_CHOSEN', 'DECLINED', 'PASSED')
  ORDER BY ${threadItems.seq} DESC LIMIT 1)`;

/** Cause of emails that ask the client to answer a question or to choose a date. */
export const askingCause = (submissionId: string) => `dates ${submissionId}`;

/** Deduplication key: the client gets only one reminder of a proposal. */
export const reminderKey = (proposalId: string) => `proposal:${proposalId}`;

/** Allows new reminders of a project's proposals, because the client has lost the chosen date and must choose again. */
export async function remindAnew(tx: Database, projectId: string): Promise<void> {
  const open = await tx
    .select({ id: proposals.id })
    .from(proposals)
    .innerJoin(submissions, eq(submissions.id, proposals.submissionId))
    .where(eq(submissions.projectId, projectId));
  await forgetNotified(
    tx,
    open.map(({ id }) => reminderKey(id)),
  );
}

/**
 * Withdraws the offered dates, and drops unsent emails about them. With `undoable`, the emails are only held back, for
 * an undo to release.
 */
export async function withdrawDates(
  tx: Database,
  submissionIds: readonly string[],
  { undoable = false } = {},
): Promise<void> {
  const withdrawn = await tx
    .update(offeredDates)
    .set({ status: 'WITHDRAWN' })
    .where(and(inArray(offeredDates.submissionId, [...submissionIds]), eq(offeredDates.status, 'OFFERED')))
    .returning({ id: offeredDates.id });
  const causes = [
    ...submissionIds.flatMap((id) => [askingCause(id), changeCause(id)]),
    ...withdrawn.map(({ id }) => offerCause(id)),
  ];
  await (undoable ? holdQueued(tx, ...causes) : cancelQueued(tx, ...causes));
}

/** Returns the start of the latest offered date. */
export async function lastOfferedDate(tx: Database, submissionId: string): Promise<string | undefined> {
  const [last] = await tx
    .select({ startsAt: offeredDates.startsAt })
    .from(offeredDates)
    .where(and(eq(offeredDates.submissionId, submissionId), eq(offeredDates.status, 'OFFERED')))
    .orderBy(desc(offeredDates.startsAt))
    .limit(1);
  return last?.startsAt;
}

/**
 * Offers the dates of the latest proposal again, except those that the artist has cancelled or moved an appointment
 * away from. After a no-show, only single dates (`offerDate`) are offered again. With `withdrawnAt`, also releases the
 * emails held back since then.
 */
export async function offerAgain(tx: Database, submissionId: string, withdrawnAt?: Instant): Promise<void> {
  const proposal = await newestProposal(tx, submissionId);
  if (!proposal) return;
  const { id, offeredDateId, cancelReason, cancelledAt, startsAt, endsAt } = calendarEntries;
  const isCalledOff = eq(cancelReason, 'ARTIST');
  const cameToNothing = and(
    eq(offeredDateId, offeredDates.id),
    or(isCalledOff, ne(startsAt, offeredDates.startsAt)),
  );
  // Single dates may have been offered after the cancellation.
  const calledOffSince = and(
    eq(offeredDates.fromGap, false),
    eq(calendarEntries.submissionId, submissionId),
    isCalledOff,
    gt(cancelledAt, proposal.sentAt),
  );
  // The cancelled appointment may have been moved to the time of another offered date.
  const stoodThere = and(
    calledOffSince,
    gt(offeredDates.endsAt, startsAt),
    gt(endsAt, offeredDates.startsAt),
  );
  // After a no-show, the client only gets another date if the artist offers one.
  const stayedAway = and(calledOffSince, isNoShow);
  const calledOff = tx
    .select({ id })
    .from(calendarEntries)
    .where(or(cameToNothing, stoodThere, stayedAway));
  const offered = await tx
    .update(offeredDates)
    .set({ status: 'OFFERED' })
    .where(
      and(eq(offeredDates.proposalId, proposal.id), ne(offeredDates.status, 'OFFERED'), notExists(calledOff)),
    )
    .returning({ id: offeredDates.id });
  if (!withdrawnAt) return;
  await releaseQueued(tx, withdrawnAt, ...offered.map(({ id }) => offerCause(id)));
}
