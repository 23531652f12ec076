import { and, desc, eq, gt, inArray, lt, ne } from 'drizzle-orm';
import { clashes } from '../calendar/availability.ts';
import { isPast } from '../clock.ts';
import type { Database } from '../database/connect.ts';
import { openSlots } from '../database/schema/calendar.ts';
import { offeredDates, proposals, submissions } from '../database/schema/projects.ts';
import type { Exchange } from './exchange.ts';
import type { ProposalRow } from './readings.ts';

interface Time {
  readonly startsAt: string;
  readonly endsAt: string;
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

export async function withdrawDates(tx: Database, submissionIds: readonly string[]): Promise<void> {
  await tx
    .update(offeredDates)
    .set({ status: 'WITHDRAWN' })
    .where(and(inArray(offeredDates.submissionId, [...submissionIds]), eq(offeredDates.status, 'OFFERED')));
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

/** Offers the last proposal's dates once more, as far as they are still free. Needs the person's lock. */
export async function offerAgain(tx: Database, { submission, artist }: Exchange): Promise<void> {
  const proposal = await newestProposal(tx, submission.id);
  if (!proposal) return;
  const dates = await tx
    .select()
    .from(offeredDates)
    .where(and(eq(offeredDates.proposalId, proposal.id), ne(offeredDates.status, 'OFFERED')));
  for (const { id, startsAt, endsAt } of dates) {
    if (isPast(startsAt)) continue;
    if ((await clashes(tx, { personId: artist.userId, startsAt, endsAt })).length) continue;
    await tx.update(offeredDates).set({ status: 'OFFERED' }).where(eq(offeredDates.id, id));
  }
}

/**
 * Ends what was promised for a time that is now taken: dates offered to clients, and slots on the walk-in
 * board. Whoever writes an appointment or a block calls it in the same transaction.
 */
export async function clearPromises(
  tx: Database,
  artistId: string,
  { startsAt, endsAt }: Time,
): Promise<void> {
  const requests = tx
    .select({ id: submissions.id })
    .from(submissions)
    .where(eq(submissions.artistId, artistId));
  await tx
    .update(offeredDates)
    .set({ status: 'TAKEN' })
    .where(
      and(
        inArray(offeredDates.submissionId, requests),
        eq(offeredDates.status, 'OFFERED'),
        lt(offeredDates.startsAt, endsAt),
        gt(offeredDates.endsAt, startsAt),
      ),
    );
  await tx
    .update(openSlots)
    .set({ status: 'CLOSED' })
    .where(
      and(
        eq(openSlots.artistId, artistId),
        eq(openSlots.kind, 'SLOT'),
        eq(openSlots.status, 'OPEN'),
        lt(openSlots.startsAt, endsAt),
        gt(openSlots.endsAt, startsAt),
      ),
    );
}
