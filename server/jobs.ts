import { and, eq, gte, inArray, isNotNull, isNull, lt, ne, notExists, or } from 'drizzle-orm';
import { alias } from 'drizzle-orm/pg-core';
import type { FastifyBaseLogger } from 'fastify';
import { DEFAULT_TIME_ZONE, minutesOfDay } from '../src/app/domain/day-keys.ts';
import { forgetClients } from './account/deletion.ts';
import { fireAlerts } from './alerts/firing.ts';
import { deleteOldAnswers } from './answers.ts';
import { closeAllFullBooks } from './artists/closing-books.ts';
import { LinkedCalendars } from './calendar/linked-calendar.ts';
import { DAY, fromNow, HOUR, MINUTE } from './clock.ts';
import type { Connection, Database, Work } from './database/connect.ts';
import { addressKeys, mailLinks, outbox, rateCounters, sessions, users } from './database/schema/accounts.ts';
import { alertRules, preregistrations } from './database/schema/alerts.ts';
import { profileClaims, waitlistEntries } from './database/schema/artists.ts';
import { calendarEntries, openSlotClaims, openSlots } from './database/schema/calendar.ts';
import { keptReplies, projects, studioRequests, submissions } from './database/schema/projects.ts';
import { studioGuests, studioMembers, studios } from './database/schema/studios.ts';
import { refreshNextDates } from './directory/next-dates.ts';
import { describeError } from './errors.ts';
import { takeStrandedAlong } from './exchange/changed-places.ts';
import {
  releaseUnpaidDates,
  remindOfAppointments,
  remindOfProposals,
  warnOfUnpaidDates,
} from './exchange/reminders.ts';
import { groundStoredDrawings } from './media/grounds.ts';
import { deleteUnusedPictures } from './media/unused-pictures.ts';
import type { Settings } from './settings.ts';
import { remindOfGuests, remindOfUnassigned } from './studios/reminders.ts';

interface JobContext {
  readonly db: Database;
  readonly settings: Settings;
}

/**
 * What happens with time alone. A job works on due rows in small transactions and may run twice on the same
 * ones: its writes carry keys that make the second run change nothing.
 */
export interface Job {
  readonly name: string;
  /** The least time from one run to the next. Without it the job runs each time the runner wakes. */
  readonly every?: number;
  /** It writes to people, and waits for the morning. */
  readonly byDay?: boolean;
  run(context: JobContext): Promise<unknown>;
}

export const JOBS: readonly Job[] = [
  { name: 'old counters, sessions, links and mails', every: HOUR, run: ({ db }) => deleteOldRows(db) },
  { name: 'answers that nobody asks for again', every: 5 * MINUTE, run: ({ db }) => deleteOldAnswers(db) },
  { name: 'contacts of deleted accounts', every: HOUR, run: ({ db }) => forgetClients(db) },
  { name: 'alerts', run: ({ db }) => fireAlerts(db) },
  { name: 'next dates in the directory', run: ({ db }) => refreshNextDates(db) },
  { name: 'unpaid dates', run: ({ db }) => releaseUnpaidDates(db) },
  {
    name: 'dates about to be released',
    every: 5 * MINUTE,
    byDay: true,
    run: ({ db }) => warnOfUnpaidDates(db),
  },
  {
    name: 'reminders of appointments',
    every: 5 * MINUTE,
    byDay: true,
    run: ({ db }) => remindOfAppointments(db),
  },
  { name: 'reminders of proposals', every: 5 * MINUTE, byDay: true, run: ({ db }) => remindOfProposals(db) },
  {
    name: 'requests without an artist',
    every: 5 * MINUTE,
    byDay: true,
    run: ({ db }) => remindOfUnassigned(db),
  },
  {
    name: 'appointments in studios that their artists have left',
    every: HOUR,
    byDay: true,
    run: ({ db }) => takeStrandedAlong(db),
  },
  { name: 'guests about to arrive', every: 5 * MINUTE, byDay: true, run: ({ db }) => remindOfGuests(db) },
];

/** They go through everything there is, and nobody's alert waits for them. */
export const THOROUGH_JOBS: readonly Job[] = [
  { name: 'what nobody has come back for', every: DAY, run: ({ db }) => deleteAbandoned(db) },
  {
    name: 'unused pictures',
    every: HOUR,
    run: ({ db, settings }) => deleteUnusedPictures(db, settings.dataDir),
  },
  {
    name: 'drawings without a ground',
    run: ({ db, settings }) => groundStoredDrawings(db, settings.dataDir),
  },
  { name: 'full books', every: HOUR, run: ({ db }) => closeAllFullBooks(db) },
];

/** They wait for somebody else's servers, and nobody's reminder waits for them. */
export const CALENDAR_JOBS: readonly Job[] = [
  {
    name: 'linked calendars',
    every: 15 * MINUTE,
    run: ({ db, settings }) => new LinkedCalendars(db, settings).syncAll(),
  },
];

/** Between nine and nine in Italy. */
function isDay(): boolean {
  const minute = minutesOfDay(DEFAULT_TIME_ZONE, Date.now());
  return minute >= 9 * 60 && minute < 21 * 60;
}

