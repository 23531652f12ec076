/** Free places on the walk-in board. They hold no time. */
import { and, count, eq, gt, gte, inArray, lt, or, sql } from 'drizzle-orm';
import { instantOf } from '../clock.ts';
import type { Database } from '../database/connect.ts';
import { artists } from '../database/schema/artists.ts';
import { openSlotClaims, openSlots } from '../database/schema/calendar.ts';
import { stillFree } from './availability.ts';
import type { Span } from './spans.ts';

const { kind, status, startsAt, endsAt } = openSlots;

/** Somebody can still come: before a freed session begins, and as long as a day of walk-ins lasts. */
export const isOpenSlot = and(
  eq(status, 'OPEN'),
  or(gt(startsAt, sql`now()`), and(eq(kind, 'HOURS'), gt(endsAt, sql`now()`))),
);

/** Takes the sessions off the board whose time the artist no longer has. */
export async function closeTakenSlots(tx: Database, personId: string): Promise<void> {
  const offered = await tx
    .select({ id: openSlots.id, personId: artists.userId, startsAt, endsAt })
    .from(openSlots)
    .innerJoin(artists, eq(artists.id, openSlots.artistId))
    .where(and(eq(artists.userId, personId), eq(kind, 'SLOT'), isOpenSlot));
  const free = await stillFree(tx, offered);
  const taken = offered.filter((slot) => !free.has(slot)).map(({ id }) => id);
  if (taken.length) await tx.update(openSlots).set({ status: 'CLOSED' }).where(inArray(openSlots.id, taken));
}

/** The open slots that somebody wants, with how many people do, soonest first. */
export function claimedSlots(db: Database, artistId: string) {
  return db
    .select({ id: openSlots.id, kind, startsAt, claims: count() })
    .from(openSlots)
    .innerJoin(openSlotClaims, eq(openSlotClaims.openSlotId, openSlots.id))
    .where(and(eq(openSlots.artistId, artistId), isOpenSlot))
    .groupBy(openSlots.id)
    .orderBy(startsAt);
}

/** The sessions that the artist has on the board, or left there. */
export function publishedSlots(db: Database, artistId: string, { start, end }: Span) {
  return db
    .select({ id: openSlots.id, startsAt, endsAt })
    .from(openSlots)
    .where(
      and(
        eq(openSlots.artistId, artistId),
        eq(kind, 'SLOT'),
        eq(status, 'OPEN'),
        gte(startsAt, instantOf(start)),
        lt(startsAt, instantOf(end)),
      ),
    )
    .orderBy(startsAt);
}
