import { setTimeout as wait } from 'node:timers/promises';
import type { FastifyBaseLogger } from 'fastify';
import { HOUR, MINUTE, SECOND } from './base/clock.ts';
import { describeError } from './base/errors.ts';
import type { Settings } from './base/settings.ts';
import { reuseRoom, type Connection } from './database/connect.ts';
import { roomIn } from './database/embedded.ts';
import { CALENDAR_JOBS, jobRunner, THOROUGH_JOBS, type Job } from './jobs.ts';
import { applePush } from './outbox/apple.ts';
import { firebasePush } from './outbox/firebase.ts';
import { sendDue } from './outbox/send-due.ts';
import { mailTransport } from './outbox/transport.ts';

/** Photos, and often the database too, are on this disk. Once it is full, nobody can send anything. */
const ENOUGH_ROOM_MB = 1024;

interface Workers {
  /** Waits for what is under way. */
  stop(): Promise<void>;
}

/** Starts what the server does without being asked: sending mails, and the jobs. */
export function startWorkers(connection: Connection, settings: Settings, log: FastifyBaseLogger): Workers {
  const { db } = connection;
  const { webOrigin, sessionSecret: secret, firebase, apple, rateLimits } = settings;
  const providers = { ANDROID: firebase && firebasePush(firebase), IOS: apple && applePush(apple) };
  const sendLetter = mailTransport(settings, log);
  const outgoing = { db, webOrigin, secret, sendLetter, providers, log, rateLimits };
  const end = new AbortController();

  async function repeat(pause: number, work: () => Promise<void>): Promise<void> {
    while (!end.signal.aborted) {
      await work().catch((error) => log.error({ error: describeError(error) }, 'a worker failed'));
      await wait(pause, undefined, { signal: end.signal }).catch(() => undefined);
    }
  }
  const indexes: Job = {
    name: 'indexes',
    every: 5 * MINUTE,
    run: () => connection.buildIndexes(end.signal),
  };
  const room: Job = { name: 'room of deleted rows', every: HOUR, run: () => reuseRoom(db) };
  const upkeep = connection.embedded ? room : indexes;
  const disk: Job = {
    name: 'room on the disk',
    every: 5 * MINUTE,
    run: async () => {
      const roomMb = roomIn(settings.dataDir);
      if (roomMb < ENOUGH_ROOM_MB) throw new Error(`${roomMb} MB are left for ${settings.dataDir}`);
    },
  };
  /** Beside other servers. */
  const here = (...jobs: Job[]) => jobRunner({ db, alone: (work) => work() }, settings, log, jobs);
  const thorough = jobRunner(connection, settings, log, THOROUGH_JOBS, 'thorough');
  const calendars = jobRunner(connection, settings, log, CALENDAR_JOBS, 'calendars');
  // A database that takes no new connection, such as on a full disk, keeps all jobs from beginning: that fails, too.
  const running = [
    repeat(5 * SECOND, here({ name: 'mails', run: () => sendDue(outgoing, 'MAIL') })),
    repeat(5 * SECOND, here({ name: 'pushes', run: () => sendDue(outgoing, 'PUSH') })),
    repeat(30 * SECOND, here({ name: 'all jobs', run: jobRunner(connection, settings, log) })),
    repeat(30 * SECOND, here({ name: 'thorough jobs', run: thorough })),
    repeat(30 * SECOND, here({ name: 'calendars', run: calendars })),
    repeat(30 * SECOND, here(upkeep, disk)),
  ];

  return {
    async stop() {
      end.abort();
      await Promise.all(running);
    },
  };
}
