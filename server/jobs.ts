import { and, eq, inArray, isNull, lt, ne, notExists } from 'drizzle-orm';
import type { FastifyBaseLogger } from 'fastify';
import { DEFAULT_TIME_ZONE, minutesOfDay } from '../src/app/domain/day-keys.ts';
import { forgetClients } from './account/deletion.ts';
import { fireAlerts } from './alerts/firing.ts';
import { closeAllFullBooks } from './artists/closing-books.ts';
import { LinkedCalendars } from './calendar/linked-calendar.ts';
import { DAY, fromNow, HOUR, MINUTE } from './clock.ts';
import type { Connection, Database, Work } from './database/connect.ts';
import { addressKeys, mailLinks, outbox, rateCounters, sessions } from './database/schema/accounts.ts';
import { preregistrations } from './database/schema/alerts.ts';
import { profileClaims, waitlistEntries } from './database/schema/artists.ts';
import { openSlotClaims, openSlots } from './database/schema/calendar.ts';
import { projects, studioRequests, submissions } from './database/schema/projects.ts';
import { studioMembers } from './database/schema/studios.ts';
import { refreshNextDates } from './directory/next-dates.ts';
import { describeError } from './errors.ts';
import { takeStrandedAlong } from './exchange/changed-places.ts';
import {
  releaseUnpaidDates,
  remindOfAppointments,
  remindOfProposals,
  warnOfUnpaidDates,
} from './exchange/reminders.ts';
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
  const { ownerId, status, changedAt, contactEmail } = projects;
  const isGuests = isNull(ownerId);
  await db.delete(projects).where(and(isGuests, eq(status, 'DRAFT'), lt(changedAt, fromNow(-180 * DAY))));
  // The client's account is gone, and so is everybody who had the project.
  const requests = db.select().from(submissions).where(eq(submissions.projectId, projects.id));
  const atDesks = db.select().from(studioRequests).where(eq(studioRequests.projectId, projects.id));
  await db
    .delete(projects)
    .where(and(isGuests, eq(status, 'SENT'), isNull(contactEmail), notExists(requests), notExists(atDesks)));

  const pastPlaces = db.select({ id: openSlots.id }).from(openSlots).where(lt(openSlots.endsAt, monthAgo));
  await db.delete(openSlotClaims).where(inArray(openSlotClaims.openSlotId, pastPlaces));
  const { status: membership, inviteExpiresAt } = studioMembers;
  await db.delete(studioMembers).where(and(eq(membership, 'INVITED'), lt(inviteExpiresAt, monthAgo)));
  const { userId, createdAt: joinedAt } = waitlistEntries;
  await db.delete(waitlistEntries).where(and(isNull(userId), lt(joinedAt, fromNow(-2 * 365 * DAY))));
  // Only decided claims have this moment.
  await db.delete(profileClaims).where(lt(profileClaims.reviewedAt, yearAgo));
  const { trapped, createdAt: registeredAt } = preregistrations;
  await db.delete(preregistrations).where(and(trapped, lt(registeredAt, yearAgo)));
}
