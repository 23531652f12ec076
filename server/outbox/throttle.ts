/**
 * Limits how many messages a user can cause, and how fast they are sent. Nothing is refused: messages over a
 * limit are delayed, and only those that are sent count.
 */
import { and, asc, eq, inArray, isNotNull, isNull, lte, sql } from 'drizzle-orm';
import { DAY, HOUR, isoNow, isPast } from '../base/clock.ts';
import { countersOf, countWithinLimits, type Limit } from '../base/rate-counters.ts';
import { callerOf, currentRequest } from '../base/rate-limits.ts';
import type { Database } from '../database/connect.ts';
import { EMPTIED, outbox } from '../database/schema/accounts.ts';
import { isOutdated } from './outdated.ts';

type Row = typeof outbox.$inferSelect;

const LIMITS = {
  /**
   * Messages from artists and studios. They may notify a year's clients when they move, or hundreds of
   * followers when their books open.
   */
  toClient: [
    { within: HOUR, perUser: 1000, perIp: 3000, perEmailAndUser: 60, perEmailAndIp: 120 },
    { within: DAY, perUser: 3000, perIp: 15_000 },
  ],
  /**
   * Messages from everybody else. Hundreds of visitors to a convention may write to the same artist from the
   * same network.
   */
  toArtist: [
    { within: HOUR, perUser: 300, perIp: 6000, perEmailAndUser: 60, perEmailAndIp: 600 },
    { within: DAY, perIp: 20_000 },
  ],
  /**
   * Messages to email addresses that an artist or a studio has entered. Their owners never contacted us. An
   * artist who switches from a paper calendar enters hundreds in an evening.
   */
  toStranger: [
    { within: HOUR, perUser: 120, perIp: 800 },
    { within: DAY, perUser: 600, perIp: 4000, perEmail: 300, perEmailAndIp: 30 },
  ],
} as const satisfies Record<string, readonly Limit[]>;

/**
 * Returns the sender to whose limits messages to this email address count. Null in jobs, and for users who
 * write to their own verified address. An unverified address may belong to anybody.
 */
export function senderTo(email: string): Row['sender'] {
  const call = currentRequest();
  if (!call || (call.caller?.emailProven && email === call.caller.email)) return null;
  const { artist, studios = [] } = call.caller ?? {};
  return { ...callerOf(call), writes: artist || studios.length ? 'toClient' : 'toArtist' };
}

/** Messages delayed for longer than this are dropped as outdated. */
const MAX_DELAY = 7 * DAY;
const BATCH_SIZE = 500;

/** Releases messages that are within their sender's limits, and postpones the others until they are. */
export async function releaseThrottled(db: Database, channel: Row['channel']): Promise<void> {
  for (;;) {
    const count = await db.transaction((tx) => releaseBatch(tx, channel));
    if (count < BATCH_SIZE) return;
  }
}

async function releaseBatch(tx: Database, channel: Row['channel']): Promise<number> {
  const isWaiting = and(eq(outbox.channel, channel), isNull(outbox.sentAt), isNull(outbox.droppedAt));
  const rows = await tx
    .select()
    .from(outbox)
    .where(and(isWaiting, isNotNull(outbox.sender), lte(outbox.sendAfter, sql`now()`)))
    // When hundreds of clients are notified of their appointments, the earliest appointment comes first.
    .orderBy(sql`${outbox.data} ->> 'startsAt' NULLS FIRST`, asc(outbox.createdAt))
    .limit(BATCH_SIZE)
    .for('update', { skipLocked: true });
  const change = async (some: readonly Row[], values: Partial<Row>) => {
    const ids = some.map(({ id }) => id);
    if (ids.length) await tx.update(outbox).set(values).where(inArray(outbox.id, ids));
  };
  const { late = [], due = [] } = Object.groupBy(rows, (row) =>
    isPast(row.createdAt, MAX_DELAY) || isOutdated(row) ? 'late' : 'due',
  );
  await change(late, { droppedAt: isoNow(), ...EMPTIED, lastError: 'Its turn came too late' });
  const allowedFrom = await countWithinLimits(tx, due.map(countersFor));
  for (const [sendAfter, alike] of Map.groupBy(due, (_, index) => allowedFrom[index])) {
    await change(alike, sendAfter ? { sendAfter } : { sender: null });
  }
  return rows.length;
}

function countersFor({ channel, sender, toEmail, userId, data }: Row) {
  if (!sender) return [];
  const who = { ...sender, email: toEmail ?? userId ?? undefined };
  // The limits for strangers apply only to emails. Recipients without an account get no push notifications,
  // and clients with one should get chat messages on their phones at once, even from an artist with an
  // unverified email address.
  const kinds =
    data['stranger'] && channel === 'MAIL' ? ([sender.writes, 'toStranger'] as const) : [sender.writes];
  return kinds.flatMap((kind) => countersOf(`${channel} ${kind}`, LIMITS[kind], who));
}
