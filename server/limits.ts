/**
 * How often somebody may do something, and to how many people the site writes for them. The table says what is counted,
 * for whom, how many of it, and within what time; the times move along, so no full hour opens a door anew. A call that is
 * refused, by a limit or for any other reason, doesn't count.
 */
import { AsyncLocalStorage } from 'node:async_hooks';
import { and, eq, gt, inArray, or, sql } from 'drizzle-orm';
import type { FastifyInstance, FastifyRequest } from 'fastify';
import { msg } from '../src/app/domain/translate.ts';
import { DAY, fromNow, HOUR, instantOf, MINUTE } from './clock.ts';
import { doLast, type Database } from './database/connect.ts';
import { rateCounters } from './database/schema/accounts.ts';
import { Refusal } from './errors.ts';

interface Limit {
  readonly within: number;
  /** Where the kind's own words wouldn't say which limit it is. */
  readonly says?: string;
  /** Counts calls that were refused, too: each tells something, such as that a password is wrong. */
  readonly tries?: true;
  /** How many from one network address. */
  readonly perIp?: number;
  /** How many by one account. */
  readonly perUser?: number;
  /** How many for one e-mail address. */
  readonly perEmail?: number;
  /** How many for one e-mail address from one network address. */
  readonly perEmailAndIp?: number;
  /** How many for one e-mail address by one account. */
  readonly perEmailAndUser?: number;
  /** How many for the artist or place in the call's address from one network address. */
  readonly perPlaceAndIp?: number;
}

interface Kind {
  /** What whoever reaches a limit reads. The app adds until when it holds. */
  readonly says: string;
  /** The address that is typed may be a stranger's. */
  readonly toStranger?: true;
  readonly limits: readonly Limit[];
}

