import { and, eq, gt, or, sql, type SQL } from 'drizzle-orm';
import { Refusal } from '../base/errors.ts';
import { lockCalendar } from '../calendar/taking-time.ts';
import type { Database } from '../database/connect.ts';
import { users } from '../database/schema/accounts.ts';
import { calendarEntries } from '../database/schema/calendar.ts';
import { dropWaiting } from '../outbox/enqueue.ts';
import { announceAppointment } from './appointment-mails.ts';
import { readDeposit, type RequestDeposit } from './deposits.ts';
import { forClient, lockExchange, requestOf, tellClient, type Exchange, type Owner } from './exchange.ts';
import { isDesignTaken, keepDesign, releaseDesigns, sellDesign } from './flash-holds.ts';
import { lastOfferedDate } from './offered-dates.ts';
import { isOpenStage, READINGS } from './stages.ts';
import { addToThread } from './thread-items.ts';

const { submissionId, status, startsAt, depositState, depositCents } = calendarEntries;

/** Of what the client is told about it: a slip that is put right at once needn't reach them. */
const depositCause = (id: string) => `deposit ${id}`;

const wasLost = and(eq(depositState, 'DUE'), eq(status, 'CANCELLED'));

/** The artist says whether the deposit of a request has come, whatever was said or assumed before. */
export function noteDeposit(db: Database, artist: Owner, id: string, received: boolean): Promise<void> {
  return db.transaction(async (tx) => {
    const exchange = await lockExchange(tx, requestOf(artist.id, id));
    await lockCalendar(tx, artist.userId);
    const deposit = await readDeposit(tx, id);
    if (received) await takeDeposit(tx, exchange, deposit);
    else await dropDeposit(tx, exchange, deposit);
  });
}

/** It counts for all dates, and confirms the one that waits for it. */
async function takeDeposit(tx: Database, exchange: Exchange, deposit: RequestDeposit): Promise<void> {
  if (deposit.paidCents) return;
  const amountCents = deposit.unconfirmedCents || deposit.droppedCents;
  if (!amountCents) throw new Refusal('STATE_CHANGED');
  const { id } = exchange.submission;
  const cause = depositCause(id);
  await dropWaiting(tx, cause);
  const ofRequest = eq(submissionId, id);
  const isWaiting = and(eq(depositState, 'DUE'), eq(status, 'PENDING'), gt(startsAt, sql`now()`));
  const booked = await tx
    .update(calendarEntries)
    .set({ status: 'CONFIRMED' })
    .where(and(ofRequest, isWaiting))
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
  if (booked.length) return;
  // The design went back on the wall with the date that was lost.
  if (isOpenStage(exchange.stage) && !(await isDesignTaken(tx, exchange.project, exchange.artist.id))) {
    await sellDesign(tx, exchange);
  }
  // The last that the client has read of it is that it was missing, or no longer counts.
  const { stage } = exchange;
  const data = {
    ...forClient(exchange),
    amountCents,
    isClosed: READINGS[stage].closed,
    isBooked: stage === 'booked',
    isUsed: stage === 'done',
  };
  await tellClient(tx, exchange, { template: 'deposit-received', data, cause });
}

/** It never came, was given back, or the client has lost it. What was confirmed by it stands: due once more, that date would be lost. */
async function dropDeposit(
  tx: Database,
  exchange: Exchange,
  { paidCents, unconfirmedCents, dueCents }: RequestDeposit,
): Promise<void> {
  const amountCents = paidCents || unconfirmedCents;
  if (!amountCents) return;
  const { submission, stage, artist } = exchange;
  const cause = depositCause(submission.id);
  await dropWaiting(tx, cause);
  await tx
    .update(calendarEntries)
    .set({ depositState: 'NONE' })
    .where(and(eq(submissionId, submission.id), or(eq(depositState, 'PAID_VERIFIED'), wasLost)));
  await addToThread(tx, submission.id, { side: 'ARTIST', kind: 'DEPOSIT_DROPPED', data: { amountCents } });
  if (paidCents && isOpenStage(stage)) {
    // Only a date on offer still keeps the design for them, unless somebody else has got it.
    await releaseDesigns(tx, submission.id);
    const last = await lastOfferedDate(tx, submission.id);
    if (last && !(await isDesignTaken(tx, exchange.project, artist.id))) await keepDesign(tx, exchange, last);
  }
  // The conversation has ended with it.
  const isClosed = READINGS[stage].closed;
  const [{ email }] = await tx.select({ email: users.email }).from(users).where(eq(users.id, artist.userId));
  await tellClient(tx, exchange, {
    template: 'deposit-dropped',
    data: {
      ...forClient(exchange),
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
 * The client never paid what was due for a cancelled date: nothing keeps their conversation open any more. An artist who
 * has the money after all can still say so.
 */
export function denyDeposit(db: Database, which: SQL | undefined): Promise<void> {
  return db.transaction(async (tx) => {
    const { submission, artist } = await lockExchange(tx, which);
    await lockCalendar(tx, artist.userId);
    const { paidCents, unconfirmedCents: amountCents } = await readDeposit(tx, submission.id);
    if (paidCents) throw new Refusal('STATE_CHANGED');
    if (!amountCents) return;
    await tx
      .update(calendarEntries)
      .set({ depositState: 'NONE' })
      .where(and(eq(submissionId, submission.id), wasLost));
    const data = { amountCents, reason: 'NEVER_PAID' };
    await addToThread(tx, submission.id, { side: 'CLIENT', kind: 'DEPOSIT_DROPPED', data });
  });
}
