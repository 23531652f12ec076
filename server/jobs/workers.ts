import { setTimeout as wait } from 'node:timers/promises';
import type { FastifyBaseLogger } from 'fastify';
import { HOUR, MINUTE, SECOND } from '../base/clock.ts';
import type { Settings } from '../base/settings.ts';
import { vacuum, type Connection } from '../database/connect.ts';
import { freeDiskSpace } from '../database/embedded.ts';
import { applePush } from '../outbox/apple.ts';
import { firebasePush } from '../outbox/firebase.ts';
import { sendDue } from '../outbox/send-due.ts';
import { mailTransport } from '../outbox/transport.ts';
import { CALENDAR_JOBS, jobRunner, THOROUGH_JOBS, type Job } from './jobs.ts';

/**
 * Minimum free disk space. The disk holds photos and often the database: once it is full, nobody can send
 * anything.
 */
const ENOUGH_ROOM_MB = 1024;

interface Workers {
  /** Finishes the work in progress, then stops. */
  stop(): Promise<void>;
}

/** Starts the background work: sending emails and push notifications, and the jobs. */
export function startWorkers(connection: Connection, settings: Settings, log: FastifyBaseLogger): Workers {
  const { db } = connection;
  const { webOrigin, sessionSecret: secret, firebase, apple, rateLimits } = settings;
  const providers = { ANDROID: firebase && firebasePush(firebase), IOS: apple && applePush(apple) };
  const sendLetter = mailTransport(settings, log);
  const outgoing = { db, webOrigin, secret, sendLetter, providers, log, rateLimits };
  const end = new AbortController();

  /** Repeats the jobs until the server stops. Other servers may run the same jobs at the same time. */
  async function repeat(pause: number, ...jobs: Job[]): Promise<void> {
    const runDue = jobRunner({ db, alone: (work) => work() }, settings, log, jobs);
    while (!end.signal.aborted) {
      await runDue();
      await wait(pause, undefined, { signal: end.signal }).catch(() => undefined);
    }
  }

  const upkeep: Job = connection.embedded
    ? { name: 'vacuum', every: HOUR, run: vacuum }
    : { name: 'indexes', every: 5 * MINUTE, run: () => connection.buildIndexes(end.signal) };
  const disk: Job = {
    name: 'free disk space',
    every: 5 * MINUTE,
    run: async () => {
      const roomMb = freeDiskSpace(settings.dataDir);
      if (roomMb < ENOUGH_ROOM_MB)
        throw new Error(`Only ${roomMb} MB are free on the disk of ${settings.dataDir}`);
    },
  };
  const thorough = jobRunner(connection, settings, log, THOROUGH_JOBS, 'thorough');
  const calendars = jobRunner(connection, settings, log, CALENDAR_JOBS, 'calendars');
  // Each job runner is a job itself, so that its own failure is logged, for example when a full disk keeps
  // the database from accepting new connections.
  const running = [
    repeat(5 * SECOND, { name: 'mails', run: () => sendDue(outgoing, 'MAIL') }),
    repeat(5 * SECOND, { name: 'pushes', run: () => sendDue(outgoing, 'PUSH') }),
    repeat(30 * SECOND, { name: 'all jobs', run: jobRunner(connection, settings, log) }),
    repeat(30 * SECOND, { name: 'thorough jobs', run: thorough }),
    repeat(30 * SECOND, { name: 'calendars', run: calendars }),
    repeat(30 * SECOND, upkeep, disk),
  ];

  return {
    async stop() {
      end.abort();
      await Promise.all(running);
    },
  };
}
