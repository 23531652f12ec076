/**
 * How often somebody may do something. The table says what is counted, for whom, how many of it, and within what time. A
 * call that is refused, by a limit or for any other reason, doesn't count. Mails that follow a call never refuse it:
 * `outbox/pace.ts` lets them wait.
 */
import { AsyncLocalStorage } from 'node:async_hooks';
import { and, eq, gt } from 'drizzle-orm';
import type { FastifyInstance, FastifyRequest } from 'fastify';
import type { Instant } from '../../contract/shared.ts';
import { msg } from '../../src/app/domain/translate.ts';
import type { Database } from '../database/connect.ts';
import { rateCounters } from '../database/schema/accounts.ts';
import { doLast, isOneTransaction } from '../database/whole-calls.ts';
import { DAY, fromNow, HOUR, MINUTE } from './clock.ts';
import { addHits, countEach, counterOf, countersOf, readTurn, type Counter, type Limit } from './counters.ts';
import { describeError, Refusal } from './errors.ts';

interface Kind {
  /** What whoever reaches a limit reads. The app adds until when it holds. */
  readonly says: string;
  /** The address that is typed may be a stranger's. */
  readonly toStranger?: true;
  readonly limits: readonly Limit[];
}

/** All visitors of a fair share one network address, and so do thousands of phones of one company. */
const LIMITS = {
  /** Also of the current password. */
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
  /** Each picture fills the disk for a day, and anybody can make accounts. */
  upload: {
    says: msg('Troppe immagini in poco tempo.'),
    limits: [
      // Whoever moves here brings the work of years.
      { within: HOUR, perUser: 600 },
      { within: DAY, perIp: 6000 },
      { within: DAY, tries: true, perIp: 20_000 },
    ],
  },
  /** What visitors leave for artists and studios: projects, alerts, claims, their names on waiting lists. */
  visitorWrite: {
    says: msg('Troppe richieste in poco tempo.'),
    toStranger: true,
    limits: [
      { within: HOUR, perIp: 3000, perUser: 60, perEmail: 300, perEmailAndIp: 30, perPlaceAndIp: 400 },
    ],
  },
  /** Nobody hears of a draft, but each is kept for months. */
  newDraft: {
    says: msg('Da questa rete sono partiti troppi progetti.'),
    limits: [{ within: HOUR, perIp: 3000 }],
  },
  /** Each call reads the studios of whoever makes it. */
  newStudio: {
    says: msg('Hai aperto troppi studi in un giorno.'),
    limits: [{ within: DAY, perUser: 20 }],
  },

  /** Different addresses, however often each is typed. Whoever wants to write to strangers has to type them first. */
  newAddress: {
    says: msg('Da questa rete sono arrivati troppi indirizzi email nuovi.'),
    limits: [
      { within: HOUR, perIp: 800 },
      { within: DAY, perIp: 4000 },
    ],
  },
  /** Mails whose sending is all that was asked for, such as an invitation. */
  mailToStranger: {
    says: msg('Troppe email a chi non ti ha ancora scritto.'),
    toStranger: true,
    limits: [
      { within: HOUR, perUser: 60 },
      { within: DAY, perUser: 300, perEmail: 300, perEmailAndIp: 30 },
    ],
  },
  /** Names and texts of the sender's choice, sent to people who may never have heard of us. */
  invitation: {
    says: msg('Da questa rete sono partiti troppi inviti.'),
    limits: [{ within: DAY, perIp: 400 }],
  },
  /** Until the sender's own address has shown to be theirs: anybody can sign up with another one. */
  unprovenInvitation: {
    says: msg('Troppi inviti da un indirizzo non confermato: conferma la tua email per mandarne altri.'),
    limits: [{ within: DAY, perUser: 20 }],
  },
} as const satisfies Record<string, Kind>;

/** What calls that are under way have been counted for. */
const countedFor = new WeakMap<FastifyRequest, Counter[]>();

/** Counts a call against its limits; over one of them the call is refused. */
export type CountCall = (kind: keyof typeof LIMITS, request: FastifyRequest, email?: string) => Promise<void>;

