/**
 * Data retention: jobs that delete old data. The privacy page states how long personal data is kept. Each
 * kind of data has its own job, so that a failure doesn't stop the others. Jobs delete in batches, because
 * the tables grow over the years.
 */
import {
  and,
  eq,
  gte,
  inArray,
  isNotNull,
  isNull,
  lt,
  ne,
  notExists,
  notInArray,
  or,
  sql,
  type SQL,
} from 'drizzle-orm';
import type { PgColumn, PgTable } from 'drizzle-orm/pg-core';
import { chunk } from '../base/chunk.ts';
import { DAY, HOUR, isoNow } from '../base/clock.ts';
import { yieldToEventLoop, type Database } from '../database/connect.ts';
import {
  EMPTIED,
  mailLinks,
  outbox,
  rateCounters,
  sessions,
  urlKeys,
  users,
} from '../database/schema/accounts.ts';
import { alertEvents, alertRules, preregistrations } from '../database/schema/alerts.ts';
import { profileClaims, waitlistEntries } from '../database/schema/artists.ts';
import { calendarEntries, openSlotClaims, openSlots } from '../database/schema/calendar.ts';
import { keptReplies, projects, studioRequests, submissions } from '../database/schema/projects.ts';
import { studioGuests, studioMembers, studios } from '../database/schema/studios.ts';
import type { Job } from './jobs.ts';

const MONTH = 30 * DAY;
const YEAR = 365 * DAY;
const ago = (time: number) => isoNow(-time);

/** Data that has expired and is of no use to anybody. */
export const EXPIRED: readonly Job[] = [
  hourly('old rate-limit counters', (db) =>
    db.delete(rateCounters).where(lt(rateCounters.windowStart, ago(DAY))),
  ),
  hourly('ended sessions', (db) => deleteInBatches(db, sessions, lt(sessions.expiresAt, isoNow()))),
  hourly('expired URL keys', (db) => db.delete(urlKeys).where(lt(urlKeys.expiresAt, isoNow()))),
  // Keep expired links for a month, so that opening one can still explain why it no longer works.
  hourly('old links', (db) => db.delete(mailLinks).where(lt(mailLinks.expiresAt, ago(MONTH)))),
  // Keep the content of undelivered messages for a month.
  hourly('contents of undelivered mails', (db) =>
    db
      .update(outbox)
      .set(EMPTIED)
      .where(and(lt(outbox.droppedAt, ago(MONTH)), ne(outbox.data, {}))),
  ),
  // Keep messages for three months: their deduplication keys stop the same news from being sent twice.
  // Messages still unsent by then are outdated.
  hourly('old mails', (db) => deleteInBatches(db, outbox, lt(outbox.createdAt, ago(3 * MONTH)))),
  // Keep alerts for a year, so that users can look back at them. Deduplication needs only the last day.
  hourly('old alert events', (db) => deleteInBatches(db, alertEvents, lt(alertEvents.occurredAt, ago(YEAR)))),
];

/**
 * Data that nobody will come back to delete, such as guests' drafts, unaccepted invitations and studios that
 * closed long ago.
 */
export const ABANDONED: readonly Job[] = [
  // Also deletes the requests at the studio's desk.
  daily('studios closed long ago', (db) => deleteInBatches(db, studios, lt(studios.closedAt, ago(2 * YEAR)))),
  daily('guests’ drafts', (db) => {
    const isDraft = and(isNull(projects.ownerId), eq(projects.status, 'DRAFT'));
    return deleteInBatches(db, projects, and(isDraft, lt(projects.changedAt, ago(6 * MONTH))));
  }),
  daily('projects that no artist or studio has any more', (db) => {
    const { ownerId, status, sentAt, contactEmail } = projects;
    const mayBe = or(isNull(contactEmail), lt(sentAt, ago(2 * YEAR)));
    const isGuests = and(isNull(ownerId), eq(status, 'SENT'), mayBe);
    return deleteInBatches(db, projects, and(isGuests, isWithNobody(db)), isGuests);
  }),
  daily('claims of past open slots', (db) => {
    const past = db
      .select({ id: openSlots.id })
      .from(openSlots)
      .where(lt(openSlots.endsAt, ago(MONTH)));
    return deleteInBatches(db, openSlotClaims, inArray(openSlotClaims.openSlotId, past));
  }),
  daily('invitations that nobody accepted', (db) => {
    const { status, inviteExpiresAt } = studioMembers;
    return deleteInBatches(db, studioMembers, and(eq(status, 'INVITED'), lt(inviteExpiresAt, ago(MONTH))));
  }),
  daily('guests on waiting lists', (db) => {
    const { userId, createdAt } = waitlistEntries;
    return deleteInBatches(db, waitlistEntries, and(isNull(userId), lt(createdAt, ago(2 * YEAR))));
  }),
  daily('guests’ alerts', (db) => {
    const { userId, activeSince } = alertRules;
    return deleteInBatches(db, alertRules, and(isNull(userId), lt(activeSince, ago(2 * YEAR))));
  }),
  daily('claims of pages', (db) => {
    // `reviewedAt` is set only on decided claims.
    const { reviewedAt, changedAt } = profileClaims;
    const isUndecided = and(isNull(reviewedAt), lt(changedAt, ago(2 * YEAR)));
    return deleteInBatches(db, profileClaims, or(lt(reviewedAt, ago(YEAR)), isUndecided));
  }),
  daily('preregistrations', (db) => {
    const { trapped, createdAt, changedAt } = preregistrations;
    const isTrapped = and(trapped, lt(createdAt, ago(YEAR)));
    return deleteInBatches(db, preregistrations, or(isTrapped, lt(changedAt, ago(2 * YEAR))));
  }),
  daily('contacts of clients entered by artists and studios', (db) => forgetTypedContacts(db, ago(2 * YEAR))),
  daily('contacts of studios’ guests', (db) => {
    const { email, endsAt } = studioGuests;
    return db
      .update(studioGuests)
      .set({ email: null })
      .where(and(isNotNull(email), lt(endsAt, ago(2 * YEAR))));
  }),
];

