/** Single dates that an artist offers to fill a gap in the calendar, even before naming a price. */
import { and, asc, eq, sql } from 'drizzle-orm';
import type { ProposalSlot } from '../../../contract/requests.ts';
import { addMinutes, isPast, isoNow } from '../../base/clock.ts';
import { HttpError } from '../../base/errors.ts';
import { clashes } from '../../calendar/availability.ts';
import { lockCalendar } from '../../calendar/calendar-writes.ts';
import type { Database } from '../../database/connect.ts';
import { offeredDates, proposals, submissions, threadItems } from '../../database/schema/projects.ts';
import { cancelQueued, holdQueued, releaseQueued } from '../../outbox/enqueue.ts';
import { citiesOf } from '../../workplaces/workplace.ts';
import { keepDesign, shortenHold } from '../flash-holds.ts';
import { lockSubmission, tellClient, whereRequest, type Owner } from '../locked-submission.ts';
import {
  lastAnswerAt,
  lastOfferedDate,
  newestProposal,
  pendingChangeAt,
  type ProposalRow,
} from '../offered-dates.ts';
import { canMove, CLOSED_STATES } from '../stages.ts';
import { termsOf } from '../terms.ts';
import { addToThread } from '../thread-items.ts';
import { changeCause, offerCause, undoableOffer } from '../undo.ts';
import { offerMailData } from './proposals.ts';

/** Offers an additional date. Returns its id, even if it was already offered. */
export function offerDate(db: Database, artist: Owner, id: string, slot: ProposalSlot): Promise<string> {
  const { startsAt } = slot;
  const endsAt = addMinutes(startsAt, slot.durationMin);
  return db.transaction(async (tx) => {
    const locked = await lockSubmission(tx, whereRequest(artist.id, id));
    if (!canMove('offerDate', locked.submission.state) || isPast(startsAt)) throw new HttpError('SLOT_TAKEN');
    await lockCalendar(tx, artist.userId);
    const inTheWay = await clashes(tx, { personId: artist.userId, startsAt, endsAt });
    if (inTheWay.length) throw new HttpError('SLOT_TAKEN');
    const { submissionId, status, startsAt: start } = offeredDates;
    const [known] = await tx
      .select({ id: offeredDates.id })
      .from(offeredDates)
      .where(and(eq(submissionId, id), eq(status, 'OFFERED'), eq(start, startsAt)));
    if (known) return known.id;

    const proposal = (await newestProposal(tx, id)) ?? (await proposeWithoutPrice(tx, artist.id, id));
    const previousState = locked.submission.state;
    const [city] = await citiesOf(tx, [{ personId: artist.userId, submissionId: id, startsAt }]);
    const offer = { proposalId: proposal.id, submissionId: id, startsAt, endsAt, city };
    const [date] = await tx
      .insert(offeredDates)
      .values({ ...offer, fromGap: true, previousState })
      .returning();
    await tx
      .update(submissions)
      .set({ state: 'QUOTED', respondedAt: isoNow(), changeRequestedAt: null })
      .where(eq(submissions.id, id));
    await holdQueued(tx, changeCause(id));
    await keepDesign(tx, locked, startsAt);
    const data = { slot: { startsAt: date.startsAt } };
    await addToThread(tx, id, { side: 'ARTIST', kind: 'SLOT_OFFERED', data });
    await tellClient(tx, locked, {
      template: 'proposal',
      data: { ...(await offerMailData(tx, locked, proposal, [date])), note: null },
      ...undoableOffer(date.id),
    });
    return date.id;
  });
}

/** Creates a proposal without a price, for the offered dates to belong to. */
async function proposeWithoutPrice(
  tx: Database,
  artistId: string,
  submissionId: string,
): Promise<ProposalRow> {
  const terms = await termsOf(tx, artistId);
  const [proposal] = await tx
    .insert(proposals)
    .values({ submissionId, sentAt: isoNow(), ...terms })
    .returning();
  return proposal;
}

/** Withdraws an offered date and every trace of the offer. Idempotent. */
export function takeDateBack(db: Database, artist: Owner, id: string, dateId: string): Promise<void> {
  return db.transaction(async (tx) => {
    const { submission } = await lockSubmission(tx, whereRequest(artist.id, id));
    const ofRequest = and(eq(offeredDates.submissionId, id), eq(offeredDates.fromGap, true));
    const [date] = await tx
      .select()
      .from(offeredDates)
      .where(and(ofRequest, eq(offeredDates.id, dateId)));
    if (!date) return;
    if (date.status === 'CHOSEN') throw new HttpError('DATE_CHOSEN');
    if (CLOSED_STATES.includes(submission.state)) throw new HttpError('STATE_CHANGED');
    // Already withdrawn. Keep the row: deleting it could delete the only proposal that the client has.
    if (date.status === 'WITHDRAWN') return;

    await tx.delete(offeredDates).where(eq(offeredDates.id, dateId));
    await cancelQueued(tx, offerCause(dateId));
    await tx
      .delete(threadItems)
      .where(
        and(
          eq(threadItems.submissionId, id),
          eq(threadItems.kind, 'SLOT_OFFERED'),
          sql`${threadItems.data} #>> '{slot,startsAt}' = ${date.startsAt}`,
        ),
      );
    // If there is a newer proposal, the request keeps its state.
    const isNewest = (await newestProposal(tx, id))?.id === date.proposalId;
    if (isNewest && date.previousState !== 'QUOTED') {
      // Let the next date store the state that the request had before the first of these dates.
      const [next] = await tx
        .select({ id: offeredDates.id })
        .from(offeredDates)
        .where(and(ofRequest, eq(offeredDates.status, 'OFFERED')))
        .orderBy(asc(offeredDates.startsAt))
        .limit(1);
      const { previousState } = date;
      if (next) await tx.update(offeredDates).set({ previousState }).where(eq(offeredDates.id, next.id));
      else {
        await cancelQueued(tx, changeCause(id));
        await tx
          .update(submissions)
          .set({ state: previousState ?? 'NEW' })
          .where(and(eq(submissions.id, id), eq(submissions.state, 'QUOTED')));
      }
    }
    await dropEmptyProposal(tx, date.proposalId);
    const [{ wishedAt }] = await tx
      .update(submissions)
      .set({ respondedAt: lastAnswerAt, changeRequestedAt: pendingChangeAt })
      .where(eq(submissions.id, id))
      .returning({ wishedAt: submissions.changeRequestedAt });
    if (wishedAt) await releaseQueued(tx, wishedAt, changeCause(id));
    await shortenHold(tx, id, await lastOfferedDate(tx, id));
  });
}

/** Deletes a proposal that has neither a price nor any dates left. */
async function dropEmptyProposal(tx: Database, proposalId: string): Promise<void> {
  const dates = tx.select().from(offeredDates).where(eq(offeredDates.proposalId, proposalId));
  await tx
    .delete(proposals)
    .where(and(eq(proposals.id, proposalId), sql`${proposals.priceCents} IS NULL`, sql`NOT EXISTS ${dates}`));
}
