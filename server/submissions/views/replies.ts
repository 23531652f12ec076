import { and, eq, inArray, ne } from 'drizzle-orm';
import type { Deposit, Place, Proposal, Reply, ReplyState } from '../../../contract/projects.ts';
import { DAY, isPast } from '../../base/clock.ts';
import { isOver, mustMove, type EntryRow } from '../../calendar/entries.ts';
import type { Database } from '../../database/connect.ts';
import { keptReplies, submissions } from '../../database/schema/projects.ts';
import { publicImageUrl } from '../../media/images.ts';
import { isSameCity, resolvePlaces, workplacesOf } from '../../workplaces/workplace.ts';
import { dateLostAt, deadlineOf, isDepositDue, type RequestDeposit } from '../deposits.ts';
import { plansMore } from '../offered-dates.ts';
import { STAGE_VIEWS } from '../stages.ts';
import type { WhereToPay } from '../terms.ts';
import { readHandOvers } from './hand-overs.ts';
import { readSubmissions, type SubmissionDetails } from './submission-details.ts';
import { countUnread } from './unread.ts';

/**
 * Returns the replies to each project, in the order in which the artists received it. Includes the saved replies of
 * deleted requests.
 */
export async function repliesOf(db: Database, projectIds: readonly string[]): Promise<Map<string, Reply[]>> {
  if (!projectIds.length) return new Map();
  // If a request was passed on, the colleague's reply is shown instead.
  const listed = and(inArray(submissions.projectId, [...projectIds]), ne(submissions.state, 'PASSED'));
  const allDetails = await readSubmissions(db, listed);
  const replies = await toReplies(db, allDetails);
  const { projectId, reply } = keptReplies;
  const kept = await db
    .select({ projectId, reply })
    .from(keptReplies)
    .where(inArray(projectId, [...projectIds]));
  // If the artist has received the project again, the new reply replaces the saved one.
  const isLive = ({ projectId, reply }: (typeof kept)[number]) =>
    allDetails.some(
      ({ submission, artist }) => submission.projectId === projectId && artist.slug === reply.artist.slug,
    );
  const all = [
    ...replies.map((reply, index) => ({ reply, projectId: allDetails[index].submission.projectId })),
    ...kept.filter((each) => !isLive(each)),
  ].sort((one, other) => Date.parse(one.reply.sentAt) - Date.parse(other.reply.sentAt));
  const ofProjects = Map.groupBy(all, (each) => each.projectId);
  return new Map([...ofProjects].map(([id, each]) => [id, each.map((one) => one.reply)]));
}

export async function readReply(db: Database, submissionId: string): Promise<Reply> {
  const allDetails = await readSubmissions(db, eq(submissions.id, submissionId));
  const [reply] = await toReplies(db, allDetails);
  return reply;
}

export async function toReplies(db: Database, allDetails: readonly SubmissionDetails[]): Promise<Reply[]> {
  const placeOf = await readPlaces(db, allDetails);
  const handOvers = await readHandOvers(
    db,
    allDetails.filter(({ submission }) => submission.passedFrom).map(({ submission }) => submission.id),
  );
  const unread = await countUnread(
    db,
    'CLIENT',
    inArray(
      submissions.id,
      allDetails.map(({ submission }) => submission.id),
    ),
  );
  return allDetails.map((details) => {
    const { submission, artist, bookings } = details;
    const { held } = details.deposit;
    const sender = handOvers.get(submission.id)?.fromName;
    const booking = appointmentOf(bookings);
    const appointment = booking && toAppointment(booking, placeOf(booking), details);
    return {
      submissionId: submission.id,
      state: replyState(details, booking, appointment),
      sentAt: submission.receivedAt,
      isLate: details.isLate,
      artist: {
        slug: artist.slug,
        displayName: artist.displayName,
        photoUrl: publicImageUrl(artist.logoUrl),
        studioName: artist.studioName,
        city: artist.city,
        respondsInDays: details.respondsInDays,
        hasPage: artist.published,
      },
      passedFrom: sender ? { displayName: sender } : null,
      infoRequest: submission.question === null ? null : { text: submission.question },
      proposal: toProposal(details, placeOf),
      changeRequestedAt: submission.changeRequestedAt,
      appointment,
      decline:
        submission.state === 'DECLINED'
          ? { reason: submission.declineReason, note: submission.declineNote, studio: submission.declinedBy }
          : null,
      suggestAlternatives: submission.suggestAlternatives,
      // An appointment shows its paid deposit itself.
      held: held?.isPaid && bookings.length ? undefined : held,
      unread: unread.get(submission.id) ?? 0,
      cancelled: toCancelled(details),
    };
  });
}

/** Returns the last cancelled appointment, unless the request has one that wasn't cancelled, or a newer proposal. */
function toCancelled({ bookings, cancelled, proposal }: SubmissionDetails): Reply['cancelled'] {
  if (bookings.length || !cancelled?.cancelledAt) return undefined;
  if (proposal && proposal.sentAt >= cancelled.cancelledAt) return undefined;
  return { startsAt: cancelled.startsAt, isLate: cancelled.cancelReason === 'DEPOSIT_EXPIRED' };
}

