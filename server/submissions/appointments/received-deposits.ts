import { and, eq, gt, or, type SQL } from 'drizzle-orm';
import { HttpError } from '../../base/errors.ts';
import { lockCalendar } from '../../calendar/calendar-writes.ts';
import { isNotCancelled, mustMove, statusNow } from '../../calendar/entries.ts';
import type { Database } from '../../database/connect.ts';
import { users } from '../../database/schema/accounts.ts';
import { calendarEntries } from '../../database/schema/calendar.ts';
import { cancelQueued } from '../../outbox/enqueue.ts';
import { IS_DEPOSIT_AWAITED, readDeposit, type RequestDeposit } from '../deposits.ts';
import { announceSale, isDesignTaken, keepDesign, releaseDesigns, sellDesign } from '../flash-holds.ts';
import {
  lockSubmission,
  tellClient,
  whereRequest,
  type LockedSubmission,
  type Owner,
} from '../locked-submission.ts';
import { lastOfferedDate } from '../offered-dates.ts';
import { CLOSED_STATES, OPEN_STATES } from '../stages.ts';
import { addToThread } from '../thread-items.ts';
import { appointmentOf } from '../views/replies.ts';
import { announceAppointment } from './appointment-mails.ts';

const { submissionId, status, startsAt, depositState, depositCents } = calendarEntries;

/** Cause of emails to the client about the deposit. Unsent ones are dropped if the artist corrects a mistake. */
const depositCause = (id: string) => `deposit ${id}`;

const wasLost = and(eq(depositState, 'DUE'), eq(status, 'CANCELLED'));

/** Records whether the artist has received the deposit, whatever was recorded before. */
export function noteDeposit(db: Database, artist: Owner, id: string, received: boolean): Promise<void> {
  return db.transaction(async (tx) => {
    const locked = await lockSubmission(tx, whereRequest(artist.id, id));
    await lockCalendar(tx, artist.userId);
    const deposit = await readDeposit(tx, id);
    if (!received) return dropDeposit(tx, locked, deposit);
    if (deposit.paidCents) return;
    const amountCents = deposit.unconfirmedCents || deposit.droppedCents;
    if (!amountCents) throw new HttpError('STATE_CHANGED');
    await cancelQueued(tx, depositCause(id));
    await markDepositPaid(tx, locked, amountCents);
  });
}

/** Marks the deposit as paid. It counts for all dates, and confirms one that was waiting for it. */
export async function markDepositPaid(
  tx: Database,
  locked: LockedSubmission,
  amountCents: number,
): Promise<void> {
  const { id, state } = locked.submission;
  const ofRequest = eq(submissionId, id);
  const [confirmed] = await tx
    .update(calendarEntries)
    .set({ status: 'CONFIRMED' })
    .where(and(ofRequest, IS_DEPOSIT_AWAITED))
    .returning();
  await tx
    .update(calendarEntries)
    .set({ depositState: 'PAID_VERIFIED', depositCents: amountCents })
    .where(and(ofRequest, gt(depositCents, 0)));
  await addToThread(tx, id, { side: 'ARTIST', kind: 'DEPOSIT_PAID', data: { amountCents } });
  if (confirmed) await announceSale(tx, locked);
  if (confirmed && !mustMove(confirmed)) {
    const { startsAt } = confirmed;
    await addToThread(tx, id, { side: 'ARTIST', kind: 'BOOKED', data: { startsAt } });
    return announceAppointment(tx, confirmed);
  }
  // The design was released with the cancelled date. Give it back to the client.
  if (OPEN_STATES.includes(state) && !(await isDesignTaken(tx, locked.project, locked.artist.id))) {
    await sellDesign(tx, locked);
  }
  // The last email to the client said that the deposit was missing or no longer counted, or that the date has to be
  // moved.
  const { held } = await readDeposit(tx, id);
  const data = {
    amountCents,
    mayBeLost: held?.mayBeLost,
    isClosed: CLOSED_STATES.includes(state),
    isBooked: await isConfirmed(tx, id),
    isUsed: !held,
  };
  await tellClient(tx, locked, { template: 'deposit-received', data, cause: depositCause(id) });
}

/** Whether emails may call the client's appointment confirmed. Not while it has to be moved. */
async function isConfirmed(tx: Database, id: string): Promise<boolean> {
  const ofRequest = and(eq(submissionId, id), isNotCancelled);
  const shown = appointmentOf(await tx.select().from(calendarEntries).where(ofRequest).orderBy(startsAt));
  return shown !== null && statusNow(shown) === 'CONFIRMED' && !mustMove(shown);
}

/**
 * Records that the deposit never arrived, was returned or is forfeited. Appointments that it confirmed stay confirmed:
 * if it became due again, they would be cancelled.
 */
async function dropDeposit(
  tx: Database,
  locked: LockedSubmission,
  { paidCents, unconfirmedCents, dueCents }: RequestDeposit,
): Promise<void> {
  const amountCents = paidCents || unconfirmedCents;
  if (!amountCents) return;
  const { submission, artist } = locked;
  const { id, state } = submission;
  const cause = depositCause(id);
  await cancelQueued(tx, cause);
  await tx
    .update(calendarEntries)
    .set({ depositState: 'NONE' })
    .where(and(eq(submissionId, id), or(eq(depositState, 'PAID_VERIFIED'), wasLost)));
  await addToThread(tx, id, { side: 'ARTIST', kind: 'DEPOSIT_DROPPED', data: { amountCents } });
  if (paidCents && OPEN_STATES.includes(state)) {
    // Without the deposit, the client only keeps the design while the artist offers a date.
    await releaseDesigns(tx, id);
    const last = await lastOfferedDate(tx, id);
    if (last && !(await isDesignTaken(tx, locked.project, artist.id))) await keepDesign(tx, locked, last);
  }
  // The conversation ends with the deposit, so the client can only reply by email.
  const isClosed = CLOSED_STATES.includes(state);
  const [{ email }] = await tx.select({ email: users.email }).from(users).where(eq(users.id, artist.userId));
  await tellClient(tx, locked, {
    template: 'deposit-dropped',
    data: {
      slug: artist.slug,
      amountCents,
      dueCents,
      isClosed,
      isBooked: await isConfirmed(tx, id),
    },
    replyTo: isClosed ? email : undefined,
    cause,
  });
}

/**
 * Records that the client never paid for a cancelled date, so that the conversation can close. The artist can still
 * correct this.
 */
export function denyDeposit(db: Database, where: SQL | undefined): Promise<void> {
  return db.transaction(async (tx) => {
    const { submission, artist } = await lockSubmission(tx, where);
    await lockCalendar(tx, artist.userId);
    const { paidCents, unconfirmedCents: amountCents } = await readDeposit(tx, submission.id);
    if (paidCents) throw new HttpError('STATE_CHANGED');
    if (!amountCents) return;
    await tx
      .update(calendarEntries)
      .set({ depositState: 'NONE' })
      .where(and(eq(submissionId, submission.id), wasLost));
    const data = { amountCents, reason: 'NEVER_PAID' };
    await addToThread(tx, submission.id, { side: 'CLIENT', kind: 'DEPOSIT_DROPPED', data });
  });
}