function hourly(name: string, run: Job['run']): Job {
  return { name, every: HOUR, run };
}

function daily(name: string, run: Job['run']): Job {
  return { name, every: DAY, run };
}

/** Batch size for calendars. Some hold thousands of appointments. */
const CALENDAR_BATCH_SIZE = 50;

/** Runs `work` on one batch of ids at a time, and lets other queries run in between. */
async function inBatches<Id>(
  ids: readonly Id[],
  work: (some: Id[]) => Promise<unknown>,
  atOnce?: number,
): Promise<void> {
  for (const some of chunk(ids, atOnce)) {
    await work(some);
    await yieldToEventLoop();
  }
}

/**
 * Deletes the rows that match `where`, in batches. If `where` is slow, `among` should be a wider condition
 * that can use an index.
 */
async function deleteInBatches(
  db: Database,
  table: PgTable & { id: PgColumn },
  where: SQL | undefined,
  among = where,
): Promise<void> {
  const { id } = table;
  const found = await db.select({ id }).from(table).where(among);
  await inBatches(
    found.map((row) => row.id),
    // Repeat the condition: a row may have come back into use since it was found.
    (some) => db.delete(table).where(and(inArray(id, some), where)),
  );
}

/**
 * Matches projects that no artist or studio has any more. Guests who left an email address can still read the
 * replies they got, for two years.
 */
function isWithNobody(db: Database): SQL | undefined {
  const { id, contactEmail } = projects;
  const requests = db.select().from(submissions).where(eq(submissions.projectId, id));
  const atDesks = db.select().from(studioRequests).where(eq(studioRequests.projectId, id));
  const { projectId, keptAt } = keptReplies;
  const isLately = gte(keptAt, ago(2 * YEAR));
  const toldSince = db
    .select()
    .from(keptReplies)
    .where(and(eq(projectId, id), isLately));
  return and(or(isNull(contactEmail), notExists(toldSince)), notExists(requests), notExists(atDesks));
}

/**
 * Deletes the contact details that artists and studios have entered for clients who have had no appointment
 * since the given time, not even a cancelled one. Clients with an account keep theirs: the email address links the
 * appointment to the account.
 */
async function forgetTypedContacts(db: Database, since: string): Promise<void> {
  const { personId, clientEmail, clientPhone, submissionId, clientUserId, endsAt } = calendarEntries;
  /**
   * Matches appointments whose client has had none since. A single subquery lists all clients who had one:
   * comparing appointments with one another would take minutes.
   */
  const hadNoneSince = (mark: PgColumn, some: string[]) => {
    const recent = db
      .select({ personId, mark })
      .from(calendarEntries)
      .where(and(inArray(personId, some), isNotNull(mark), gte(endsAt, since)));
    return or(isNull(mark), notInArray(sql`(${personId}, ${mark})`, recent));
  };
  const account = db
    .select()
    .from(users)
    .where(and(eq(users.email, clientEmail), isNotNull(users.emailProvenAt)));
  const isOld = and(
    isNull(submissionId),
    isNull(clientUserId),
    or(isNotNull(clientEmail), isNotNull(clientPhone)),
    lt(endsAt, since),
  );
  const people = await db.selectDistinct({ id: personId }).from(calendarEntries).where(isOld);
  const forget = (some: string[]) =>
    db
      .update(calendarEntries)
      .set({ clientEmail: null, clientPhone: null })
      .where(
        and(
          inArray(personId, some),
          isOld,
          hadNoneSince(clientEmail, some),
          hadNoneSince(clientPhone, some),
          notExists(account),
        ),
      );
  await inBatches(
    people.map(({ id }) => id),
    forget,
    CALENDAR_BATCH_SIZE,
  );
}
