/** The artist offers dates: with a price in a proposal, or a single one from a gap in the calendar. */
import { isDeepStrictEqual } from 'node:util';
import { and, asc, eq, sql } from 'drizzle-orm';
import type { ProposalBody, ProposalSlot } from '../../contract/requests.ts';
import { clashes } from '../calendar/availability.ts';
import { DAY, endOf, fromNow, instantOf, isPast } from '../clock.ts';
import type { Database } from '../database/connect.ts';
import { artistSettings } from '../database/schema/artists.ts';
import { offeredDates, proposals, submissions, threadItems } from '../database/schema/projects.ts';
import { Refusal } from '../errors.ts';
import { dropWaiting } from '../outbox/enqueue.ts';
import { forClient, lockExchange, lockPerson, requestOf, tellClient, type Owner } from './exchange.ts';
import { keepDesign, shortenHold } from './flash-holds.ts';
import { lastOfferedDate, newestProposal, withdrawDates } from './offered-dates.ts';
import type { ProposalRow } from './readings.ts';
import { canMove, checkMove, READINGS } from './stages.ts';
import { addToThread } from './thread-items.ts';

const FURTHEST = 366 * DAY;

export async function propose(
  db: Database,
  artist: Owner,
  id: string,
  proposal: ProposalBody,
): Promise<void> {
  const { slots, priceCents, estimatedHours, sessions } = proposal;
  checkSlots(slots);
  const note = proposal.note || null;
  await db.transaction(async (tx) => {
    const exchange = await lockExchange(tx, requestOf(artist.id, id));
    checkMove('propose', exchange.stage);
    const terms = await termsOf(tx, artist.id, priceCents);
    const offer = { priceCents, estimatedHours, sessions, note, ...terms };
    // Sent again after a lost answer, it would reach the client twice.
    if (!exchange.submission.changeRequestedAt && (await isOnOffer(tx, id, offer, slots))) return;
    await lockPerson(tx, artist.userId);
    for (const [slotIndex, { startsAt, durationMin }] of slots.entries()) {
      const planned = { personId: artist.userId, startsAt, endsAt: endOf(startsAt, durationMin) };
      const [conflict] = await clashes(tx, planned);
      if (conflict) throw new Refusal('BOOKING_CONFLICT', { conflict, slotIndex });
    }

    await withdrawDates(tx, [id]);
    const [{ proposalId }] = await tx
      .insert(proposals)
      .values({ submissionId: id, sentAt: fromNow(), ...offer })
      .returning({ proposalId: proposals.id });
    const dates = await tx
      .insert(offeredDates)
      .values(
        slots.map(({ startsAt, durationMin }) => {
          return { proposalId, submissionId: id, startsAt, endsAt: endOf(startsAt, durationMin) };
        }),
      )
      .returning();
    await tx
      .update(submissions)
      .set({ state: 'QUOTED', respondedAt: fromNow(), changeRequestedAt: null })
      .where(eq(submissions.id, id));
    await keepDesign(tx, exchange, slots[slots.length - 1].startsAt);
    await addToThread(tx, id, {
      side: 'ARTIST',
      kind: 'PROPOSAL_SENT',
      data: { quoteCents: priceCents, estimatedHours, sessions },
    });
    const starts = dates.map(({ startsAt }) => startsAt);
    const data = { ...forClient(exchange), priceCents, dates: starts, note };
    await tellClient(tx, exchange, { template: 'proposal', data });
  });
}

function checkSlots(slots: readonly ProposalSlot[]): void {
  const starts = slots.map(({ startsAt }) => Date.parse(startsAt));
  if (starts.some((start, index) => index > 0 && start <= starts[index - 1])) throw new Refusal('INVALID');
  if (starts[0] <= Date.now()) throw new Refusal('IN_THE_PAST');
  if (starts[starts.length - 1] > Date.now() + FURTHEST) throw new Refusal('INVALID');
}

/** The client has exactly this before them: the same offer with the same dates. */
async function isOnOffer(
  tx: Database,
  submissionId: string,
  offer: Partial<ProposalRow>,
  slots: readonly ProposalSlot[],
): Promise<boolean> {
  const newest = await newestProposal(tx, submissionId);
  if (!newest || !isDeepStrictEqual({ ...newest, ...offer }, newest)) return false;
  const dates = await tx
    .select({ startsAt: offeredDates.startsAt, endsAt: offeredDates.endsAt })
    .from(offeredDates)
    .where(and(eq(offeredDates.submissionId, submissionId), eq(offeredDates.status, 'OFFERED')))
    .orderBy(asc(offeredDates.startsAt));
  const wanted = slots.map(({ startsAt, durationMin }) => ({
    startsAt: instantOf(startsAt),
    endsAt: endOf(startsAt, durationMin),
  }));
  return isDeepStrictEqual(dates, wanted);
}

/** What the artist asks for today. A proposal keeps it, whatever the settings say later. */
async function termsOf(tx: Database, artistId: string, priceCents = Infinity) {
  const [{ paymentLink, depositCents, ...terms }] = await tx
    .select({
      depositCents: artistSettings.depositCents,
      depositDueHours: artistSettings.depositDueHours,
      releaseUnpaid: artistSettings.releaseUnpaidSlot,
      paymentLink: artistSettings.paymentLink,
      paymentMethods: artistSettings.paymentMethods,
      paymentNote: artistSettings.paymentNote,
      cancellationHours: artistSettings.cancellationHours,
    })
    .from(artistSettings)
    .where(eq(artistSettings.artistId, artistId));
  // Clients open it: anything but a web address could run in their session.
  const link = paymentLink && /^https?:\/\//i.test(paymentLink) ? paymentLink : null;
  return { ...terms, depositCents: Math.min(depositCents, priceCents), paymentLink: link };
}

