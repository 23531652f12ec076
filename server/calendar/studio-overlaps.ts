/** What a studio has agreed to although it can't all take place. */
import { and, eq, gt, inArray, lt, ne, not, or, sql } from 'drizzle-orm';
import { alias } from 'drizzle-orm/pg-core';
import type { Instant } from '../../contract/shared.ts';
import type { Database } from '../database/connect.ts';
import { calendarEntries } from '../database/schema/calendar.ts';
import { stations } from '../database/schema/studios.ts';
import { isLiveBooking } from './entries.ts';
import { spanOf } from './spans.ts';
import { isAbsent, type StudioTimes } from './studio-times.ts';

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
export async function comingOverlaps(
  db: Database,
  { id: studioId, hasStations }: StudioTimes,
): Promise<Overlap[]> {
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
        or(hasStations ? sameChair : undefined, eq(other.personId, forced.personId)),
        // Of two forced ones in this studio, each meets the other.
        or(
          not(other.forced),
          lt(forced.id, other.id),
          sql`${other.studioId} IS DISTINCT FROM ${forced.studioId}`,
        ),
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
    // One appointment can be in the way of several.
    id: `${forced.id}:${other.id}`,
    station: forced.personId === other.personId ? null : station,
    parties: [party(forced), party(other)],
    startsAt: forced.startsAt > other.startsAt ? forced.startsAt : other.startsAt,
    endsAt: forced.endsAt < other.endsAt ? forced.endsAt : other.endsAt,
  }));
}

/** Appointments to come of guests who won't be there. */
export async function guestsOutsideStay(db: Database, studio: StudioTimes) {
  const guests = Object.keys(studio.stays);
  if (!guests.length) return [];
  const { id, personId, clientName, startsAt, endsAt } = calendarEntries;
  const coming = await db
    .select({ id, personId, clientName, startsAt, endsAt })
    .from(calendarEntries)
    .where(
      and(
        eq(calendarEntries.studioId, studio.id),
        inArray(personId, guests),
        isLiveBooking,
        gt(startsAt, sql`now()`),
      ),
    )
    .orderBy(startsAt);
  return coming.filter((entry) => isAbsent(studio, entry.personId, spanOf(entry)));
}
