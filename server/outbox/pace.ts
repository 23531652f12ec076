/**
 * How many mails and pushes somebody brings about, and how fast they leave. Nothing is refused for their sake: over a limit
 * they wait for their turn, and only what leaves counts.
 */
import { and, asc, eq, inArray, isNotNull, isNull, lte, sql } from 'drizzle-orm';
import { DAY, fromNow, HOUR, isPast } from '../base/clock.ts';
import { countEach, countersOf, type Limit } from '../base/counters.ts';
import { callerOf, currentCall } from '../base/limits.ts';
import type { Database } from '../database/connect.ts';
import { EMPTIED, outbox } from '../database/schema/accounts.ts';
import { isOutdated } from './outdated.ts';

type Row = typeof outbox.$inferSelect;

const LIMITS = {
  /** What artists and studios write: to a year's clients when they move, to hundreds when their books open. */
  toClient: [
    { within: HOUR, perUser: 1000, perIp: 3000, perEmailAndUser: 60, perEmailAndIp: 120 },
    { within: DAY, perUser: 3000, perIp: 15_000 },
  ],
  /** What everybody else writes. Hundreds of visitors may like the same artist of a fair. */
  toArtist: [
    { within: HOUR, perUser: 300, perIp: 6000, perEmailAndUser: 60, perEmailAndIp: 600 },
    { within: DAY, perIp: 20_000 },
  ],
  /**
   * To addresses that an artist or a studio has typed: their owners never asked us for anything. Whoever moves here with a
   * paper calendar types hundreds in an evening.
   */
  toStranger: [
    { within: HOUR, perUser: 120, perIp: 800 },
    { within: DAY, perUser: 600, perIp: 4000, perEmail: 300, perEmailAndIp: 30 },
  ],
} as const satisfies Record<string, readonly Limit[]>;

/**
 * Who has brought about what is written in the present call, unless they write to themselves: an address that hasn't shown to
 * be theirs may be anybody's. Jobs have nobody.
 */
export function senderTo(email: string): Row['sender'] {
  const call = currentCall();
  if (!call || (call.caller?.emailProven && email === call.caller.email)) return null;
  const { artist, studios = [] } = call.caller ?? {};
  return { ...callerOf(call), writes: artist || studios.length ? 'toClient' : 'toArtist' };
}

/** What comes later than this is no news any more. */
const LATEST = 7 * DAY;
const AT_ONCE = 500;

/** Lets go what is within its sender's limits, and puts the rest off until it is. */
export async function giveTurns(db: Database, channel: Row['channel']): Promise<void> {
  for (;;) {
    const count = await db.transaction((tx) => giveSome(tx, channel));
    if (count < AT_ONCE) return;
  }
}

async function giveSome(tx: Database, channel: Row['channel']): Promise<number> {
  const isWaiting = and(eq(outbox.channel, channel), isNull(outbox.sentAt), isNull(outbox.droppedAt));
  const rows = await tx
    .select()
    .from(outbox)
    .where(and(isWaiting, isNotNull(outbox.sender), lte(outbox.sendAfter, sql`now()`)))
    // Of hundreds who are to hear of their appointments, whoever comes first hears first.
    .orderBy(sql`${outbox.data} ->> 'startsAt' NULLS FIRST`, asc(outbox.createdAt))
    .limit(AT_ONCE)
    .for('update', { skipLocked: true });
  const change = async (some: readonly Row[], values: Partial<Row>) => {
    const ids = some.map(({ id }) => id);
    if (ids.length) await tx.update(outbox).set(values).where(inArray(outbox.id, ids));
  };
  const { late = [], due = [] } = Object.groupBy(rows, (row) =>
    isPast(row.createdAt, LATEST) || isOutdated(row) ? 'late' : 'due',
  );
  await change(late, { droppedAt: fromNow(), ...EMPTIED, lastError: 'Its turn came too late' });
  const turns = await countEach(tx, due.map(countersFor));
  for (const [turn, alike] of Map.groupBy(due, (_, index) => turns[index])) {
    await change(alike, turn ? { sendAfter: turn } : { sender: null });
  }
  return rows.length;
}

function countersFor({ channel, sender, toEmail, userId, data }: Row) {
  if (!sender) return [];
  const who = { ...sender, email: toEmail ?? userId ?? undefined };
  // Strangers have no phone here. Of a chat with an artist whose address isn't proven, clients hear there at once.
  const kinds =
    data['stranger'] && channel === 'MAIL' ? ([sender.writes, 'toStranger'] as const) : [sender.writes];
  return kinds.flatMap((kind) => countersOf(`${channel} ${kind}`, LIMITS[kind], who));
}
