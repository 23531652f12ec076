import { and, eq, gt, or, type SQL } from 'drizzle-orm';
import { HttpError } from '../../base/errors.ts';
import { lockCalendar } from '../../calendar/calendar-writes.ts';
import type { Database } from '../../database/connect.ts';
import { users } from '../../database/schema/accounts.ts';
import { calendarEntries } from '../../database/schema/calendar.ts';
import { cancelQueued } from '../../outbox/enqueue.ts';
import { IS_DUE, readDeposit, type RequestDeposit } from '../deposits.ts';
import { announceSale, isDesignTaken, keepDesign, releaseDesigns, sellDesign } from '../flash-holds.ts';
import {
  forClient,
  lockSubmission,
  requestOf,
  tellClient,
  type LockedSubmission,
  type Owner,
} from '../locked-submission.ts';
import { lastOfferedDate } from '../offered-dates.ts';
import { isOpenStage, STAGE_VIEWS } from '../stages.ts';
import { addToThread } from '../thread-items.ts';
import { announceAppointment } from './appointment-mails.ts';

const { submissionId, status, depositState, depositCents } = calendarEntries;

/** Cause of emails to the client about the deposit. Unsent ones are dropped if the artist corrects a mistake. */
const depositCause = (id: string) => `deposit ${id}`;

const wasLost = and(eq(depositState, 'DUE'), eq(status, 'CANCELLED'));

/** Records whether the artist has received the deposit, whatever was recorded before. */
export function noteDeposit(db: Database, artist: Owner, id: string, received: boolean): Promise<void> {
  return db.transaction(async (tx) => {
    const locked = await lockSubmission(tx, requestOf(artist.id, id));
    await lockCalendar(tx, artist.userId);
    const deposit = await readDeposit(tx, id);
    if (received) await takeDeposit(tx, locked, deposit);
    else await dropDeposit(tx, locked, deposit);
  });
}

/** Marks the deposit as paid. It counts for all dates, and confirms one that was waiting for it. */
async function takeDeposit(tx: Database, locked: LockedSubmission, deposit: RequestDeposit): Promise<void> {
  if (deposit.paidCents) return;
  const amountCents = deposit.unconfirmedCents || deposit.droppedCents;
  if (!amountCents) throw new HttpError('STATE_CHANGED');
  const { id } = locked.submission;
  await cancelQueued(tx, depositCause(id));
  const ofRequest = eq(submissionId, id);
  const booked = await tx
    .update(calendarEntries)
    .set({ status: 'CONFIRMED' })
    .where(and(ofRequest, IS_DUE))
    .returning();
  await tx
    .update(calendarEntries)
    .set({ depositState: 'PAID_VERIFIED', depositCents: amountCents })
    .where(and(ofRequest, gt(depositCents, 0)));
  await addToThread(tx, id, { side: 'ARTIST', kind: 'DEPOSIT_PAID', data: { amountCents } });
  for (const entry of booked) {
    await addToThread(tx, id, { side: 'ARTIST', kind: 'BOOKED', data: { startsAt: entry.startsAt } });
    await announceAppointment(tx, entry);
  }
  if (booked.length) return announceSale(tx, locked);
  // The design was released with the cancelled date. Give it back to the client.
  if (isOpenStage(locked.stage) && !(await isDesignTaken(tx, locked.project, locked.artist.id))) {
    await sellDesign(tx, locked);
  }
  // The last email to the client said that the deposit was missing, or no longer counted.
  await tellOfDeposit(tx, locked, { amountCents, mayBeLost: deposit.mayBeLost });
}

/** Emails the client that the artist has received a deposit that confirms no appointment. */
export function tellOfDeposit(
  tx: Database,
  locked: LockedSubmission,
  deposit: { amountCents: number; mayBeLost?: boolean },
): Promise<void> {
  const { stage, submission } = locked;
  const data = {
    ...forClient(locked),
    ...deposit,
    isClosed: STAGE_VIEWS[stage].closed,
    isBooked: stage === 'booked',
    isUsed: stage === 'done',
  };
  return tellClient(tx, locked, { template: 'deposit-received', data, cause: depositCause(submission.id) });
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
  const { submission, stage, artist } = locked;
  const cause = depositCause(submission.id);
  await cancelQueued(tx, cause);
  await tx
    .update(calendarEntries)
    .set({ depositState: 'NONE' })
    .where(and(eq(submissionId, submission.id), or(eq(depositState, 'PAID_VERIFIED'), wasLost)));
  await addToThread(tx, submission.id, { side: 'ARTIST', kind: 'DEPOSIT_DROPPED', data: { amountCents } });
  if (paidCents && isOpenStage(stage)) {
    // Without the deposit, the client only keeps the design while the artist offers a date.
    await releaseDesigns(tx, submission.id);
    const last = await lastOfferedDate(tx, submission.id);
    if (last && !(await isDesignTaken(tx, locked.project, artist.id))) await keepDesign(tx, locked, last);
  }
  // The conversation ends with the deposit, so the client can only reply by email.
  const isClosed = STAGE_VIEWS[stage].closed;
  const [{ email }] = await tx.select({ email: users.email }).from(users).where(eq(users.id, artist.userId));
  await tellClient(tx, locked, {
    template: 'deposit-dropped',
    data: {
      ...forClient(locked),
      slug: artist.slug,
      amountCents,
      dueCents,
      isClosed,
      isBooked: stage === 'booked',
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
