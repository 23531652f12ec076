/** Deadlines for deposits: extensions, reminders, warnings and cancellations. */
import { and, eq, gt, lte, or, sql, type SQL } from 'drizzle-orm';
import { DAY, HOUR, isoNow } from '../../base/clock.ts';
import { lockPerson } from '../../calendar/calendar-writes.ts';
import { HAS_EMAIL, type EntryRow } from '../../calendar/entries.ts';
import type { Database } from '../../database/connect.ts';
import { calendarEntries } from '../../database/schema/calendar.ts';
import { submissions, threadItems } from '../../database/schema/projects.ts';
import { enqueueMail, forgetNotified, isNotNotified } from '../../outbox/enqueue.ts';
import { CAN_BE_LOST } from '../deposits.ts';
import { lockSubmissions } from '../locked-submission.ts';
import { countFitting, newsCause, remindOfDeposit } from './appointment-mails.ts';
import { cancelAppointment } from './appointments.ts';

/** SQL condition: the deposit is due within this time, in milliseconds. */
const isDueWithin = (time: number) =>
  and(
    CAN_BE_LOST,
    gt(calendarEntries.depositDueAt, sql`now()`),
    lte(calendarEntries.depositDueAt, isoNow(time)),
  );

/** Deadlines before this were missed because no server was running, or because a backup was restored. */
const START = isoNow();
/** Deadlines found this late were missed because the background jobs had stopped. */
const MISSED = HOUR;

/**
 * Regular expression for words about payments. Each line is for one language, the last one for all of them. The "ü" is
 * optional, because some databases ignore the case of ASCII letters only.
 */
const PAYMENT = `\\m(${[
  'accont|bonific|caparr|pag(a[mt]|h|o)|soldi|versa[mt]',
  'deposit|money|paid|pay(ing|ment)?\\M|transfer',
  'dinero|pag(a[dr]|u)|señal',
  'acompte|pa(iement|y[eé])|vers(ement|é)|vir(ement|é)',
  '(an|be|ge)zahl(en|t|ung)|geld|ü?berw(eis|ies)',
  'euros?\\M|iban|paypal|revolut|satispay',
].join('|')})|€`;

/**
 * Deadline for the artist's reply to the client's latest message about the payment. The client may have paid. Null if
 * the artist has replied since, or if there is no such message.
 */
const REPLY_DUE_AT = sql`(
  SELECT max(${threadItems.createdAt}) + interval '3 days' FROM ${threadItems}
  WHERE ${threadItems.submissionId} = ${calendarEntries.submissionId}
    AND ${threadItems.createdAt} > ${calendarEntries.createdAt}
    AND ${threadItems.side} = 'CLIENT' AND ${threadItems.kind} = 'TEXT'
    AND (${threadItems.text} ~* ${PAYMENT} OR ${threadItems.attachments} <> '{}')
    AND NOT EXISTS (SELECT FROM ${threadItems} AS reply
      WHERE reply.submission_id = ${threadItems.submissionId} AND reply.side = 'ARTIST'
        AND reply.seq > ${threadItems.seq}))`;

/** Long enough for another reminder and another warning. */
const EXTENSION = DAY + HOUR;

/**
 * Extends deadlines that clients would miss through no fault of their own:
 * - Those missed while the server was down. Artists couldn't confirm deposits, and a restored backup may have lost
 *   their confirmations.
 * - Those that end soon, while the client waits for a reply about the payment.
 */
export async function extendDeadlines(db: Database): Promise<void> {
  const { id, depositDueAt } = calendarEntries;
  const isMissed = or(lte(depositDueAt, START), lte(depositDueAt, isoNow(-MISSED)));
  const later = sql`greatest(${REPLY_DUE_AT}, CASE WHEN ${isMissed} THEN ${isoNow(EXTENSION)}::timestamptz END)`;
  const extended = await db
    .update(calendarEntries)
    .set({ depositDueAt: later })
    .where(and(CAN_BE_LOST, lte(depositDueAt, isoNow(WARNING)), gt(later, depositDueAt)))
    .returning({ id });
  // Allow another warning and reminder, for the new deadline.
  await forgetNotified(
    db,
    extended.flatMap(({ id }) => [`deposit:${id}`, reminderKey(id)]),
  );
}

/** Cancels the appointments whose deposit hasn't arrived in time. */
export async function releaseUnpaidDates(db: Database): Promise<void> {
  const isOver = and(CAN_BE_LOST, lte(calendarEntries.depositDueAt, sql`now()`));
  const over = await db.select().from(calendarEntries).where(isOver);
  for (const unpaid of over) {
    const { id, submissionId, personId } = unpaid;
    const couldCome = await countFitting(db, unpaid);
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
      await cancelAppointment(tx, entry, locked, 'DEPOSIT_EXPIRED', couldCome);
    });
  }
}

/** Deduplication key: the client gets only one reminder of a deposit. */
const reminderKey = (entryId: string) => `deposit-reminder:${entryId}`;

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

/**
 * Reminds clients, a day before the deadline, of deposits without which they lose the date. They get no reminder while
 * the artist still has time to reply to them about the payment.
 */
export function remindOfDeposits(db: Database): Promise<void> {
  const { id, createdAt, toldAt } = calendarEntries;
  const isSoon = and(
    isDueWithin(DAY),
    HAS_EMAIL,
    sql`coalesce(${REPLY_DUE_AT} <= now(), true)`,
    sql`greatest(${createdAt}, ${toldAt}) <= ${isoNow(-JUST_TOLD)}`,
    isNotNotified(db, sql`'deposit-reminder:' || ${id}`),
  );
  return notifyEach(db, isSoon, (tx, entry) => remindOfDeposit(tx, entry, reminderKey(entry.id)));
}

/** How long before the deadline artists are warned. It spans a night, as warnings only go out by day. */
const WARNING = 18 * HOUR;

/** Warns artists about appointments that will soon be cancelled for a missing deposit. */
export function warnOfUnpaidDates(db: Database): Promise<void> {
  const isSoon = and(isDueWithin(WARNING), isNotNotified(db, sql`'deposit:' || ${calendarEntries.id}`));
  return notifyEach(db, isSoon, async (tx, { id, personId: userId, clientName, startsAt, depositDueAt }) => {
    if (!depositDueAt) return;
    await enqueueMail(tx, {
      template: 'deposit-expiring',
      to: { userId },
      data: { id, client: clientName ?? '', startsAt, dueAt: depositDueAt },
      cause: newsCause(id),
      dedupeKey: `deposit:${id}`,
    });
  });
}