/** Answers a function that runs the jobs whose time has come, unless another server is at this kind. */
export function jobRunner(
  { db, alone }: Connection,
  settings: Settings,
  log: FastifyBaseLogger,
  jobs = JOBS,
  kind?: Work,
): () => Promise<void> {
  const lastRuns = new Map<Job, number>();
  const isDue = (job: Job) =>
    Date.now() - (lastRuns.get(job) ?? -Infinity) >= (job.every ?? 0) && (!job.byDay || isDay());

  return () =>
    alone(async () => {
      for (const job of jobs.filter(isDue)) {
        lastRuns.set(job, Date.now());
        try {
          await job.run({ db, settings });
        } catch (error) {
          log.error({ error: describeError(error) }, `job "${job.name}" failed`);
        }
      }
    }, kind);
}

async function deleteOldRows(db: Database): Promise<void> {
  await db.delete(rateCounters).where(lt(rateCounters.windowStart, fromNow(-DAY)));
  await db.delete(sessions).where(lt(sessions.expiresAt, fromNow()));
  await db.delete(addressKeys).where(lt(addressKeys.expiresAt, fromNow()));
  // For a month a dead link can still say why it is dead.
  await db.delete(mailLinks).where(lt(mailLinks.expiresAt, fromNow(-30 * DAY)));
  // What could not be delivered can be read for a month.
  const isUndelivered = and(lt(outbox.droppedAt, fromNow(-30 * DAY)), ne(outbox.data, {}));
  await db.update(outbox).set({ data: {} }).where(isUndelivered);
  // Until then their keys keep the same news from going out twice. What couldn't be sent is no news any more.
  await db.delete(outbox).where(lt(outbox.createdAt, fromNow(-90 * DAY)));
}

/**
 * What people leave without an account, and invitations that were never accepted: nobody comes back to delete it. The
 * privacy page names these times.
 */
async function deleteAbandoned(db: Database): Promise<void> {
  const monthAgo = fromNow(-30 * DAY);
  const yearAgo = fromNow(-365 * DAY);
  const twoYearsAgo = fromNow(-2 * 365 * DAY);
  // With the requests that its desk had.
  await db.delete(studios).where(lt(studios.closedAt, twoYearsAgo));
  const { ownerId, status, changedAt, sentAt, contactEmail } = projects;
  const isGuests = isNull(ownerId);
  await db.delete(projects).where(and(isGuests, eq(status, 'DRAFT'), lt(changedAt, fromNow(-180 * DAY))));
  // Everybody who had the project is gone, and so is its client's account. Guests keep for a while what they were told.
  const requests = db.select().from(submissions).where(eq(submissions.projectId, projects.id));
  const atDesks = db.select().from(studioRequests).where(eq(studioRequests.projectId, projects.id));
  const { projectId, keptAt } = keptReplies;
  const toldSince = db
    .select()
    .from(keptReplies)
    .where(and(eq(projectId, projects.id), gte(keptAt, twoYearsAgo)));
  const isRead = or(isNull(contactEmail), and(lt(sentAt, twoYearsAgo), notExists(toldSince)));
  await db
    .delete(projects)
    .where(and(isGuests, eq(status, 'SENT'), isRead, notExists(requests), notExists(atDesks)));

  const pastPlaces = db.select({ id: openSlots.id }).from(openSlots).where(lt(openSlots.endsAt, monthAgo));
  await db.delete(openSlotClaims).where(inArray(openSlotClaims.openSlotId, pastPlaces));
  const { status: membership, inviteExpiresAt } = studioMembers;
  await db.delete(studioMembers).where(and(eq(membership, 'INVITED'), lt(inviteExpiresAt, monthAgo)));
  const { userId, createdAt: joinedAt } = waitlistEntries;
  await db.delete(waitlistEntries).where(and(isNull(userId), lt(joinedAt, twoYearsAgo)));
  await db.delete(alertRules).where(and(isNull(alertRules.userId), lt(alertRules.activeSince, twoYearsAgo)));
  // Only decided claims have been reviewed.
  const { reviewedAt, changedAt: claimedAt } = profileClaims;
  const isUndecided = and(isNull(reviewedAt), lt(claimedAt, twoYearsAgo));
  await db.delete(profileClaims).where(or(lt(reviewedAt, yearAgo), isUndecided));
  const { trapped, createdAt: registeredAt, changedAt: answeredAt } = preregistrations;
  await db
    .delete(preregistrations)
    .where(or(and(trapped, lt(registeredAt, yearAgo)), lt(answeredAt, twoYearsAgo)));
  await forgetTypedContacts(db, twoYearsAgo);
}

/**
 * The contacts that artists and studios have typed, once those people haven't come since the given moment. Whoever has an
 * account finds the appointment in it by the address.
 */
async function forgetTypedContacts(db: Database, since: string): Promise<void> {
  const { personId, clientEmail, clientPhone, submissionId, clientUserId, endsAt } = calendarEntries;
  const later = alias(calendarEntries, 'later');
  const isSameClient = or(eq(later.clientEmail, clientEmail), eq(later.clientPhone, clientPhone));
  const cameSince = db
    .select()
    .from(later)
    .where(and(eq(later.personId, personId), isSameClient, gte(later.endsAt, since)));
  const account = db
    .select()
    .from(users)
    .where(and(eq(users.email, clientEmail), isNotNull(users.emailProvenAt)));
  await db
    .update(calendarEntries)
    .set({ clientEmail: null, clientPhone: null })
    .where(
      and(
        isNull(submissionId),
        isNull(clientUserId),
        or(isNotNull(clientEmail), isNotNull(clientPhone)),
        lt(endsAt, since),
        notExists(cameSince),
        notExists(account),
      ),
    );
  await db.update(studioGuests).set({ email: null }).where(lt(studioGuests.endsAt, since));
}
