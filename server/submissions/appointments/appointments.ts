/** Creates, confirms, moves, completes and cancels appointments. */
import { and, eq, gt, isNotNull, isNull, sql } from 'drizzle-orm';
import type { RescheduleBody } from '../../../contract/calendar.ts';
import type { Instant } from '../../../contract/shared.ts';
import { toDateKey } from '../../../src/app/domain/dates/day-keys.ts';
import { ARCHIVE_REASONS } from '../../../src/app/domain/studios/studio-options.ts';
import type { ArtistRef } from '../../auth/person.ts';
import { addMinutes, HOUR, isoNow, isPast, MINUTE, minutesBetween } from '../../base/clock.ts';
import { HttpError } from '../../base/errors.ts';
import { hasBegun } from '../../calendar/availability.ts';
import { addAppointment, lockCalendar, moveEntry, refuseClash } from '../../calendar/calendar-writes.ts';
import { bookedClient } from '../../calendar/client-name.ts';
import {
  isLive,
  isLiveBooking,
  isNotCancelled,
  mustMove,
  type EntryRow,
  type NewEntry,
} from '../../calendar/entries.ts';
import { seatWaiting } from '../../calendar/seating.ts';
import { spanOf } from '../../calendar/spans.ts';
import type { Database } from '../../database/connect.ts';
import { users } from '../../database/schema/accounts.ts';
import { artists } from '../../database/schema/artists.ts';
import { calendarEntries } from '../../database/schema/calendar.ts';
import { offeredDates, submissions } from '../../database/schema/projects.ts';
import { enqueueMail } from '../../outbox/enqueue.ts';
import { agreedPlacesOf, asPlanned, formerPlace, resolvePlaces } from '../../workplaces/workplace.ts';
import { dateLostAt, deadlineOf, isDepositAwaited, leaveToArtist, readDeposit } from '../deposits.ts';
import { announceSale, releaseDesigns, sellDesign } from '../flash-holds.ts';
import { deletePhotos, giveUp } from '../lifecycle/giving-up.ts';
import { returnIfArtistLeft } from '../lifecycle/reassigning.ts';
import { archiveStudioRequest, reopenStudioRequest } from '../lifecycle/studio-requests.ts';
import {
  lockSubmission,
  tellArtist,
  whereRequest,
  type LockedSubmission,
  type Owner,
  type SubmissionRow,
} from '../locked-submission.ts';
import {
  newestProposal,
  offerAgain,
  remindAnew,
  sessionToContinue,
  withdrawDates,
  type ProposalRow,
} from '../offered-dates.ts';
import { CLOSED_STATES, OPEN_STATES } from '../stages.ts';
import { termsOf } from '../terms.ts';
import { addToThread } from '../thread-items.ts';
import {
  announceAppointment,
  announceCancellation,
  announceMoves,
  countFitting,
} from './appointment-mails.ts';
import { askDeskToNotify } from './desk-notices.ts';
import { markDepositPaid } from './received-deposits.ts';
import { seatAt } from './relocations.ts';

/**
 * The deposit fields of a new appointment. A deposit that was already paid for the request counts for this date too. If
 * the artist confirms the date right away, so does one that was late for an earlier date.
 */
async function depositFor(
  tx: Database,
  { id, state }: SubmissionRow,
  proposal: ProposalRow | undefined,
  isConfirmed: boolean,
) {
  // A further session needs no second deposit, and confirming it doesn't prove that the first deposit was paid.
  if (state === 'ACCEPTED') return { depositState: 'NONE' as const };
  const { paidCents, lateCents, unconfirmedCents } = await readDeposit(tx, id);
  const arrivedCents = paidCents || (isConfirmed ? lateCents : 0);
  if (arrivedCents) return { depositState: 'PAID_VERIFIED' as const, depositCents: arrivedCents };
  if (isConfirmed || !proposal?.depositCents) return { depositState: 'NONE' as const };
  const { depositCents, depositDueHours, releaseUnpaid } = proposal;
  return {
    depositState: 'DUE' as const,
    depositCents,
    depositDueAt: depositDueHours ? isoNow(depositDueHours * HOUR) : null,
    // The client may have paid for the earlier date.
    depositRelease: releaseUnpaid && !unconfirmedCents,
  };
}

/**
 * Books an appointment for the request, with the data of its project and latest proposal. Without a `status`, the
 * appointment is confirmed unless a deposit is due. Withdraws the other offered dates and marks the flash design as sold.
 */
