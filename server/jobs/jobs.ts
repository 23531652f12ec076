import type { FastifyBaseLogger } from 'fastify';
import { DEFAULT_TIME_ZONE, minutesOfDay } from '../../src/app/domain/dates/day-keys.ts';
import { endClosedAccounts, forgetClients } from '../areas/account/deletion.ts';
import { fireAlerts } from '../areas/alerts/firing.ts';
import { LinkedCalendars } from '../areas/artist-calendar/linked-calendar.ts';
import { refreshNextDates } from '../areas/directory/next-dates.ts';
import { remindOfGuests, remindOfUnanswered, remindOfUnassigned } from '../areas/studios/reminders.ts';
import { DAY, HOUR, isoNow, isPast, MINUTE } from '../base/clock.ts';
import { describeError } from '../base/errors.ts';
import type { Settings } from '../base/settings.ts';
import { closeAllFullBooks } from '../calendar/closing-books.ts';
import type { Connection, Database, Work } from '../database/connect.ts';
import { deleteExpiredIdempotencyKeys } from '../http/idempotency.ts';
import { addMissingBackgrounds } from '../media/backgrounds.ts';
import { deleteUnusedImages } from '../media/unused-images.ts';
import {
  keepMissedDates,
  releaseUnpaidDates,
  remindOfDeposits,
  warnOfUnpaidDates,
} from '../submissions/appointments/deadlines.ts';
import {
  remindOfAppointments,
  remindOfProposals,
  remindOfWaitingClients,
} from '../submissions/appointments/reminders.ts';
import { findLostPlaces } from '../submissions/appointments/workplace-changes.ts';
import { ABANDONED, EXPIRED } from './retention.ts';

/**
 * A background job. It processes due rows in small transactions and may run twice on the same rows, so its
 * writes must be idempotent.
 */
export interface Job {
  readonly name: string;
  /** Minimum time between two runs. If absent, the job runs every time that the runner does. */
  readonly every?: number;
  /** Runs only by day, because it notifies people. */
  readonly byDay?: boolean;
  run(db: Database, settings: Settings): Promise<unknown>;
}

export const JOBS: readonly Job[] = [
  ...EXPIRED,
  { name: 'expired idempotency keys', every: 5 * MINUTE, run: deleteExpiredIdempotencyKeys },
  { name: 'contacts of deleted accounts', every: HOUR, run: forgetClients },
  { name: 'alerts', run: fireAlerts },
  { name: 'next dates in the directory', run: refreshNextDates },
  {
    name: 'unpaid dates',
    run: async (db) => {
      await keepMissedDates(db);
      await releaseUnpaidDates(db);
    },
  },
  { name: 'reminders of deposits', every: 5 * MINUTE, byDay: true, run: remindOfDeposits },
  { name: 'deposits that artists should confirm', every: 5 * MINUTE, byDay: true, run: warnOfUnpaidDates },
  { name: 'appointments without a place', every: HOUR, byDay: true, run: findLostPlaces },
  { name: 'reminders of appointments', every: 5 * MINUTE, byDay: true, run: remindOfAppointments },
  { name: 'reminders of proposals', every: 5 * MINUTE, byDay: true, run: remindOfProposals },
  { name: 'clients who wait for an artist', every: HOUR, byDay: true, run: remindOfWaitingClients },
  { name: 'requests without an artist', every: 5 * MINUTE, byDay: true, run: remindOfUnassigned },
  {
    name: 'requests that artists have not responded to',
    every: 5 * MINUTE,
    byDay: true,
    run: remindOfUnanswered,
  },
  { name: 'guests about to arrive', every: 5 * MINUTE, byDay: true, run: remindOfGuests },
];

/**
 * Jobs that repair data stored by versions older than the migration in `olderThan`. Delete a job once every
 * database in use has been opened by a newer version.
 */
const BACKFILLS: readonly (Job & { readonly olderThan: string })[] = [
  {
    name: 'drawings without a background',
    olderThan: '0099_pictures_with_a_ground.sql',
    run: (db, { dataDir }) => addMissingBackgrounds(db, dataDir),
  },
];

/** Slow jobs that go through whole tables. They run separately, so that they don't delay alerts. */
export const THOROUGH_JOBS: readonly Job[] = [
  { name: 'closed accounts', run: endClosedAccounts },
  ...ABANDONED,
  {
    name: 'unused pictures',
    every: DAY,
    run: (db, { dataDir }) => deleteUnusedImages(db, dataDir),
  },
  { name: 'full books', every: HOUR, run: closeAllFullBooks },
  ...BACKFILLS,
];

/** Jobs that wait for external servers. They run separately, so that they don't delay reminders. */
export const CALENDAR_JOBS: readonly Job[] = [
  {
    name: 'linked calendars',
    every: 15 * MINUTE,
    run: (db, settings) => new LinkedCalendars(db, settings).syncAll(),
  },
];

/** Whether it is between 9:00 and 21:00 in Italy. */
function isDay(): boolean {
  const minute = minutesOfDay(DEFAULT_TIME_ZONE, Date.now());
  return minute >= 9 * 60 && minute < 21 * 60;
}

/** Maximum delay before a failed job is retried, however rarely it runs. */
const NEXT_TRY = 15 * MINUTE;
/**
 * Number of failures that make an incident. Fewer, or all within a minute, may just be a restart of the
 * database.
 */
const INCIDENT = 3;

interface Failures {
  readonly since: string;
  times: number;
  toldAt: number;
}

/**
 * Returns a function that runs the jobs that are due, unless another server is running jobs of the same kind.
 */
export function jobRunner(
  { db, alone }: Pick<Connection, 'db' | 'alone'>,
  settings: Settings,
  log: FastifyBaseLogger,
  jobs = JOBS,
  kind?: Work,
): () => Promise<void> {
  const lastRuns = new Map<Job, number>();
  const failing = new Map<Job, Failures>();
  const pauseOf = (job: Job) => Math.min(job.every ?? 0, failing.has(job) ? NEXT_TRY : Infinity);
  // Compare the absolute difference: after the clock has been set back, jobs would otherwise stop until it
  // catches up.
  const isDue = (job: Job) =>
    Math.abs(Date.now() - (lastRuns.get(job) ?? -Infinity)) >= pauseOf(job) && (!job.byDay || isDay());

  /**
   * Logs a single failure as an error. Repeated failures are an incident, logged once an hour until the job
   * succeeds.
   */
  function tell(job: Job, thrown: unknown): void {
    const failures = failing.get(job) ?? { since: isoNow(), times: 0, toldAt: -Infinity };
    failing.set(job, failures);
    failures.times++;
    const error = describeError(thrown);
    if (failures.times < INCIDENT || !isPast(failures.since, MINUTE))
      log.error({ error }, `job "${job.name}" failed`);
    else if (Date.now() - failures.toldAt >= HOUR) {
      failures.toldAt = Date.now();
      const { since, times } = failures;
      log.fatal({ error }, `INCIDENT: job "${job.name}" has failed ${times} times since ${since}`);
    }
  }

  return () =>
    alone(async () => {
      for (const job of jobs.filter(isDue)) {
        lastRuns.set(job, Date.now());
        try {
          await job.run(db, settings);
          failing.delete(job);
        } catch (error) {
          tell(job, error);
        }
      }
    }, kind);
}
