/**
 * Rate-limit counters, stored in the database so that they hold across servers and restarts. The time window
 * slides, so that limits don't reset on the hour.
 */
import { and, gt, inArray, or, sql } from 'drizzle-orm';
import type { Instant } from '../../contract/shared.ts';
import type { Database } from '../database/connect.ts';
import { rateCounters } from '../database/schema/accounts.ts';
import { instantOf, isoNow, MINUTE } from './clock.ts';

export interface Limit {
  readonly within: number;
  /** Also counts refused requests, because each reveals something, such as that a password is wrong. */
  readonly tries?: true;
  readonly perIp?: number;
  readonly perUser?: number;
  /**
   * Strangers can use up this limit for another user's email address. A lower `perEmailAndIp` prevents that,
   * unless they use many networks.
   */
  readonly perEmail?: number;
  readonly perEmailAndIp?: number;
  readonly perEmailAndUser?: number;
  /** Per network, for each artist or place named in the URL. */
  readonly perPlaceAndIp?: number;
}

/** Who sends a request and whom it concerns. Each rate limit counts by one or two of these values. */
export interface Counted {
  readonly network: string;
  readonly userId?: string;
  readonly email?: string;
  readonly place?: string;
}

/** A limit applied to one caller or target, in the current step of its window. */
export interface Counter {
  readonly key: string;
  readonly windowStart: string;
  readonly limit: Limit;
  readonly most: number;
}

/** Number of steps in which a limit's time window slides. */
const STEPS = 60;

export function counterOf(name: string, who: string, most: number, limit: Limit): Counter {
  const step = limit.within / STEPS;
  const windowStart = instantOf(Math.floor(Date.now() / step) * step);
  const key = `${name}${limit.tries ? ' tries' : ''} ${limit.within} ${who}`;
  return { key, windowStart, limit, most };
}

export function countersOf(
  name: string,
  limits: readonly Limit[],
  { network, userId, email, place }: Counted,
): Counter[] {
  return limits.flatMap((limit) => {
    const counted = [
      { who: network, most: limit.perIp },
      { who: userId, most: limit.perUser },
      { who: email, most: limit.perEmail },
      { who: email && `${email} ${network}`, most: limit.perEmailAndIp },
      { who: email && userId && `${email} ${userId}`, most: limit.perEmailAndUser },
      { who: place && `${place} ${network}`, most: limit.perPlaceAndIp },
    ];
    return counted.flatMap(({ who, most }) => (who && most ? counterOf(name, who, most, limit) : []));
  });
}

/**
 * Counts each item that is within all its limits, in order. Returns null for a counted item, or else the time
 * from which it can be counted.
 */
export async function countWithinLimits(
  tx: Database,
  wanted: readonly (readonly Counter[])[],
): Promise<(Instant | null)[]> {
  // Lock the rows: concurrent requests with the same counters wait here.
  await addHits(tx, wanted.flat(), 0);
  const rowsOf = await readLive(tx, wanted.flat());
  const counted: Counter[] = [];
  const results = wanted.map((counters) => {
    const from = allowedFrom(counters, rowsOf);
    if (from) return from;
    for (const { key } of counters) {
      const newest = rowsOf.get(key)?.at(-1);
      if (newest) newest.hits++;
    }
    counted.push(...counters);
    return null;
  });
  await addHits(tx, counted, 1);
  return results;
}

/** Like `countWithinLimits`, for a single item that isn't counted yet. */
export async function readAllowedFrom(db: Database, counters: readonly Counter[]): Promise<Instant | null> {
  return allowedFrom(counters, await readLive(db, counters));
}

function allowedFrom(
  counters: readonly Counter[],
  rowsOf: ReadonlyMap<string, CounterRow[]>,
): Instant | null {
  const freeAt = Math.max(0, ...counters.map((counter) => freeFrom(counter, rowsOf.get(counter.key) ?? [])));
  return freeAt ? instantOf(freeAt) : null;
}

export async function addHits(tx: Database, counters: readonly Counter[], each: number): Promise<void> {
  const byKey = [...Map.groupBy(counters, ({ key }) => key)];
  if (!byKey.length) return;
  const rows = byKey.map(([key, [{ windowStart }, ...more]]) => {
    return { key, windowStart, hits: each * (1 + more.length) };
  });
  await tx
    .insert(rateCounters)
    // Always lock rows in the same order, to avoid deadlocks.
    .values(rows.toSorted((one, other) => (one.key < other.key ? -1 : 1)))
    .onConflictDoUpdate({
      target: [rateCounters.key, rateCounters.windowStart],
      set: { hits: sql`${rateCounters.hits} + excluded.hits` },
    });
}

type CounterRow = typeof rateCounters.$inferSelect;

/** Rows that are still within their limit's time window, by key, oldest first. */
async function readLive(tx: Database, counters: readonly Counter[]): Promise<Map<string, CounterRow[]>> {
  const byLength = [...Map.groupBy(counters, ({ limit }) => limit.within)];
  const areLive = byLength.map(([within, alike]) => {
    const keys = new Set(alike.map(({ key }) => key));
    return and(inArray(rateCounters.key, [...keys]), gt(rateCounters.windowStart, isoNow(-within)));
  });
  const live = await tx
    .select()
    .from(rateCounters)
    .where(or(sql`false`, ...areLive))
    .orderBy(rateCounters.windowStart);
  return Map.groupBy(live, ({ key }) => key);
}

/** The time from which one more request is within the limit. Zero if it already is. */
function freeFrom({ limit, most }: Counter, rows: readonly CounterRow[]): number {
  let over = rows.reduce((sum, { hits }) => sum + hits, 1) - most;
  if (over <= 0) return 0;
  const last = rows.find(({ hits }) => (over -= hits) <= 0);
  const end = Date.parse(last?.windowStart ?? isoNow()) + limit.within;
  return Math.ceil(end / MINUTE) * MINUTE;
}