export async function bookSubmission(
  tx: Database,
  locked: LockedSubmission,
  by: 'CLIENT' | 'ARTIST',
  appointment: Omit<NewEntry, 'personId' | 'kind'>,
): Promise<EntryRow> {
  const { submission, project, contact, artist } = locked;
  const proposal = await newestProposal(tx, submission.id);
  const deposit = await depositFor(tx, submission, proposal, appointment.status === 'CONFIRMED');
  await withdrawDates(tx, [submission.id]);
  const entry = await addAppointment(tx, {
    status: deposit.depositState === 'DUE' ? 'PENDING' : 'CONFIRMED',
    ...appointment,
    ...deposit,
    personId: artist.userId,
    submissionId: submission.id,
    clientUserId: project.ownerId,
    clientName: appointment.clientName ?? contact.name,
    clientEmail: appointment.clientEmail ?? contact.email,
    clientPhone: appointment.clientPhone ?? contact.phone,
    title: project.title,
    priceCents: proposal?.priceCents,
    cancellationHours: proposal?.cancellationHours ?? appointment.cancellationHours,
  });
  await tx
    .update(submissions)
    .set({ state: 'ACCEPTED', bookedAt: submission.bookedAt ?? isoNow(), changeRequestedAt: null })
    .where(eq(submissions.id, submission.id));
  // For a further session, the design has already been sold, and the artist may have put it up for sale again.
  if (submission.state !== 'ACCEPTED') await sellDesign(tx, locked);
  else await reopenStudioRequest(tx, submission.id);

  const { startsAt, status, depositState, depositCents: amountCents } = entry;
  await addToThread(
    tx,
    submission.id,
    { side: by, kind: 'DATE_CHOSEN', data: { startsAt } },
    ...(depositState === 'DUE'
      ? [{ side: by, kind: 'DEPOSIT_DUE' as const, data: { amountCents, dueAt: deadlineOf(entry) } }]
      : status === 'CONFIRMED'
        ? [{ side: by, kind: 'BOOKED' as const, data: { startsAt } }]
        : []),
  );
  if (status === 'CONFIRMED') await announceSale(tx, locked);
  await announceAppointment(tx, entry);
  return entry;
}

interface EnteredAppointment {
  readonly clientName: string;
  readonly clientEmail: string | null;
  readonly clientPhone: string | null;
  readonly submissionId: string | null;
  readonly startsAt: Instant;
  readonly durationMin: number;
  readonly status: 'PENDING' | 'CONFIRMED';
}

/** Adds an appointment that the artist enters. Its request, if any, counts as booked too, unless it is closed. */
export async function enterAppointment(
  db: Database,
  artist: Owner,
  entered: EnteredAppointment,
): Promise<EntryRow> {
  const { submissionId, durationMin, ...appointment } = entered;
  if (hasBegun(entered.startsAt)) throw new HttpError('IN_THE_PAST');
  const endsAt = addMinutes(entered.startsAt, durationMin);
  return db.transaction(async (tx) => {
    const locked = submissionId ? await lockSubmission(tx, whereRequest(artist.id, submissionId)) : null;
    await lockCalendar(tx, artist.userId);
    await refuseClash(tx, { personId: artist.userId, startsAt: entered.startsAt, endsAt });
    const { cancellationHours } = await termsOf(tx, artist.id);
    const planned = { ...appointment, endsAt, cancellationHours };
    if (locked && !CLOSED_STATES.includes(locked.submission.state)) {
      return bookSubmission(tx, locked, 'ARTIST', planned);
    }
    const entry = await addAppointment(tx, { ...planned, personId: artist.userId });
    await announceAppointment(tx, entry);
    return entry;
  });
}

const isOwnAppointment = ({ userId }: Owner, id: string) =>
  and(eq(calendarEntries.id, id), eq(calendarEntries.personId, userId), eq(calendarEntries.kind, 'BOOKING'));

async function readAppointment(db: Database, artist: Owner, id: string): Promise<EntryRow> {
  const [entry] = await db.select().from(calendarEntries).where(isOwnAppointment(artist, id));
  if (!entry) throw new HttpError('NOT_FOUND');
  return entry;
}

/** Locks an appointment and its request, and returns both. */
async function lockAppointment(tx: Database, artist: Owner, id: string) {
  const { submissionId } = await readAppointment(tx, artist, id);
  const locked = submissionId ? await lockSubmission(tx, eq(submissions.id, submissionId)) : null;
  await lockCalendar(tx, artist.userId);
  return { entry: await readAppointment(tx, artist, id), locked };
}

