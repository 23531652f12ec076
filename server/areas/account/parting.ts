/**
 * Notifies the clients of an artist who deletes their account, and keeps what these clients may still read. There may
 * be thousands of clients. Each batch notifies some of them and deletes their records in one transaction, so that
 * nobody is notified twice after an interruption.
 */
import { and, desc, eq, exists, gt, inArray, isNull, sql, type SQL } from 'drizzle-orm';
import type { Person } from '../../auth/person.ts';
import { chunk } from '../../base/chunk.ts';
import { DAY, isPast, isoNow } from '../../base/clock.ts';
import { isUpcoming } from '../../calendar/entries.ts';
import { seatWaiting } from '../../calendar/seating.ts';
import { yieldToEventLoop, type Database } from '../../database/connect.ts';
import { calendarEntries } from '../../database/schema/calendar.ts';
import { studioRequests, submissions, threadItems } from '../../database/schema/projects.ts';
import { enqueueMails, skipUndoDelay } from '../../outbox/enqueue.ts';
import { announceCancellation } from '../../submissions/appointments/appointment-mails.ts';
import { askDeskToNotify } from '../../submissions/appointments/desk-notices.ts';
import { readDeposit, readDeposits } from '../../submissions/deposits.ts';
import {
  clientOf,
  forClient,
  lockSubmissions,
  type LockedSubmission,
} from '../../submissions/locked-submission.ts';
import { withdrawDates } from '../../submissions/offered-dates.ts';
import { OPEN_STATES } from '../../submissions/stages.ts';
import { addToThread } from '../../submissions/thread-items.ts';
import { closingCause } from '../../submissions/undo.ts';
import { bridgeHandOvers } from '../../submissions/views/hand-overs.ts';
import { keepReplies } from '../../submissions/lifecycle/kept-replies.ts';
import { WITH_NOBODY } from '../../submissions/lifecycle/studio-requests.ts';

type Leaver = Pick<Person, 'id' | 'email' | 'emailProven' | 'artist'>;

/** Batch size for clients with an upcoming appointment. */
const TOLD_TOGETHER = 10;
/** Batch size for requests without an upcoming appointment. */
const DELETE_BATCH_SIZE = 100;
/** After this long without a message, clients no longer expect a reply and aren't notified. */
const FORGOTTEN = 365 * DAY;

/**
 * Notifies clients with appointments first, then those waiting for a reply. Continues after a failure, and throws the
 * first error at the end.
 */
export async function partFromClients(db: Database, leaver: Leaver): Promise<void> {
  const { id, personId, submissionId, startsAt, endsAt } = calendarEntries;
  // Includes an appointment in progress, which still occupies a station.
  const isNotOver = gt(endsAt, sql`now()`);
  const withoutRequest = await db
    .select({ id })
    .from(calendarEntries)
    .where(and(eq(personId, leaver.id), isNotOver, isNull(submissionId)))
    .orderBy(startsAt);
  const faults = await inBatches(db, withoutRequest, TOLD_TOGETHER, async (tx, ids) => {
    await tellWhoComes(tx, leaver, inArray(id, ids));
    await clearTime(tx, inArray(id, ids));
  });
  if (leaver.artist) faults.push(...(await endAllRequests(db, leaver, leaver.artist.id)));
  if (faults.length) throw faults[0];
}

async function endAllRequests(db: Database, leaver: Leaver, artistId: string): Promise<Error[]> {
  const coming = db
    .select()
    .from(calendarEntries)
    .where(and(eq(calendarEntries.submissionId, submissions.id), isUpcoming));
  const requests = await db
    .select({ id: submissions.id, isAwaited: sql<boolean>`${exists(coming)}` })
    .from(submissions)
    .where(eq(submissions.artistId, artistId))
    .orderBy(desc(inArray(submissions.state, OPEN_STATES)));
  const awaited = requests.filter(({ isAwaited }) => isAwaited);
  const others = requests.filter(({ isAwaited }) => !isAwaited);
  const end = (tx: Database, ids: string[]) => endRequests(tx, leaver, ids);
  const faults = await inBatches(db, awaited, TOLD_TOGETHER, end);
  return [...faults, ...(await inBatches(db, others, DELETE_BATCH_SIZE, end))];
}

/**
 * Processes the rows in batches, and retries a failed batch row by row. Rows that fail again are kept, and their errors
 * returned.
 */