const TO_ONE = msg('Troppe email alla stessa persona in poco tempo.');
const TOO_MANY_AT_ONCE = msg('Sono troppe persone in una volta: dividile in gruppi più piccoli.');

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
    says: msg('Troppi link chiesti di fila.'),
    limits: [{ within: HOUR, perIp: 300, perEmail: 5 }],
  },
  /** Each picture fills the disk for a day, and anybody can make accounts. */
  upload: {
    says: msg('Troppe immagini in poco tempo.'),
    limits: [
      { within: HOUR, perUser: 300 },
      { within: DAY, perIp: 6000 },
      { within: DAY, tries: true, perIp: 20_000 },
    ],
  },
  /** What visitors leave for artists and studios: projects, alerts, claims, their names on waiting lists. */
  visitorWrite: {
    says: msg('Troppe richieste in poco tempo.'),
    toStranger: true,
    limits: [{ within: HOUR, perIp: 3000, perUser: 60, perEmail: 30, perPlaceAndIp: 400 }],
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

  // To whom the site writes. Each mail counts for its reader, however many a call brings about.

  /** Different addresses, however often each is typed. Whoever wants to write to strangers has to type them first. */
  newAddress: {
    says: msg('Da questa rete sono arrivati troppi indirizzi email nuovi.'),
    limits: [
      { within: HOUR, perIp: 800 },
      { within: DAY, perIp: 4000 },
    ],
  },
  /** What artists and studios write. A guest's project may bear anybody's address, and the artist may have typed it. */
  mailToClient: {
    says: msg('Troppe email ai clienti in poco tempo.'),
    limits: [
      { within: HOUR, perUser: 500, perIp: 3000 },
      { within: DAY, perUser: 1000 },
      { within: HOUR, says: TO_ONE, perEmailAndUser: 60, perEmailAndIp: 120 },
    ],
  },
  /** What everybody else writes. Hundreds of visitors may like the same artist of a fair. */
  mailToArtist: {
    says: msg('Troppe email in poco tempo.'),
    limits: [
      { within: HOUR, perUser: 300, perIp: 6000 },
      { within: HOUR, says: TO_ONE, perEmailAndUser: 60, perEmailAndIp: 600 },
    ],
  },
  /**
   * To addresses that an artist or a studio has typed: their owners never asked us for anything. Whoever moves here with a
   * paper calendar types dozens in an evening.
   */
  mailToStranger: {
    says: msg('Troppe email a chi non ti ha ancora scritto.'),
    toStranger: true,
    limits: [
      { within: HOUR, perUser: 60 },
      { within: DAY, perUser: 300, perEmail: 30 },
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
    limits: [{ within: DAY, perUser: 10 }],
  },
} as const satisfies Record<string, Kind>;

/** A limit for one of those whom it counts, and how many it counts at this moment. */
interface Counter {
  readonly key: string;
  readonly windowStart: string;
  readonly limit: Limit;
  readonly most: number;
  readonly says: string;
  readonly hits: number;
}

/** In so many steps a limit's time moves along. */
const STEPS = 60;

function counterOf(name: string, who: string, most: number, limit: Limit, says: string): Counter {
  const step = limit.within / STEPS;
  const windowStart = instantOf(Math.floor(Date.now() / step) * step);
  const key = `${name}${limit.tries ? ' tries' : ''} ${limit.within} ${who}`;
  return { key, windowStart, limit, most, says, hits: 1 };
}

function countersOf(
  name: keyof typeof LIMITS,
  { ip, caller, params }: FastifyRequest,
  email?: string,
): Counter[] {
  const kind: Kind = LIMITS[name];
  const { slug, id } = params as { slug?: string; id?: string };
  const place = slug ?? id;
  const [net, user, address] = [network(ip), caller?.id, email?.trim().toLowerCase()];
  return kind.limits.flatMap((limit) => {
    const counted = [
      { who: net, most: limit.perIp },
      { who: user, most: limit.perUser },
      { who: address, most: limit.perEmail },
      { who: address && `${address} ${net}`, most: limit.perEmailAndIp },
      { who: address && user && `${address} ${user}`, most: limit.perEmailAndUser },
      { who: place && `${place} ${net}`, most: limit.perPlaceAndIp },
    ];
    return counted.flatMap(({ who, most }) =>
      who && most ? counterOf(name, who, most, limit, limit.says ?? kind.says) : [],
    );
  });
}

/** Writes them down, unless one of them has come to its limit: then the transaction refuses the call. */
async function count(tx: Database, counters: readonly Counter[]): Promise<void> {
  const byKey = [...Map.groupBy(counters, ({ key }) => key).values()].map(([first, ...more]) => ({
    ...first,
    hits: 1 + more.length,
  }));
  if (!byKey.length) return;
  await tx
    .insert(rateCounters)
    // In the same order for everybody: nobody holds what another one waits for.
    .values(byKey.toSorted((one, other) => (one.key < other.key ? -1 : 1)))
    .onConflictDoUpdate({
      target: [rateCounters.key, rateCounters.windowStart],
      set: { hits: sql`${rateCounters.hits} + excluded.hits` },
    });
  const byLength = [...Map.groupBy(byKey, ({ limit }) => limit.within)];
  const areLive = byLength.map(([within, alike]) => {
    const keys = alike.map(({ key }) => key);
    return and(inArray(rateCounters.key, keys), gt(rateCounters.windowStart, fromNow(-within)));
  });
  const live = await tx
    .select()
    .from(rateCounters)
    .where(or(...areLive))
    .orderBy(rateCounters.windowStart);
  const rowsOf = Map.groupBy(live, ({ key }) => key);
  const reached = byKey.flatMap((counter) => {
    const until = freeFrom(counter, rowsOf.get(counter.key) ?? []);
    return until === null ? [] : { until, says: counter.says };
  });
  const [last] = reached.toSorted((one, other) => other.until - one.until);
  if (!last) return;
  if (last.until === Infinity) throw new Refusal('RATE_LIMITED', { message: TOO_MANY_AT_ONCE });
  throw new Refusal('RATE_LIMITED', { message: last.says, until: instantOf(last.until) });
}

/** When the same call would be within its limit. Null: it is. Never, when it is too much by itself. */
function freeFrom({ limit, most, hits }: Counter, rows: readonly { windowStart: string; hits: number }[]) {
  let over = rows.reduce((sum, row) => sum + row.hits, 0) - most;
  if (over <= 0) return null;
  if (hits > most) return Infinity;
  const last = rows.find((row) => (over -= row.hits) <= 0);
  const end = Date.parse(last?.windowStart ?? fromNow()) + limit.within;
  return Math.ceil(end / MINUTE) * MINUTE;
}

/** What calls that are under way have been counted for. */
const countedFor = new WeakMap<FastifyRequest, Counter[]>();

/** Counts a call against its limits; over one of them the call is refused. */
export type CountCall = (kind: keyof typeof LIMITS, request: FastifyRequest, email?: string) => Promise<void>;

/** Limits that hold across servers and restarts, counted in the database. */
export function callCounter(db: Database, enabled: boolean): CountCall {
  return async (kind, request, email) => {
    if (!enabled) return;
    const toStranger = 'toStranger' in LIMITS[kind];
    // What others type must not keep people from using their own address.
    const isOwn = toStranger && email?.trim().toLowerCase() === request.caller?.email;
    const counters = countersOf(kind, request, isOwn ? undefined : email);
    if (email && toStranger && !isOwn) counters.push(...(await newAddress(db, request, email)));
    await db.transaction((tx) => count(tx, counters));
    countedFor.set(request, [...(countedFor.get(request) ?? []), ...counters]);
  };
}

/** An address counts once a day for its network. */
async function newAddress(db: Database, request: FastifyRequest, typed: string): Promise<Counter[]> {
  const email = typed.trim().toLowerCase();
  const mark = counterOf('newAddress', `${network(request.ip)} ${email}`, Infinity, { within: DAY }, '');
  const { key, windowStart, hits } = rateCounters;
  const isKnown = and(eq(key, mark.key), gt(windowStart, fromNow(-DAY)), gt(hits, 0));
  return (await db.$count(rateCounters, isKnown)) ? [] : [...countersOf('newAddress', request), mark];
}

/** The call that a mail is written in. Those of jobs have none. */
const calls = new AsyncLocalStorage<FastifyRequest | null>();

/** The mails of transactions that are under way. */
const mailsOf = new WeakMap<Database, Counter[]>();

/** Counts a mail for whoever brings it about. Nobody is a stranger to themselves. */
export function countMail(tx: Database, email: string): void {
  const request = calls.getStore();
  if (!request || email === request.caller?.email) return;
  const { artist, studios = [] } = request.caller ?? {};
  const counters = countersOf(artist || studios.length ? 'mailToClient' : 'mailToArtist', request, email);
  const before = mailsOf.get(tx);
  if (before) return void before.push(...counters);
  mailsOf.set(tx, counters);
  // Many share these counters, and whoever writes to one waits for the others: so for a moment only.
  doLast(tx, () => count(tx, counters));
}

/** For what nobody may be kept from. */
export const withoutMailLimits = <Result>(work: () => Result): Result => calls.run(null, work);

/** Lets mails know their call, and takes calls that were refused out of the count. */
export function watchCalls(app: FastifyInstance, db: Database): void {
  app.addHook('preHandler', (request, _reply, done) => calls.run(request, done));
  app.addHook('onSend', async (request, reply) => {
    if (reply.statusCode < 400) return;
    for (const { key, windowStart, limit, hits } of countedFor.get(request) ?? []) {
      if (limit.tries) continue;
      await db
        .update(rateCounters)
        .set({ hits: sql`${rateCounters.hits} - ${hits}` })
        .where(and(eq(rateCounters.key, key), eq(rateCounters.windowStart, windowStart)));
    }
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