/** Confirms, completes or cancels an appointment. Does nothing if it already has this status. */
export async function setAppointmentStatus(
  db: Database,
  artist: Owner,
  id: string,
  status: 'CONFIRMED' | 'COMPLETED' | 'CANCELLED',
): Promise<void> {
  const couldCome =
    status === 'CANCELLED' ? await countFitting(db, await readAppointment(db, artist, id)) : 0;
  await db.transaction(async (tx) => {
    const { entry, locked } = await lockAppointment(tx, artist, id);
    if (entry.status === status) return;
    if (!isLive(entry)) throw new HttpError('STATE_CHANGED');
    if (status === 'CANCELLED') {
      await cancelAppointment(tx, entry, locked, 'ARTIST');
      const data = { startsAt: entry.startsAt, count: couldCome };
      if (couldCome) await enqueueMail(tx, { template: 'slot-match', to: { userId: artist.userId }, data });
      return;
    }
    if (status === 'COMPLETED' && !isPast(entry.startsAt)) throw new HttpError('STATE_CHANGED');

    // Confirming an appointment also confirms its deposit. Once the appointment has begun, an unpaid deposit is
    // settled in person.
    if (locked && isDepositAwaited(entry)) return markDepositPaid(tx, locked, entry.depositCents);
    const [updated] = await tx
      .update(calendarEntries)
      .set({ status })
      .where(eq(calendarEntries.id, id))
      .returning();
    if (locked) await announceSale(tx, locked);
    if (status === 'COMPLETED') {
      if (locked && !(await hasMoreSessions(tx, locked.submission.id))) {
        await archiveStudioRequest(tx, locked.submission.id, ARCHIVE_REASONS.tattooed);
      }
      return;
    }
    // The client has been told that this date has to be moved.
    if (mustMove(updated)) return;
    const { startsAt } = entry;
    if (locked) {
      await addToThread(tx, locked.submission.id, { side: 'ARTIST', kind: 'BOOKED', data: { startsAt } });
    }
    // Don't announce an appointment that has already begun.
    if (!isPast(startsAt)) await announceAppointment(tx, updated);
  });
}

/**
 * Cancels an appointment. Unless the request has another appointment, the request returns to its previous stage, and
 * dates that are still free are offered again. If an artist who has left the studio cancels, the request returns to the
 * studio's desk instead. Needs the locks of the request and the calendar.
 */
export async function cancelAppointment(
  tx: Database,
  entry: EntryRow,
  locked: LockedSubmission | null,
  reason: 'ARTIST' | 'DEPOSIT_EXPIRED',
): Promise<void> {
  await tx
    .update(calendarEntries)
    .set({
      status: 'CANCELLED',
      cancelledAt: isoNow(),
      cancelReason: reason,
      // The text is also in the conversation, whose rules decide how long the artist can read it.
      ...(locked && { rescheduleText: null }),
    })
    .where(eq(calendarEntries.id, entry.id));
  if (entry.stationId) await seatWaiting(tx, entry.studioId, spanOf(entry));
  const held = locked && (await readDeposit(tx, locked.submission.id)).held;
  let returnedTo: string | null = null;
  if (locked) {
    const { submission } = locked;
    const { startsAt } = entry;
    await addToThread(tx, submission.id, { side: 'ARTIST', kind: 'CANCELLED', data: { reason, startsAt } });
    if (entry.offeredDateId) {
      const chosen = eq(offeredDates.id, entry.offeredDateId);
      await tx.update(offeredDates).set({ status: 'WITHDRAWN' }).where(chosen);
    }
    if (submission.state === 'ACCEPTED' && !(await hasAppointment(tx, submission.id))) {
      const proposal = await newestProposal(tx, submission.id);
      await tx
        .update(submissions)
        // The request needs the artist again, so it returns to their list even if it was removed.
        .set({ state: proposal ? 'QUOTED' : 'NEW', bookedAt: null, removedAt: null })
        .where(eq(submissions.id, submission.id));
      await reopenStudioRequest(tx, submission.id);
      // A client who has paid a deposit keeps the design and can choose another date.
      if (!held?.isPaid) await releaseDesigns(tx, submission.id);
      // After a no-show, only the artist can offer another date. `offerAgain` would restore dates offered one by one.
      const isNoShow = isPast(startsAt) && !entry.placeLost;
      if (!isNoShow) await offerAgain(tx, submission.id);
      await remindAnew(tx, submission.projectId);
      if (!isNoShow && reason === 'ARTIST') returnedTo = await returnIfArtistLeft(tx, locked);
    }
  }
  const why = {
    reason,
    returnedTo,
    ...(held && { isPaid: held.isPaid, mayBeLost: held.mayBeLost, depositCents: held.amountCents }),
  };
  // The client has deleted their account and can't write to the artist here, so add the artist's email address.
  const [artist] =
    held && entry.clientGone
      ? await tx.select({ email: users.email }).from(users).where(eq(users.id, entry.personId))
      : [];
  await announceCancellation(tx, entry, why, artist?.email);
  await askDeskToNotify(tx, [{ entry }], true);
  if (locked && entry.clientGone) await endWithoutClient(tx, locked, entry);
}

