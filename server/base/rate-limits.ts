/**
 * Rate limits. The table says what is counted, for whom, how many are allowed, and within what time. Refused
 * requests don't count, unless a limit has `tries`. A request is never refused because of the emails that it
 * causes: `outbox/throttle.ts` delays them.
 */
import { AsyncLocalStorage } from 'node:async_hooks';
import { and, eq, gt } from 'drizzle-orm';
import type { FastifyInstance, FastifyRequest } from 'fastify';
import type { Instant } from '../../contract/shared.ts';
import { msg } from '../../src/app/domain/translate.ts';
import type { Database } from '../database/connect.ts';
import { beforeCommit, isInRequestTransaction } from '../database/request-transaction.ts';
import { rateCounters } from '../database/schema/accounts.ts';
import { DAY, HOUR, isoNow, MINUTE } from './clock.ts';
import { describeError, HttpError } from './errors.ts';
import {
  addHits,
  counterOf,
  countersOf,
  countWithinLimits,
  readAllowedFrom,
  type Counter,
  type Limit,
} from './rate-counters.ts';

interface Kind {
  /** Message for users who reach a limit. The app adds the time at which they can try again. */
  readonly says: string;
  /** The email address in the request may belong to a stranger. */
  readonly toStranger?: true;
  readonly limits: readonly Limit[];
}

/**
 * Limits per IP address are generous: everybody at a convention shares one, and so do thousands of phones of
 * a mobile carrier.
 */
const LIMITS = {
  /** Also counts checks of the current password. */
  signIn: {
    says: msg('Troppi tentativi di fila.'),
    limits: [{ within: 15 * MINUTE, tries: true, perIp: 1000, perEmailAndIp: 10 }],
  },
  signUp: {
    says: msg('Da questa rete sono arrivate troppe iscrizioni.'),
    toStranger: true,
    limits: [
      { within: HOUR, perIp: 600 },
      { within: HOUR, tries: true, perIp: 3000 },
    ],
  },
  passwordLink: {
    says: msg(
      'Troppi link chiesti di fila. Guarda nella posta, anche fra lo spam: l’ultimo arrivato vale un’ora.',
    ),
    limits: [{ within: HOUR, perIp: 300, perEmail: 5 }],
  },
  /** Every uploaded image takes up disk space for at least a day, and anybody can create accounts. */
  upload: {
    says: msg('Troppe immagini in poco tempo.'),
    limits: [
      // New artists upload the work of many years at once.
      { within: HOUR, perUser: 600 },
      { within: DAY, perIp: 6000 },
      { within: DAY, tries: true, perIp: 20_000 },
    ],
  },
  /**
   * Forms that visitors can send without an account: projects, alerts, claims, waiting lists and
   * pre-registrations.
   */
  visitorWrite: {
    says: msg('Troppe richieste in poco tempo.'),
    toStranger: true,
    limits: [
      { within: HOUR, perIp: 3000, perUser: 60, perEmail: 300, perEmailAndIp: 30, perPlaceAndIp: 400 },
    ],
  },
  /** Drafts notify nobody, but each is stored for months. */
  newDraft: {
    says: msg('Da questa rete sono partiti troppi progetti.'),
    limits: [{ within: HOUR, perIp: 3000 }],
  },
  /** Keeps users from having too many studios, because every request reads all studios of its caller. */
  newStudio: {
    says: msg('Hai aperto troppi studi in un giorno.'),
    limits: [{ within: DAY, perUser: 20 }],
  },
  /** Requests that do nothing but send an email, such as an invitation. */
  mailToStranger: {
    says: msg('Troppe email a chi non ti ha ancora scritto.'),
    toStranger: true,
    limits: [
      { within: HOUR, perUser: 60 },
      { within: DAY, perUser: 300, perEmail: 300, perEmailAndIp: 30 },
    ],
  },
  /** Emails with names and texts of the sender's choice, to people who may never have heard of us. */
  invitation: {
    says: msg('Da questa rete sono partiti troppi inviti.'),
    limits: [{ within: DAY, perIp: 400 }],
  },
  /** Applies until the sender's own email address is verified, because anybody can sign up with a new one. */
  unprovenInvitation: {
    says: msg('Troppi inviti da un indirizzo non confermato: conferma la tua email per mandarne altri.'),
    limits: [{ within: DAY, perUser: 20 }],
  },
} as const satisfies Record<string, Kind>;

/**
 * Counts different email addresses, however often each is entered. This limits spam, because senders have to
 * enter the addresses of strangers.
 */
const NEW_ADDRESS_LIMITS: readonly Limit[] = [
  { within: HOUR, perIp: 800 },
  { within: DAY, perIp: 4000 },
];

