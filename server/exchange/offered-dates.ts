/**
 * Dates that an artist offers to a client. They hold no time: whether one is still free is read from the
 * artist's calendar each time, so nobody who changes a calendar has to know who was promised what.
 */
import { and, desc, eq, getTableColumns, gt, inArray, ne, notExists, or, sql, type SQL } from 'drizzle-orm';
import type { Instant } from '../../contract/shared.ts';
import { isPast } from '../base/clock.ts';
import { stillFree } from '../calendar/availability.ts';
import type { Database } from '../database/connect.ts';
import { isAnyOf } from '../database/is-any-of.ts';
import { artists } from '../database/schema/artists.ts';
import { calendarEntries } from '../database/schema/calendar.ts';
import { offeredDates, proposals, submissions, threadItems } from '../database/schema/projects.ts';
import { dropWaiting, forgetTold, setAside, takeUp } from '../outbox/enqueue.ts';
import { offerCause } from './undo.ts';

export type ProposalRow = typeof proposals.$inferSelect;
type OfferedDateRow = typeof offeredDates.$inferSelect;

export interface OfferedDate extends Omit<OfferedDateRow, 'status'> {
  readonly status: OfferedDateRow['status'] | 'TAKEN';
}

/**
 * All dates of these requests in their order, as they stand now: one that has passed is no longer on offer, and
 * somebody else may have taken the time.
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

/** Only those that the clients can choose: of a busy artist's requests a few, while most have passed. */
export async function choosableDates(
  db: Database,
  submissionIds: readonly string[],
): Promise<OfferedDateRow[]> {
  const { submissionId, status, startsAt } = offeredDates;
  const isOpen = and(isAnyOf(submissionId, submissionIds), eq(status, 'OFFERED'), gt(startsAt, sql`now()`));
  return [...(await stillFree(db, await storedDates(db, isOpen)))];
}

function storedDates(db: Database, which: SQL | undefined) {
  return db
    .select({ ...getTableColumns(offeredDates), personId: artists.userId })
    .from(offeredDates)
    .innerJoin(submissions, eq(submissions.id, offeredDates.submissionId))
    .innerJoin(artists, eq(artists.id, submissions.artistId))
    .where(which)
    .orderBy(offeredDates.startsAt);
}

export async function newestProposal(tx: Database, submissionId: string): Promise<ProposalRow | undefined> {
  const [newest] = await tx
    .select()
    .from(proposals)
    .where(eq(proposals.submissionId, submissionId))
    .orderBy(desc(proposals.sentAt))
    .limit(1);
  return newest;
}

/** The newest proposal of each of these requests that has one. */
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

/** Whether more sessions are planned than these, which have a date. */
export const plansMore = (proposal: ProposalRow | null | undefined, dated: number): boolean =>
  dated < (proposal?.sessions ?? 1);

/** When the artist last asked or proposed something, for a request whose later answer was taken back. */
export const lastAnswerAt = sql`greatest(${submissions.askedAt}, (
  SELECT max(${proposals.sentAt}) FROM ${proposals} WHERE ${proposals.submissionId} = ${submissions.id}))`;

/** When the client last asked for another proposal, for a request whose answer to that was taken back. */
export const openWish = sql`(
  SELECT CASE ${threadItems.kind} WHEN 'CHANGE_REQUESTED' THEN ${threadItems.createdAt} END FROM ${threadItems}
  WHERE ${threadItems.submissionId} = ${submissions.id}
    AND ${threadItems.kind} IN ('CHANGE_REQUESTED', 'PROPOSAL_SENT', 'SLOT_OFFERED', 'DATE_CHOSEN', 'DECLINED', 'PASSED')
  ORDER BY ${threadItems.seq} DESC LIMIT 1)`;

/** Of mails that ask the client for something: a detail, or to choose one of the dates on offer. */
export const askingCause = (submissionId: string) => `dates ${submissionId}`;

/** Of the one reminder of a proposal. */
export const reminderKey = (proposalId: string) => `proposal:${proposalId}`;

/** Whoever has lost the date that they chose has to choose once more, also among what they were reminded of before. */
export async function remindAnew(tx: Database, projectId: string): Promise<void> {
  const open = await tx
    .select({ id: proposals.id })
    .from(proposals)
    .innerJoin(submissions, eq(submissions.id, proposals.submissionId))
    .where(eq(submissions.projectId, projectId));
  await forgetTold(
    tx,
    open.map(({ id }) => reminderKey(id)),
  );
}

/** Takes back what the client was to be asked, too, or holds them back while an undo may offer them again. */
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
  const causes = [...submissionIds.map(askingCause), ...withdrawn.map(({ id }) => offerCause(id))];
  await (undoable ? setAside(tx, ...causes) : dropWaiting(tx, ...causes));
}

/** Start of the latest date on offer. */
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
 * Offers the dates of the last proposal once more, but none that the artist has already called off, or moved an
 * appointment away from, and none to a client who didn't come. What was to be mailed of a single one when it was
 * withdrawn leaves after all.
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
  // Single ones may have been offered since.
  const calledOffSince = and(
    eq(offeredDates.fromGap, false),
    eq(calendarEntries.submissionId, submissionId),
    isCalledOff,
    gt(cancelledAt, proposal.sentAt),
  );
  // An appointment may have been moved to the time of another of them.
  const stoodThere = and(
    calledOffSince,
    gt(offeredDates.endsAt, startsAt),
    gt(endsAt, offeredDates.startsAt),
  );
  // Whoever didn't come gets another date from the artist alone.
  const stayedAway = and(calledOffSince, gt(cancelledAt, startsAt));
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
  await takeUp(tx, withdrawnAt, ...offered.map(({ id }) => offerCause(id)));
}