async function inBatches(
  db: Database,
  rows: readonly { readonly id: string }[],
  size: number,
  work: (tx: Database, ids: string[]) => Promise<void>,
): Promise<Error[]> {
  const faults: Error[] = [];
  for (const some of chunk(rows, size)) {
    const ids = some.map(({ id }) => id);
    try {
      await db.transaction((tx) => work(tx, ids));
    } catch (cause) {
      // Throws if the database is unavailable: the other rows would fail too.
      await db.execute(sql`SELECT`);
      if (size > 1) faults.push(...(await inBatches(db, some, 1, work)));
      else faults.push(new Error(`Appointment or request ${ids[0]} could not be deleted`, { cause }));
    }
    await yieldToEventLoop();
  }
  return faults;
}

async function endRequests(tx: Database, leaver: Leaver, ids: string[]): Promise<void> {
  const requests = await lockSubmissions(tx, inArray(submissions.id, ids));
  const locked = requests.map(({ submission }) => submission.id);
  const appointments = inArray(calendarEntries.submissionId, locked);
  await tellWhoComes(tx, leaver, appointments);
  // Withdraws the offered dates, and sends mails that were still delayed for undo.
  await withdrawDates(tx, locked);
  await skipUndoDelay(tx, ...locked.map(closingCause));
  await tellWhoWaits(tx, leaver, requests);
  const where = inArray(submissions.id, locked);
  await keepReplies(tx, where, { artistGoes: true });
  await bridgeHandOvers(tx, where);
  await clearTime(tx, appointments);
  // The desk of the artist's former studio may have reopened a request while the account was closing.
  const { submissionId, assigneeId, state } = studioRequests;
  const isTheirs = and(inArray(submissionId, locked), isNull(assigneeId), eq(state, 'ASSIGNED'));
  await tx.update(studioRequests).set(WITH_NOBODY).where(isTheirs);
  await tx.delete(submissions).where(where);
}

async function tellWhoComes(tx: Database, leaver: Leaver, where: SQL): Promise<void> {
  const coming = await tx
    .select()
    .from(calendarEntries)
    .where(and(where, isUpcoming))
    .orderBy(calendarEntries.id)
    .for('update');
  for (const entry of coming) {
    const { submissionId, startsAt } = entry;
    if (submissionId) {
      const data = { reason: 'ARTIST', startsAt };
      await addToThread(tx, submissionId, { side: 'ARTIST', kind: 'CANCELLED', data });
    }
    const depositCents = submissionId ? (await readDeposit(tx, submissionId)).openCents : 0;
    const why = { reason: 'ACCOUNT_DELETED', depositCents } as const;
    await announceCancellation(tx, entry, why, wayBack(leaver, depositCents));
  }
  await askDeskToNotify(
    tx,
    coming.map((entry) => ({ entry })),
    true,
  );
}

async function tellWhoWaits(
  tx: Database,
  leaver: Leaver,
  requests: readonly LockedSubmission[],
): Promise<void> {
  const ids = requests.map(({ submission }) => submission.id);
  const depositOf = await readDeposits(tx, ids);
  const { submissionId, createdAt } = threadItems;
  const lately = await tx
    .selectDistinct({ submissionId })
    .from(threadItems)
    .where(and(inArray(submissionId, ids), gt(createdAt, isoNow(-FORGOTTEN))));
  const remembered = new Set(lately.map((item) => item.submissionId));
  const mails = requests.flatMap((locked) => {
    const { id, state } = locked.submission;
    const { openCents } = depositOf(id);
    const to = clientOf(locked.project);
    // Clients of a studio are only notified about a deposit, because its desk finds them another artist.
    const isWaiting =
      OPEN_STATES.includes(state) && locked.project.entryMode !== 'STUDIO' && remembered.has(id);
    const isOwed = openCents > 0 && state !== 'ACCEPTED';
    if (!to || (!isWaiting && !isOwed)) return [];
    const data = { ...forClient(locked), depositCents: openCents, isPlain: !leaver.emailProven };
    return { template: 'artist-gone' as const, to, data, replyTo: wayBack(leaver, openCents) };
  });
  await enqueueMails(tx, mails);
}

/** The reply address for clients who may have paid a deposit. */
const wayBack = ({ email }: Leaver, depositCents: number) => (depositCents ? email : undefined);

/** Deletes calendar entries, and assigns the freed stations to appointments without a station. */
async function clearTime(tx: Database, where: SQL): Promise<void> {
  const { studioId, stationId, endsAt } = calendarEntries;
  const cleared = await tx.delete(calendarEntries).where(where).returning({ studioId, stationId, endsAt });
  const seated = cleared.filter((entry) => entry.stationId && !isPast(entry.endsAt));
  for (const id of new Set(seated.map((entry) => entry.studioId))) await seatWaiting(tx, id);
}