/**
 * An appointment that is unconfirmed or has to be moved determines the state of the reply, even after earlier sessions.
 */
function replyState(
  { stage, bookings, proposal }: SubmissionDetails,
  booking: EntryRow | null,
  appointment: Reply['appointment'],
): ReplyState {
  if (booking && (booking.status === 'PENDING' || mustMove(booking)))
    return appointment?.deposit?.state === 'DUE' ? 'DATE_CHOSEN' : 'TO_CONFIRM';
  const mayFollow = isOpenEnded(proposal) || plansMore(proposal, bookings.length);
  return stage === 'DONE' && mayFollow ? 'BOOKED' : (STAGE_VIEWS[stage].reply ?? 'WAITING');
}

/** The value 3 means "3 or more", so nobody knows which session is the last. */
const isOpenEnded = (proposal: SubmissionDetails['proposal']) => proposal?.sessions === 3;

/**
 * The appointment to show: one with a deposit due, because payment details appear nowhere else; otherwise the next one;
 * otherwise the last one.
 */
export function appointmentOf(bookings: readonly EntryRow[]): EntryRow | null {
  return bookings.find(isDepositDue) ?? bookings.find((entry) => !isOver(entry)) ?? bookings.at(-1) ?? null;
}

/** Loads the places of the displayed appointments and of the offered dates. */
async function readPlaces(db: Database, allDetails: readonly SubmissionDetails[]) {
  const booked = allDetails.flatMap(({ bookings }) => appointmentOf(bookings) ?? []);
  const offered = allDetails.flatMap(({ artist, dates }) =>
    dates
      .filter(({ status }) => status === 'OFFERED')
      .map(({ id, startsAt, submissionId }) => ({ id, startsAt, submissionId, personId: artist.userId })),
  );
  const workplaces = await workplacesOf(db, [...booked, ...(await resolvePlaces(db, offered))]);
  const places = new Map([...booked, ...offered].map(({ id }, index) => [id, workplaces[index]]));
  return ({ id }: { id: string }) => places.get(id) ?? null;
}

function toProposal(
  { proposal, dates, deposit, whereToPay }: SubmissionDetails,
  placeOf: (date: { id: string }) => Place | null,
): Proposal | null {
  if (!proposal) return null;
  const slots = dates.map((date) => {
    const { id, status, startsAt, endsAt, city } = date;
    const place = placeOf(date);
    const cityBefore = city && place?.city && !isSameCity(city, place.city) ? city : undefined;
    return { id, status, startsAt, endsAt, place, cityBefore };
  });
  return {
    quoteCents: proposal.priceCents,
    estimatedHours: proposal.estimatedHours,
    sessions: proposal.sessions,
    note: proposal.note,
    sentAt: proposal.sentAt,
    slotCount: slots.filter(({ status }) => status === 'OFFERED').length,
    slots,
    deposit:
      proposal.depositCents && !deposit.paidCents
        ? {
            ...whereToPay,
            amountCents: proposal.depositCents,
            // The client may have paid already. Leave out the link, to avoid a second payment by accident.
            paymentLink: deposit.unconfirmedCents ? null : whereToPay.paymentLink,
          }
        : null,
    cancellationHours: proposal.cancellationHours,
  };
}

/**
 * Leaves out the deposit and the balance from a day after the last planned session, because the balance is paid there.
 * A touch-up that follows doesn't bring them back. A deposit that is still due stays visible.
 */
function toAppointment(
  entry: EntryRow,
  place: Place | null,
  { bookings, proposal, deposit, whereToPay }: SubmissionDetails,
): NonNullable<Reply['appointment']> {
  const settled = bookings.filter((each) => isPast(each.endsAt, DAY) && !mustMove(each)).length;
  const isOpen =
    plansMore(proposal, settled) ||
    (isOpenEnded(proposal) && !isPast(entry.endsAt, DAY)) ||
    isDepositDue(entry);
  return {
    startsAt: entry.startsAt,
    endsAt: entry.endsAt,
    place,
    deposit: isOpen ? toDeposit(entry, whereToPay, deposit) : null,
    ...(!isOpen && !isOver(entry) && { isExtra: true }),
  };
}

/** An appointment's deposit as its client sees it, due or paid. */
export function toDeposit(
  entry: EntryRow,
  whereToPay: WhereToPay,
  { paidCents, unconfirmedCents, isAnew }: RequestDeposit,
): Deposit | null {
  const { priceCents } = entry;
  const amountCents = paidCents || (isDepositDue(entry) ? entry.depositCents : 0);
  if (!amountCents) return null;
  const remainingCents = priceCents === null ? null : Math.max(0, priceCents - amountCents);
  const shown = { ...whereToPay, amountCents, remainingCents };
  if (paidCents) return { ...shown, state: 'PAID_VERIFIED', dueAt: null, paymentLink: null };
  return {
    ...shown,
    state: 'DUE',
    dueAt: deadlineOf(entry),
    released: dateLostAt(entry) !== undefined,
    // Payment pages don't notify us, and the artist may not have confirmed the deposit for an earlier date.
    mayBePaid: (whereToPay.paymentLink !== null && !isAnew) || unconfirmedCents > 0 || undefined,
  };
}