/** Carries the dates that are offered before any price. */
async function proposeWithoutPrice(
  tx: Database,
  artistId: string,
  submissionId: string,
): Promise<ProposalRow> {
  const terms = await termsOf(tx, artistId);
  const [proposal] = await tx
    .insert(proposals)
    .values({ submissionId, sentAt: fromNow(), ...terms })
    .returning();
  return proposal;
}

const offerCause = (dateId: string) => `offer:${dateId}`;

/** Offers one date more. Answers its id, also when it is offered already. */
export function offerDate(db: Database, artist: Owner, id: string, slot: ProposalSlot): Promise<string> {
  const { startsAt } = slot;
  const endsAt = endOf(startsAt, slot.durationMin);
  return db.transaction(async (tx) => {
    const exchange = await lockExchange(tx, requestOf(artist.id, id));
    if (!canMove('offerDate', exchange.stage) || isPast(startsAt)) throw new Refusal('SLOT_TAKEN');
    const { submissionId, status, startsAt: start } = offeredDates;
    const [known] = await tx
      .select({ id: offeredDates.id })
      .from(offeredDates)
      .where(and(eq(submissionId, id), eq(status, 'OFFERED'), eq(start, startsAt)));
    if (known) return known.id;
    await lockPerson(tx, artist.userId);
    const inTheWay = await clashes(tx, { personId: artist.userId, startsAt, endsAt });
    if (inTheWay.length) throw new Refusal('SLOT_TAKEN');

    const proposal = (await newestProposal(tx, id)) ?? (await proposeWithoutPrice(tx, artist.id, id));
    const previousState = exchange.submission.state;
    const [date] = await tx
      .insert(offeredDates)
      .values({ proposalId: proposal.id, submissionId: id, startsAt, endsAt, fromGap: true, previousState })
      .returning();
    await tx
      .update(submissions)
      .set({ state: 'QUOTED', respondedAt: fromNow() })
      .where(eq(submissions.id, id));
    await keepDesign(tx, exchange, startsAt);
    const data = { slot: { startsAt: date.startsAt } };
    await addToThread(tx, id, { side: 'ARTIST', kind: 'SLOT_OFFERED', data });
    await tellClient(tx, exchange, {
      template: 'proposal',
      data: { ...forClient(exchange), priceCents: proposal.priceCents, dates: [date.startsAt], note: null },
      cause: offerCause(date.id),
    });
    return date.id;
  });
}

/** Takes a date from a gap back, as if it had never been offered. One that is gone already is fine. */
export function takeDateBack(db: Database, artist: Owner, id: string, dateId: string): Promise<void> {
  return db.transaction(async (tx) => {
    const { stage } = await lockExchange(tx, requestOf(artist.id, id));
    const ofRequest = and(eq(offeredDates.submissionId, id), eq(offeredDates.fromGap, true));
    const [date] = await tx
      .select()
      .from(offeredDates)
      .where(and(ofRequest, eq(offeredDates.id, dateId)));
    if (!date) return;
    if (date.status === 'CHOSEN') throw new Refusal('DATE_CHOSEN');
    if (READINGS[stage].closed) throw new Refusal('STATE_CHANGED');

    await tx.delete(offeredDates).where(eq(offeredDates.id, dateId));
    await dropWaiting(tx, offerCause(dateId));
    await tx
      .delete(threadItems)
      .where(
        and(
          eq(threadItems.submissionId, id),
          eq(threadItems.kind, 'SLOT_OFFERED'),
          sql`${threadItems.data} #>> '{slot,startsAt}' = ${date.startsAt}`,
        ),
      );
    // A proposal that came later keeps the request where it is.
    const isNewest = (await newestProposal(tx, id))?.id === date.proposalId;
    if (isNewest && date.previousState !== 'QUOTED') {
      // The first of several such dates knows where the request was before all of them.
      const [next] = await tx
        .select({ id: offeredDates.id })
        .from(offeredDates)
        .where(and(ofRequest, eq(offeredDates.status, 'OFFERED')))
        .orderBy(asc(offeredDates.startsAt))
        .limit(1);
      const { previousState } = date;
      if (next) await tx.update(offeredDates).set({ previousState }).where(eq(offeredDates.id, next.id));
      else {
        await tx
          .update(submissions)
          .set({ state: previousState ?? 'NEW' })
          .where(and(eq(submissions.id, id), eq(submissions.state, 'QUOTED')));
      }
    }
    await dropEmptyProposal(tx, date.proposalId);
    await shortenHold(tx, id, await lastOfferedDate(tx, id));
  });
}

/** A proposal that only carried dates from gaps means nothing without them. */
async function dropEmptyProposal(tx: Database, proposalId: string): Promise<void> {
  const dates = tx.select().from(offeredDates).where(eq(offeredDates.proposalId, proposalId));
  await tx
    .delete(proposals)
    .where(and(eq(proposals.id, proposalId), sql`${proposals.priceCents} IS NULL`, sql`NOT EXISTS ${dates}`));
}
