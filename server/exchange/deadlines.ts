/** A date that the client hasn't paid for in time is lost. */
import { and, eq, gt, lt, lte, or, sql } from 'drizzle-orm';
import { DAY, fromNow, HOUR } from '../base/clock.ts';
import { lockPerson } from '../calendar/taking-time.ts';
import type { Database } from '../database/connect.ts';
import { calendarEntries } from '../database/schema/calendar.ts';
import { submissions } from '../database/schema/projects.ts';
import { enqueueMail, forgetTold, isUntold } from '../outbox/enqueue.ts';
import { countFitting, newsCause } from './appointment-mails.ts';
import { cancelAppointment } from './appointments.ts';
import { lockExchanges } from './exchange.ts';

/** A date that can still be lost, as `deadlineOf` has it. */
const isUnpaid = and(
  eq(calendarEntries.depositState, 'DUE'),
  eq(calendarEntries.status, 'PENDING'),
  eq(calendarEntries.depositRelease, true),
  gt(calendarEntries.startsAt, sql`now()`),
  lt(calendarEntries.depositDueAt, calendarEntries.startsAt),
);

/** What has passed before is found only when no server has run, or a backup has come back. */
const START = fromNow();
/** So late is it found only when the jobs have stood still. */
const MISSED = HOUR;

/** Gives artists a day more to say that a deposit has come, where they couldn't or where it was forgotten with a backup. */
export async function extendMissedDeadlines(db: Database): Promise<void> {
  const { id, depositDueAt } = calendarEntries;
  const missed = await db
    .update(calendarEntries)
    .set({ depositDueAt: fromNow(DAY) })
    .where(and(isUnpaid, or(lte(depositDueAt, START), lte(depositDueAt, fromNow(-MISSED)))))
    .returning({ id });
  // Of the new deadline they are warned, too.
  await forgetTold(
    db,
    missed.map(({ id }) => `deposit:${id}`),
  );
}

/** Frees the dates whose deposit hasn't come in time. */
export async function releaseUnpaidDates(db: Database): Promise<void> {
  const isOver = and(isUnpaid, lte(calendarEntries.depositDueAt, sql`now()`));
  const over = await db.select().from(calendarEntries).where(isOver);
  for (const unpaid of over) {
    const { id, submissionId, personId } = unpaid;
    const couldCome = await countFitting(db, unpaid);
    await db.transaction(async (tx) => {
      // The request may just have gone.
      const [exchange = null] = submissionId ? await lockExchanges(tx, eq(submissions.id, submissionId)) : [];
      if (!(await lockPerson(tx, personId))) return;
      // The artist may just have confirmed it.
      const [entry] = await tx
        .select()
        .from(calendarEntries)
        .where(and(eq(calendarEntries.id, id), isOver));
      if (!entry) return;
      await cancelAppointment(tx, entry, exchange, 'DEPOSIT_EXPIRED', couldCome);
    });
  }
}

/** Warnings go out by day: a night may lie between this and the deadline. */
const WARNING = 18 * HOUR;

/** Warns artists of dates that they are about to lose. */
export async function warnOfUnpaidDates(db: Database): Promise<void> {
  const { id, depositDueAt } = calendarEntries;
  const soon = await db
    .select()
    .from(calendarEntries)
    .where(
      and(
        isUnpaid,
        gt(depositDueAt, sql`now()`),
        lte(depositDueAt, fromNow(WARNING)),
        isUntold(db, sql`'deposit:' || ${id}`),
      ),
    );
  for (const { id, personId: userId, clientName, startsAt, depositDueAt } of soon) {
    if (!depositDueAt) continue;
    const data = { id, client: clientName ?? '', startsAt, dueAt: depositDueAt };
    await enqueueMail(db, {
      template: 'deposit-expiring',
      to: { userId },
      data,
      cause: newsCause(id),
      dedupeKey: `deposit:${id}`,
    });
  }
}