/** Limits that hold across servers and restarts, counted in the database. */
export function callCounter(db: Database, enabled: boolean): CountCall {
  return async (name, request, typed) => {
    if (!enabled) return;
    const { says, limits, toStranger }: Kind = LIMITS[name];
    const { slug, id } = request.params as { slug?: string; id?: string };
    const email = typed?.trim().toLowerCase();
    // What others type must not keep people from using their own address.
    const isOwn = toStranger && email === request.caller?.email;
    const who = { ...callerOf(request), place: slug ?? id, email: isOwn ? undefined : email };
    const counters = countersOf(name, limits, who);
    if (email && toStranger && !isOwn) counters.push(...(await newAddress(db, who.network, email)));
    const refuseUntil = (until: Instant | null) => {
      if (until) throw new Refusal('RATE_LIMITED', { message: says, until });
    };
    const count = async () => {
      const [until] = await db.transaction((tx) => countEach(tx, [counters]));
      refuseUntil(until);
    };
    if (isOneTransaction()) {
      // Whoever counts the same would wait for all of the call. If that is refused, its count is undone with it.
      refuseUntil(await readTurn(db, counters));
      return doLast(count);
    }
    await count();
    countedFor.set(request, [...(countedFor.get(request) ?? []), ...counters]);
  };
}

export const callerOf = ({ ip, caller }: FastifyRequest) => ({ network: network(ip), userId: caller?.id });

/** An address counts once a day for its network. */
async function newAddress(db: Database, network: string, email: string): Promise<Counter[]> {
  const mark = counterOf('newAddress', `${network} ${email}`, Infinity, { within: DAY });
  const { key, windowStart, hits } = rateCounters;
  const isKnown = and(eq(key, mark.key), gt(windowStart, fromNow(-DAY)), gt(hits, 0));
  if (await db.$count(rateCounters, isKnown)) return [];
  return [...countersOf('newAddress', LIMITS.newAddress.limits, { network }), mark];
}

const calls = new AsyncLocalStorage<FastifyRequest>();

/** The call that something is done in. Jobs have none. */
export const currentCall = (): FastifyRequest | undefined => calls.getStore();

/** Lets what a call does know of it, and takes calls that were refused out of the count. */
export function watchCalls(app: FastifyInstance, db: Database): void {
  app.addHook('preHandler', (request, _reply, done) => calls.run(request, done));
  app.addHook('onSend', async (request, reply) => {
    if (reply.statusCode < 400) return;
    const counters = (countedFor.get(request) ?? []).filter(({ limit }) => !limit.tries);
    // Whatever fails here would be the answer, in the database's own words.
    await addHits(db, counters, -1).catch((error) =>
      request.log.error({ error: describeError(error) }, 'A refused call stays counted'),
    );
  });
}

/** Of all visitors behind one address, and of one who is signed in. */
const CALLS_A_MINUTE = { network: 6000, session: 600 };

/** The limit on all calls together: too frequent to be written down, so each server counts its own. */
export function burstGuard(): (ip: string, sessionId: string | null) => void {
  const calls = new Map<string, number>();
  let minute = 0;
  return (ip, sessionId) => {
    // The page server calls for everybody.
    if (isThisMachine(ip)) return;
    const now = Math.floor(Date.now() / MINUTE);
    if (now !== minute) {
      calls.clear();
      minute = now;
    }
    const key = sessionId ?? network(ip);
    const count = (calls.get(key) ?? 0) + 1;
    calls.set(key, count);
    if (count > CALLS_A_MINUTE[sessionId ? 'session' : 'network']) throw new Refusal('RATE_LIMITED');
  };
}

export const isThisMachine = (ip: string): boolean => ['127.0.0.1', '::1', '::ffff:127.0.0.1'].includes(ip);

/** One household: an IPv4 address, or the first half of an IPv6 one, whose rest a caller can choose. */
export function network(ip: string): string {
  if (ip.includes('.')) return ip.replace('::ffff:', '');
  return ip.split('::')[0].split(':').slice(0, 4).join(':');
}