/** The counters that each request in flight has incremented. */
const countedFor = new WeakMap<FastifyRequest, Counter[]>();

/** Counts a request against its limits. Throws if one of them is exceeded. */
export type RateLimit = (kind: keyof typeof LIMITS, request: FastifyRequest, email?: string) => Promise<void>;

/** Limits that hold across servers and restarts, counted in the database. */
export function rateLimiter(db: Database, enabled: boolean): RateLimit {
  return async (name, request, typed) => {
    if (!enabled) return;
    const { says, limits, toStranger }: Kind = LIMITS[name];
    const { slug, id } = request.params as { slug?: string; id?: string };
    const email = typed?.trim().toLowerCase();
    // Don't count users' own email addresses. Otherwise strangers could block an address by typing it.
    const isOwn = toStranger && email === request.caller?.email;
    const who = { ...callerOf(request), place: slug ?? id, email: isOwn ? undefined : email };
    const counters = countersOf(name, limits, who);
    if (email && toStranger && !isOwn) counters.push(...(await newAddress(db, who.network, email)));
    const refuseUntil = (until: Instant | null) => {
      if (until) throw new HttpError('RATE_LIMITED', { message: says, until });
    };
    const count = async () => {
      const [until] = await db.transaction((tx) => countWithinLimits(tx, [counters]));
      refuseUntil(until);
    };
    if (isInRequestTransaction()) {
      // Count at the very end, because similar requests wait for the locked counters until the transaction
      // ends. If the request is refused, the rollback undoes the count.
      refuseUntil(await readAllowedFrom(db, counters));
      return beforeCommit(count);
    }
    await count();
    countedFor.set(request, [...(countedFor.get(request) ?? []), ...counters]);
  };
}

export const callerOf = ({ ip, caller }: FastifyRequest) => ({ network: network(ip), userId: caller?.id });

/** Returns the counters for a new email address. Empty if this network has already used it in the last 24 hours. */
async function newAddress(db: Database, network: string, email: string): Promise<Counter[]> {
  const mark = counterOf('newAddress', `${network} ${email}`, Infinity, { within: DAY });
  const { key, windowStart, hits } = rateCounters;
  const isKnown = and(eq(key, mark.key), gt(windowStart, isoNow(-DAY)), gt(hits, 0));
  if (await db.$count(rateCounters, isKnown)) return [];
  return [...countersOf('newAddress', NEW_ADDRESS_LIMITS, { network }), mark];
}

const requestStorage = new AsyncLocalStorage<FastifyRequest>();

/** The request that the current code runs in. Undefined in jobs. */
export const currentRequest = (): FastifyRequest | undefined => requestStorage.getStore();

/** Sets up `currentRequest`, and subtracts refused requests from their counters. */
export function trackRequests(app: FastifyInstance, db: Database): void {
  app.addHook('preHandler', (request, _reply, done) => requestStorage.run(request, done));
  app.addHook('onSend', async (request, reply) => {
    if (reply.statusCode < 400) return;
    const counters = (countedFor.get(request) ?? []).filter(({ limit }) => !limit.tries);
    // An error thrown here would be sent as the response, with the database's own message.
    await addHits(db, counters, -1).catch((error) =>
      request.log.error(
        { error: describeError(error) },
        'A rejected request still counts towards its rate limit',
      ),
    );
  });
}

/** Maximum number of requests for all signed-out visitors of one network, and for one session. */
const CALLS_A_MINUTE = { network: 6000, session: 600 };

/**
 * Limits the total number of requests of a client. Storing every request would be too slow, so each server
 * counts its own.
 */
export function burstLimiter(): (ip: string, sessionId: string | null) => void {
  const calls = new Map<string, number>();
  let minute = 0;
  return (ip, sessionId) => {
    // Don't limit server-side rendering: it calls from localhost on behalf of every visitor.
    if (isThisMachine(ip)) return;
    const now = Math.floor(Date.now() / MINUTE);
    if (now !== minute) {
      calls.clear();
      minute = now;
    }
    const key = sessionId ?? network(ip);
    const count = (calls.get(key) ?? 0) + 1;
    calls.set(key, count);
    if (count > CALLS_A_MINUTE[sessionId ? 'session' : 'network']) throw new HttpError('RATE_LIMITED');
  };
}

export const isThisMachine = (ip: string): boolean => ['127.0.0.1', '::1', '::ffff:127.0.0.1'].includes(ip);

/**
 * Identifies a client's network: an IPv4 address, or the first half of an IPv6 address, whose second half a
 * client can choose.
 */
export function network(ip: string): string {
  if (ip.includes('.')) return ip.replace('::ffff:', '');
  return ip.split('::')[0].split(':').slice(0, 4).join(':');
}
