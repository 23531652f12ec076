import { sql } from 'drizzle-orm';
import type { FastifyRequest } from 'fastify';
import { DAY, HOUR, instantOf, MINUTE } from './clock.ts';
import type { Database } from './database/connect.ts';
import { rateCounters } from './database/schema/accounts.ts';
import { Refusal } from './errors.ts';

interface Limit {
  readonly within: number;
  /** How often from one network address. */
  readonly perIp?: number;
  /** How often by one account. */
  readonly perUser?: number;
  /** How often for one e-mail address. */
  readonly perEmail?: number;
  /** How often for one e-mail address from one network address. */
  readonly perEmailAndIp?: number;
  /** How often for the record whose id stands in the call's address. */
  readonly perRecord?: number;
}

/** All visitors of a fair share one network address, and so do thousands of phones of one company. */
const LIMITS = {
  /** Also wrong tries of the current password. */
  signIn: [{ within: 15 * MINUTE, perIp: 300, perEmailAndIp: 10 }],
  signUp: [{ within: HOUR, perIp: 60 }],
  passwordLink: [{ within: HOUR, perIp: 20, perEmail: 5 }],
  upload: [{ within: HOUR, perUser: 300 }],
  guestUpload: [{ within: 10 * MINUTE, perIp: 60 }],
  /** Alerts, waiting lists, claims, pre-registrations and projects of people who aren't signed in. */
  guestWrite: [{ within: HOUR, perIp: 120, perEmail: 10 }],
  /** The same from an account, which anybody can make: artists get a mail for each. */
  accountWrite: [{ within: HOUR, perUser: 60 }],
  /** Nobody hears of a draft, but each is kept for months. */
  newDraft: [{ within: HOUR, perIp: 600 }],
  /** Each call reads the studios of whoever makes it. */
  newStudio: [{ within: DAY, perUser: 20 }],
  /** What an artist writes to one client, each time with a mail. Conversations have a rule of their own. */
  mailToClient: [{ within: HOUR, perRecord: 20 }],
  /** Mails to addresses that somebody else has typed: their owners never asked us for anything. */
  mailToStranger: [
    { within: HOUR, perUser: 30 },
    { within: DAY, perUser: 100, perEmail: 30 },
  ],
  /** Those of a studio's desk, which writes down the clients of everybody. */
  deskMailToStranger: [
    { within: HOUR, perUser: 60 },
    { within: DAY, perUser: 300, perEmail: 30 },
  ],
  /** Names and texts of the sender's choice, sent to people who may never have heard of us. */
  invitation: [{ within: DAY, perIp: 100 }],
  /** Until the sender's own address has shown to be theirs: anybody can sign up with another one. */
  unprovenInvitation: [{ within: DAY, perUser: 10 }],
} as const satisfies Record<string, readonly Limit[]>;

const CALLS_A_MINUTE = 600;

/** Counts a call against its limits; over one of them the call is refused. */
export type CountCall = (kind: keyof typeof LIMITS, request: FastifyRequest, email?: string) => Promise<void>;

/** Limits that hold across servers and restarts, counted in the database. */
export function callCounter(db: Database, enabled: boolean): CountCall {
  return async (kind, request, email) => {
    if (!enabled) return;
    const ip = network(request.ip);
    const address = email?.trim().toLowerCase();
    const userId = request.caller?.id;
    const { id } = request.params as { id?: string };
    const limits: readonly Limit[] = LIMITS[kind];
    for (const { within, perIp, perUser, perEmail, perEmailAndIp, perRecord } of limits) {
      const counted = [
        { key: ip, most: perIp },
        { key: userId, most: userId && perUser },
        { key: address, most: address && perEmail },
        { key: `${address} ${ip}`, most: address && perEmailAndIp },
        { key: id, most: perRecord },
      ];
      for (const { key, most } of counted) {
        if (most && (await hits(db, `${kind} ${within} ${key}`, within)) > most)
          throw new Refusal('RATE_LIMITED');
      }
    }
  };
}

async function hits(db: Database, key: string, length: number): Promise<number> {
  const windowStart = instantOf(Math.floor(Date.now() / length) * length);
  const [row] = await db
    .insert(rateCounters)
    .values({ key, windowStart })
    .onConflictDoUpdate({
      target: [rateCounters.key, rateCounters.windowStart],
      set: { hits: sql`${rateCounters.hits} + 1` },
    })
    .returning({ hits: rateCounters.hits });
  return row.hits;
}

/** The limit on all calls together: too frequent to be written down, so each server counts its own. */
export function burstGuard(): (ip: string) => void {
  const calls = new Map<string, number>();
  let minute = 0;
  return (ip) => {
    // The page server calls for everybody.
    if (isThisMachine(ip)) return;
    const now = Math.floor(Date.now() / MINUTE);
    if (now !== minute) {
      calls.clear();
      minute = now;
    }
    const key = network(ip);
    const count = (calls.get(key) ?? 0) + 1;
    calls.set(key, count);
    if (count > CALLS_A_MINUTE) throw new Refusal('RATE_LIMITED');
  };
}

export const isThisMachine = (ip: string): boolean => ['127.0.0.1', '::1', '::ffff:127.0.0.1'].includes(ip);

/** One household: an IPv4 address, or the first half of an IPv6 one, whose rest a caller can choose. */
export function network(ip: string): string {
  if (ip.includes('.')) return ip.replace('::ffff:', '');
  return ip.split('::')[0].split(':').slice(0, 4).join(':');
}
