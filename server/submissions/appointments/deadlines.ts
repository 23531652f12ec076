/** Deadlines for deposits: reminders, warnings and cancellations. */
import { and, eq, exists, gt, isNull, lt, lte, not, or, sql, type SQL } from 'drizzle-orm';
import { DAY, HOUR, isoNow } from '../../base/clock.ts';
import { lockPerson } from '../../calendar/calendar-writes.ts';
import { HAS_EMAIL, type EntryRow } from '../../calendar/entries.ts';
import type { Database } from '../../database/connect.ts';
import { calendarEntries } from '../../database/schema/calendar.ts';
import { proposals, submissions } from '../../database/schema/projects.ts';
import { enqueueMail, isNotNotified } from '../../outbox/enqueue.ts';
import { CAN_LOSE_DATE, dateLostAt, IS_DEPOSIT_AWAITED, leaveToArtist } from '../deposits.ts';
import { lockSubmissions } from '../locked-submission.ts';
import { countFitting, newsCause, remindOfDeposit } from './appointment-mails.ts';
import { cancelAppointment } from './appointments.ts';

/** SQL condition: the deadline passes within this time, in milliseconds. */
const isDueWithin = (time: number) =>
  and(gt(calendarEntries.depositDueAt, sql`now()`), lte(calendarEntries.depositDueAt, isoNow(time)));

const SERVER_START = isoNow();

/**
 * Leaves dates to the artist if their deadline passed before this server started. While no server was running, clients
 * couldn't write and artists couldn't confirm deposits. A restored backup may also lack messages and confirmations.
 */
export const keepMissedDates = (db: Database): Promise<void> =>
  leaveToArtist(db, lte(calendarEntries.depositDueAt, SERVER_START));

/** Cancels the appointments whose deposit hasn't arrived in time. */
export async function releaseUnpaidDates(db: Database): Promise<void> {
  const isOver = and(CAN_LOSE_DATE, lte(calendarEntries.depositDueAt, sql`now()`));
  const over = await db.select().from(calendarEntries).where(isOver);
  for (const unpaid of over) {
    const { id, submissionId, personId } = unpaid;
    const count = await countFitting(db, unpaid);
    await db.transaction(async (tx) => {
      // The request may have just been deleted.
      const [locked = null] = submissionId ? await lockSubmissions(tx, eq(submissions.id, submissionId)) : [];
      if (!(await lockPerson(tx, personId))) return;
      // Read again after locking, as the artist may have just confirmed the appointment.
      const [entry] = await tx
        .select()
        .from(calendarEntries)
        .where(and(eq(calendarEntries.id, id), isOver));
      if (!entry) return;
      await cancelAppointment(tx, entry, locked, 'DEPOSIT_EXPIRED');
      const data = { client: entry.clientName ?? '', startsAt: entry.startsAt, count };
      await enqueueMail(tx, { template: 'deposit-expired', to: { userId: personId }, data });
    });
  }
}

/**
 * No reminder is sent this soon after the client was notified of the deposit. If this were longer, a reminder of a
 * 24-hour deadline could come too late, as none are sent at night.
 */
const JUST_TOLD = 6 * HOUR;

/**
 * Calls `notify` for each of these appointments. Reads each of them again under a lock, as the artist may have just
 * confirmed it.
 */
async function notifyEach(
  db: Database,
  where: SQL | undefined,
  notify: (tx: Database, entry: EntryRow) => Promise<void>,
): Promise<void> {
  const { id } = calendarEntries;
  const soon = await db.select({ id }).from(calendarEntries).where(where);
  for (const each of soon) {
    await db.transaction(async (tx) => {
      const same = and(eq(id, each.id), where);
      const [entry] = await tx.select().from(calendarEntries).where(same).for('update');
      if (entry) await notify(tx, entry);
    });
  }
}

/** Reminds clients of deposits a day before the deadline, whether or not they lose the date without one. */
export function remindOfDeposits(db: Database): Promise<void> {
  const { id, createdAt, toldAt, startsAt, placeLost, depositDueAt, rescheduleRequestedAt } = calendarEntries;
  const isSoon = and(
    IS_DEPOSIT_AWAITED,
    not(placeLost),
    isNull(rescheduleRequestedAt),
    isDueWithin(DAY),
    lt(depositDueAt, startsAt),
    HAS_EMAIL,
    sql`greatest(${createdAt}, ${toldAt}) <= ${isoNow(-JUST_TOLD)}`,
    isNotNotified(db, sql`'deposit-reminder:' || ${id}`),
  );
  return notifyEach(db, isSoon, (tx, entry) => remindOfDeposit(tx, entry, `deposit-reminder:${entry.id}`));
}

/** How long before the deadline artists are warned. It spans a night, as warnings only go out by day. */
const WARNING = 18 * HOUR;

/**
 * Warns artists about dates that will soon be released because the deposit is missing. If a date isn't released because
 * the client may have paid, reminds the artist once its deadline has passed. Ignores dates whose proposal never
 * included an automatic release.
 */
export function warnOfUnpaidDates(db: Database): Promise<void> {
  const { id, submissionId, placeLost, depositDueAt, depositRelease } = calendarEntries;
  const hasAutomaticRelease = and(eq(proposals.submissionId, submissionId), proposals.releaseUnpaid);
  const isLeftToArtist = and(
    IS_DEPOSIT_AWAITED,
    not(depositRelease),
    not(placeLost),
    gt(depositDueAt, isoNow(-DAY)),
    lte(depositDueAt, sql`now()`),
    exists(db.select({ id: proposals.id }).from(proposals).where(hasAutomaticRelease)),
  );
  const isUnpaid = and(
    or(and(CAN_LOSE_DATE, isDueWithin(WARNING)), isLeftToArtist),
    isNotNotified(db, sql`'deposit:' || ${id} || ':' || ${depositRelease}`),
  );
  return notifyEach(db, isUnpaid, async (tx, entry) => {
    const { id, personId: userId, clientName, startsAt, depositRelease } = entry;
    await enqueueMail(tx, {
      template: 'deposit-expiring',
      to: { userId },
      data: { id, client: clientName ?? '', startsAt, dueAt: dateLostAt(entry) },
      cause: newsCause(id),
      dedupeKey: `deposit:${id}:${depositRelease}`,
    });
  });
}