/**
 * Withdraws the request of a client who has deleted their account. The artist is still told about a deposit to
 * return.
 */
async function endWithoutClient(
  tx: Database,
  { submission }: LockedSubmission,
  { clientName: name, clientEmail }: EntryRow,
): Promise<void> {
  const locked = await lockSubmission(tx, eq(submissions.id, submission.id));
  if (!OPEN_STATES.includes(locked.submission.state)) return;
  await giveUp(tx, { ...locked, contact: { ...locked.contact, name } }, clientEmail ?? undefined);
  await deletePhotos(tx, [submission.projectId]);
}

/** Whether further sessions are booked or planned. */
async function hasMoreSessions(tx: Database, submissionId: string): Promise<boolean> {
  const ofRequest = eq(calendarEntries.submissionId, submissionId);
  const toCome = and(ofRequest, isLiveBooking, gt(calendarEntries.endsAt, sql`now()`));
  if (await tx.$count(calendarEntries, toCome)) return true;
  return (await sessionToContinue(tx, submissionId)) !== undefined;
}

async function hasAppointment(tx: Database, submissionId: string): Promise<boolean> {
  return (
    (await tx.$count(calendarEntries, and(eq(calendarEntries.submissionId, submissionId), isNotCancelled))) >
    0
  );
}

/**
 * Whether the request ever had an appointment, even a cancelled one. From then on, the artist may see the client's
 * contact details.
 */
export async function hadAppointment(db: Database, submissionId: string): Promise<boolean> {
  return (await db.$count(calendarEntries, eq(calendarEntries.submissionId, submissionId))) > 0;
}

/**
 * Moves an appointment or changes its length. If it has lost its place, it gets a new one, even if the time stays the
 * same.
 */
export function moveAppointment(
  db: Database,
  artist: ArtistRef,
  id: string,
  { startsAt, durationMin, notify, from }: RescheduleBody,
): Promise<void> {
  const endsAt = addMinutes(startsAt, durationMin);
  return db.transaction(async (tx) => {
    const { entry, locked } = await lockAppointment(tx, artist, id);
    if (!isLive(entry)) throw new HttpError('STATE_CHANGED');
    const hasNewStart = Date.parse(startsAt) !== Date.parse(entry.startsAt);
    const keepsTime = !hasNewStart && Date.parse(endsAt) === Date.parse(entry.endsAt);
    if (keepsTime && !entry.placeLost) return;
    if (from && !isShownAt(entry, from)) throw new HttpError('STATE_CHANGED');
    if (hasNewStart && hasBegun(startsAt)) throw new HttpError('IN_THE_PAST');
    await refuseClash(tx, { personId: entry.personId, startsAt, endsAt, ignoreEntryId: id });
    const [formerDay, day] = [entry.startsAt, startsAt].map((time) => toDateKey(artist.timezone, time));
    // Within the same day the place stays the same, unless the artist won't be there.
    const keepsPlace = day === formerDay && !entry.placeLost;
    const [place] = keepsPlace ? [entry] : await resolvePlaces(tx, [asPlanned({ ...entry, startsAt })]);
    const moved = await moveEntry(tx, id, {
      startsAt,
      endsAt,
      ...(await seatAt(tx, { ...entry, startsAt, endsAt }, place)),
      forced: false,
      // Changing the length doesn't settle a client's request for another time.
      ...(hasNewStart && { rescheduleRequestedAt: null, rescheduleText: null }),
      // A client who was to pay in person knows of no deadline, so they can't lose the new date by missing one.
      depositRelease: dateLostAt(entry) !== undefined,
    });
    if (entry.stationId) await seatWaiting(tx, entry.studioId, spanOf(entry));
    if (locked && hasNewStart) {
      await addToThread(tx, locked.submission.id, {
        side: 'ARTIST',
        kind: 'RESCHEDULED',
        data: { to: moved.startsAt },
      });
    }
    const [former, current] = await agreedPlacesOf(tx, [entry, moved]);
    const knownPlace = formerPlace(former, current);
    // Null tells the client that the artist will be at the agreed place after all.
    const placeBefore = knownPlace === undefined && keepsTime ? null : knownPlace;
    // Once the appointment has begun, only a new start is news to the client.
    const isNews = (notify || placeBefore !== undefined) && (hasNewStart || !isPast(startsAt));
    const before = { startBefore: entry.startsAt, endBefore: entry.endsAt, placeBefore };
    await announceMoves(tx, [{ entry: moved, ...before, silent: !isNews }]);
  });
}

