import { sql } from 'drizzle-orm';
import type { FastifyRequest } from 'fastify';
import { instantOf, MINUTE } from './clock.ts';
import type { Database } from './database/connect.ts';
import { rateCounters } from './database/schema/accounts.ts';
import { Refusal } from './errors.ts';

interface Limit {
  readonly minutes: number;
  /** How often from one network address. */
  readonly perIp?: number;
  /** How often for one e-mail address. */
  readonly perEmail?: number;
  /** How often for one e-mail address from one network address. */
  readonly perEmailAndIp?: number;
}

const LIMITS = {
  /** Also wrong tries of the current password. */
  signIn: { minutes: 15, perEmailAndIp: 10 },
  signUp: { minutes: 60, perIp: 20 },
  passwordLink: { minutes: 60, perIp: 20, perEmail: 5 },
  guestUpload: { minutes: 10, perIp: 60 },
  /** Alerts, waiting lists, claims, pre-registrations and projects of people who aren't signed in. */
  guestWrite: { minutes: 60, perIp: 30, perEmail: 10 },
} as const satisfies Record<string, Limit>;

const CALLS_A_MINUTE = 600;

/** Counts a call against its limits; over one of them the call is refused. */
export type CountCall = (kind: keyof typeof LIMITS, request: FastifyRequest, email?: string) => Promise<void>;

/** Limits that hold across servers and restarts, counted in the database. */
export function callCounter(db: Database, enabled: boolean): CountCall {
  return async (kind, request, email) => {
    if (!enabled) return;
    const { minutes, perIp, perEmail, perEmailAndIp }: Limit = LIMITS[kind];
    const ip = network(request.ip);
    const address = email?.trim().toLowerCase();
    const counted = [
      { key: `${kind} ${ip}`, most: perIp },
      { key: `${kind} ${address}`, most: address && perEmail },
      { key: `${kind} ${address} ${ip}`, most: address && perEmailAndIp },
    ];
    for (const { key, most } of counted) {
      if (most && (await hits(db, key, minutes)) > most) throw new Refusal('RATE_LIMITED');
    }
  };
}

async function hits(db: Database, key: string, minutes: number): Promise<number> {
  const length = minutes * MINUTE;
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
    // The page server on this machine calls for everybody.
    if (ip === '127.0.0.1' || ip === '::1' || ip === '::ffff:127.0.0.1') return;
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

/** One household: an IPv4 address, or the first half of an IPv6 one, whose rest a caller can choose. */
function network(ip: string): string {
  if (ip.includes('.')) return ip.replace('::ffff:', '');
  return ip.split('::')[0].split(':').slice(0, 4).join(':');
}
