/** What a studio has agreed to although it can't all take place. */
import { and, eq, gt, lt, ne, not, or, sql } from 'drizzle-orm';
import { alias } from 'drizzle-orm/pg-core';
import type { Instant } from '../../contract/shared.ts';
import type { Database } from '../database/connect.ts';
import { calendarEntries } from '../database/schema/calendar.ts';
import { stations, studioGuests, studioMembers } from '../database/schema/studios.ts';
import { isLiveBooking } from './entries.ts';

interface Party {
  readonly personId: string;
  /** Null in another studio, whose clients are nobody's business here. */
  readonly clientName: string | null;
}

interface Overlap {
  readonly id: string;
  /** Null when one person is in two places. */
  readonly station: string | null;
  readonly parties: readonly [Party, Party];
  readonly startsAt: Instant;
  readonly endsAt: Instant;
}

/** Two appointments to come in one chair, or of one person. Only what was stored over a clash can be among them. */
export async function comingOverlaps(db: Database, studioId: string): Promise<Overlap[]> {
  const forced = calendarEntries;
  const other = alias(calendarEntries, 'other');
  const sameChair = eq(other.stationId, forced.stationId);
  const rows = await db
    .select({ forced, other, station: stations.name })
    .from(forced)
    .innerJoin(
      other,
      and(
        ne(other.id, forced.id),
        sql`${other.span} && ${forced.span}`,
        ne(other.status, 'CANCELLED'),
        sql`${other.removedAt} IS NULL`,
        or(sameChair, eq(other.personId, forced.personId)),
        // Of two forced ones, each meets the other.
        or(not(other.forced), lt(forced.id, other.id)),
      ),
    )
    .leftJoin(stations, and(eq(stations.id, forced.stationId), sameChair))
    .where(and(eq(forced.studioId, studioId), forced.forced, isLiveBooking, gt(forced.endsAt, sql`now()`)))
    .orderBy(forced.startsAt, other.startsAt);
  const party = (entry: typeof forced.$inferSelect): Party => ({
    personId: entry.personId,
    clientName: entry.studioId === studioId ? entry.clientName : null,
  });
  return rows.map(({ forced, other, station }) => ({
    id: forced.id,
    station: forced.personId === other.personId ? null : station,
    parties: [party(forced), party(other)],
    startsAt: forced.startsAt > other.startsAt ? forced.startsAt : other.startsAt,
    endsAt: forced.endsAt < other.endsAt ? forced.endsAt : other.endsAt,
  }));
}

/** Appointments to come of guests who won't be there. */
export function guestsOutsideStay(db: Database, studioId: string) {
  const { id, personId, clientName, startsAt, endsAt } = calendarEntries;
  const isStaying = sql`EXISTS (SELECT FROM ${studioGuests}
    WHERE ${studioGuests.memberId} = ${studioMembers.id}
      AND ${studioGuests.startsAt} <= ${startsAt} AND ${endsAt} <= ${studioGuests.endsAt} + interval '1 minute')`;
  return db
    .select({ id, personId, clientName, startsAt, endsAt })
    .from(calendarEntries)
    .innerJoin(
      studioMembers,
      and(
        eq(studioMembers.studioId, studioId),
        eq(studioMembers.userId, personId),
        eq(studioMembers.role, 'GUEST'),
      ),
    )
    .where(
      and(eq(calendarEntries.studioId, studioId), isLiveBooking, gt(startsAt, sql`now()`), not(isStaying)),
    )
    .orderBy(startsAt);
}
