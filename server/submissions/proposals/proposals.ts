/** Proposals: the artist offers a price, and up to three dates for the first session. */
import { isDeepStrictEqual } from 'node:util';
import { and, asc, eq } from 'drizzle-orm';
import { MANUAL_HORIZON_DAYS } from '../../../contract/limits.ts';
import type { ProposalBody, ProposalSlot } from '../../../contract/requests.ts';
import { DAY, addMinutes, instantOf, isoNow } from '../../base/clock.ts';
import { HttpError } from '../../base/errors.ts';
import { clashes } from '../../calendar/availability.ts';
import { lockCalendar } from '../../calendar/calendar-writes.ts';
import type { Database } from '../../database/connect.ts';
import { offeredDates, proposals, submissions } from '../../database/schema/projects.ts';
import { citiesOf } from '../../workplaces/workplace.ts';
import { readDeposit } from '../deposits.ts';
import { keepDesign, shortenHold } from '../flash-holds.ts';
import {
  lockSubmission,
  tellClient,
  whereRequest,
  type LockedSubmission,
  type Owner,
} from '../locked-submission.ts';
import { askingCause, newestProposal, withdrawDates, type ProposalRow } from '../offered-dates.ts';
import { checkMove } from '../stages.ts';
import { termsOf } from '../terms.ts';
import { addToThread } from '../thread-items.ts';

export async function propose(
  db: Database,
  artist: Owner,
  id: string,
  {
    from,
    slots,
    priceCents: typedCents,
    estimatedHours,
    sessions,
    note: typed,
    withoutDeposit,
  }: ProposalBody,
): Promise<void> {
  checkOrder(slots);
  const note = typed || null;
  // Prices are whole euros everywhere, but older versions of the phone app still send cents.
  const priceCents = Math.round(typedCents / 100) * 100;
  await db.transaction(async (tx) => {
    const locked = await lockSubmission(tx, whereRequest(artist.id, id));
    checkMove('propose', locked.submission.state);
    await lockCalendar(tx, artist.userId);
    await refuseTaken(tx, artist.userId, slots);
    const offer = {
      priceCents,
      estimatedHours,
      sessions,
      note,
      ...(await termsOf(tx, artist.id, priceCents)),
      ...(withoutDeposit && { depositCents: 0 }),
    };
    const newest = await newestProposal(tx, id);
    // A retry after a lost response must not send the proposal twice.
    const isRepeated = newest && !locked.submission.changeRequestedAt;
    if (isRepeated && (await isOnOffer(tx, newest, offer, slots))) return;
    // Don't silently replace a newer proposal that was sent from another device.
    if (from !== undefined && from !== (newest?.sentAt ?? null)) throw new HttpError('STATE_CHANGED');

    const dates = await store(tx, locked, offer, slots);
    await shortenHold(tx, id);
    await keepDesign(tx, locked, dates[dates.length - 1].startsAt);
    const data = { quoteCents: priceCents, estimatedHours, sessions };
    // The form is prefilled with the last note. Don't repeat it in the conversation.
    const text = note === newest?.note ? null : note;
    await addToThread(tx, id, { side: 'ARTIST', kind: 'PROPOSAL_SENT', text, data });
    const mail = { ...(await offerMailData(tx, locked, offer, dates)), note };
    await tellClient(tx, locked, { template: 'proposal', data: mail, cause: askingCause(id) });
  });
}

/** Data of the email about offered dates. Names no deposit to clients who have paid one. */
export async function offerMailData(
  tx: Database,
  locked: LockedSubmission,
  { priceCents, depositCents }: Pick<ProposalRow, 'priceCents' | 'depositCents'>,
  dates: readonly Pick<typeof offeredDates.$inferSelect, 'startsAt' | 'city'>[],
) {
  const { paidCents, unconfirmedCents } = await readDeposit(tx, locked.submission.id);
  return {
    priceCents,
    depositCents: paidCents ? 0 : depositCents,
    mayBePaid: unconfirmedCents > 0,
    dates: dates.map(({ startsAt }) => startsAt),
    cities: dates.map(({ city }) => city),
  };
}

/** Includes the whole last day. */
const FURTHEST = (MANUAL_HORIZON_DAYS + 1) * DAY;

function checkOrder(slots: readonly ProposalSlot[]): void {
  const starts = slots.map(({ startsAt }) => Date.parse(startsAt));
  if (starts.some((start, index) => index > 0 && start <= starts[index - 1])) throw new HttpError('INVALID');
  if (starts[0] <= Date.now()) throw new HttpError('IN_THE_PAST');
  if (starts[starts.length - 1] > Date.now() + FURTHEST) throw new HttpError('INVALID');
}

/** Throws if any of the dates is no longer free. */
async function refuseTaken(tx: Database, personId: string, slots: readonly ProposalSlot[]): Promise<void> {
  for (const [slotIndex, slot] of slots.entries()) {
    const [conflict] = await clashes(tx, { personId, ...timeOf(slot) });
    if (conflict) throw new HttpError('BOOKING_CONFLICT', { conflict, slotIndex });
  }
}

/** Start and end, in the format in which the database returns them. */
const timeOf = ({ startsAt, durationMin }: ProposalSlot) => ({
  startsAt: instantOf(startsAt),
  endsAt: addMinutes(startsAt, durationMin),
});

type Offer = Omit<ProposalRow, 'id' | 'submissionId' | 'sentAt'>;

/** Whether the client already has the same offer with the same dates. */
async function isOnOffer(
  tx: Database,
  newest: ProposalRow,
  offer: Offer,
  slots: readonly ProposalSlot[],
): Promise<boolean> {
  if (!isDeepStrictEqual({ ...newest, ...offer }, newest)) return false;
  const dates = await tx
    .select({ startsAt: offeredDates.startsAt, endsAt: offeredDates.endsAt })
    .from(offeredDates)
    .where(and(eq(offeredDates.submissionId, newest.submissionId), eq(offeredDates.status, 'OFFERED')))
    .orderBy(asc(offeredDates.startsAt));
  return isDeepStrictEqual(dates, slots.map(timeOf));
}

/** Stores the offer, replacing earlier ones. Returns its dates. */
async function store(
  tx: Database,
  { submission: { id: submissionId }, artist }: LockedSubmission,
  offer: Offer,
  slots: readonly ProposalSlot[],
) {
  await withdrawDates(tx, [submissionId]);
  const sentAt = isoNow();
  const [{ proposalId }] = await tx
    .insert(proposals)
    .values({ ...offer, submissionId, sentAt })
    .returning({ proposalId: proposals.id });
  const times = slots.map(timeOf);
  const sessions = times.map(({ startsAt }) => ({ personId: artist.userId, submissionId, startsAt }));
  const cities = await citiesOf(tx, sessions);
  const dates = times.map((time, index) => ({ ...time, proposalId, submissionId, city: cities[index] }));
  await tx.insert(offeredDates).values(dates);
  await tx
    .update(submissions)
    .set({ state: 'QUOTED', respondedAt: sentAt, changeRequestedAt: null })
    .where(eq(submissions.id, submissionId));
  return dates;
}