/** Whether the artist saw the appointment at this time. Compares whole minutes, as calendars show them. */
const isShownAt = (entry: EntryRow, { startsAt, durationMin }: NonNullable<RescheduleBody['from']>) =>
  Math.abs(Date.parse(startsAt) - Date.parse(entry.startsAt)) < MINUTE &&
  durationMin === minutesBetween(entry.startsAt, entry.endsAt);

/**
 * Asks the artist for another time. The caller must check that the appointment is the client's. Further requests are
 * ignored until the artist has dealt with the first.
 */
export function askToMove(db: Database, id: string, text: string | undefined): Promise<void> {
  return db.transaction(async (tx) => {
    const [entry] = await tx
      .select({ submissionId: calendarEntries.submissionId })
      .from(calendarEntries)
      .where(eq(calendarEntries.id, id));
    const locked = entry?.submissionId
      ? await lockSubmission(tx, eq(submissions.id, entry.submissionId))
      : null;
    const [asked] = await tx
      .update(calendarEntries)
      .set({ rescheduleRequestedAt: isoNow(), rescheduleText: text || null })
      .where(and(eq(calendarEntries.id, id), isLiveBooking, isNull(calendarEntries.rescheduleRequestedAt)))
      .returning();
    if (!asked) return;
    const { startsAt, personId: userId } = asked;
    const wish = { what: 'MOVE' as const, startsAt, text };
    if (locked) {
      // Puts the request back on the artist's list if it was removed.
      await tx.update(submissions).set({ removedAt: null }).where(eq(submissions.id, locked.submission.id));
      await leaveToArtist(tx, eq(calendarEntries.submissionId, locked.submission.id));
      await addToThread(
        tx,
        locked.submission.id,
        { side: 'CLIENT', kind: 'RESCHEDULE_REQUESTED', data: { startsAt } },
        ...(text ? [{ side: 'CLIENT' as const, kind: 'TEXT' as const, text }] : []),
      );
      return tellArtist(tx, locked, { template: 'client-reply', data: wish });
    }
    const hasCalendar = (await tx.$count(artists, and(eq(artists.userId, userId), artists.onboarded))) > 0;
    const data = { id, client: bookedClient(asked), ...wish, hasCalendar, studioId: asked.studioId };
    await enqueueMail(tx, { template: 'move-asked', to: { userId }, data });
  });
}

/** Settles the client's request for another time without moving the appointment, and emails the client its date. */
export function keepDate(db: Database, artist: Owner, id: string): Promise<void> {
  return db.transaction(async (tx) => {
    const { entry } = await lockAppointment(tx, artist, id);
    if (!entry.rescheduleRequestedAt) return;
    await tx.update(calendarEntries).set({ rescheduleRequestedAt: null }).where(eq(calendarEntries.id, id));
    if (isLive(entry) && !isPast(entry.startsAt)) await announceAppointment(tx, entry, { isKept: true });
  });
}

/** Settles the client's request for another time, because the artist has replied to it. */
export async function settleMoveRequest(tx: Database, submissionId: string): Promise<void> {
  const { submissionId: ofRequest, rescheduleRequestedAt } = calendarEntries;
  await tx
    .update(calendarEntries)
    .set({ rescheduleRequestedAt: null })
    .where(and(eq(ofRequest, submissionId), isNotNull(rescheduleRequestedAt)));
}
