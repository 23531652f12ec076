/** Who has which station of a studio, and when. */
import { and, eq, gt, isNotNull, lte, or, sql } from 'drizzle-orm';
import { instantOf } from '../base/clock.ts';
import type { Database } from '../database/connect.ts';
import { artists } from '../database/schema/artists.ts';
import { calendarEntries } from '../database/schema/calendar.ts';
import { stations, studioGuests, studioMembers } from '../database/schema/studios.ts';
import { memberName } from '../workplaces/members.ts';
import { isBooking, overlapsSpan } from './entries.ts';
import { spanOf, type Span } from './spans.ts';

/** Returns the studio's stations in order, including inactive ones. */
export function stationsOf(db: Database, studioId: string) {
  return db
    .select()
    .from(stations)
    .where(eq(stations.studioId, studioId))
    .orderBy(stations.position, stations.name);
}

export interface Occupancy extends Span {
  /** Null for an appointment that has no station yet. */
  readonly stationId: string | null;
  /** The appointment. Null for a guest who has the station for a whole stay. */
  readonly entryId: string | null;
  /** Null for a guest without an account. */
  readonly personId: string | null;
  /** Name of the person who tattoos. */
  readonly who: string | null;
}

/** Everybody who has a station or needs one during the span, for an appointment or as a guest. */
export async function readOccupancy(db: Database, studioId: string, during: Span): Promise<Occupancy[]> {
  return [...(await readBooked(db, studioId, during)), ...(await readGuestStations(db, studioId, during))];
}

/** Whether the station is taken for `other`. A station reserved for a guest's stay is free for that guest. */
export const keepsOut = ({ entryId, personId }: Occupancy, other: string): boolean =>
  entryId !== null || personId !== other;

/**
 * The stations that nobody else has at that time (`spare`), and the people who need one but have none
 * (`standing`).
 */
export function spareChairs(chairs: readonly string[], others: readonly Occupancy[]) {
  return {
    spare: chairs.filter((chair) => !others.some(({ stationId }) => stationId === chair)),
    standing: others.filter(({ stationId }) => stationId === null),
  };
}

async function readBooked(db: Database, studioId: string, during: Span): Promise<Occupancy[]> {
  const { id, stationId, personId, startsAt, endsAt, placeLost } = calendarEntries;
  const needsStation = or(isNotNull(stationId), eq(placeLost, false));
  const rows = await db
    .select({ stationId, entryId: id, personId, startsAt, endsAt, who: memberName })
    .from(calendarEntries)
    .leftJoin(studioMembers, and(eq(studioMembers.studioId, studioId), eq(studioMembers.userId, personId)))
    .leftJoin(artists, eq(artists.userId, personId))
    .where(and(eq(calendarEntries.studioId, studioId), isBooking, needsStation, overlapsSpan(during)))
    .orderBy(startsAt);
  return rows.map(({ startsAt, endsAt, ...entry }) => ({ ...entry, ...spanOf({ startsAt, endsAt }) }));
}

/** Guests who have a station for their whole stay. */
export async function readGuestStations(
  db: Database,
  studioId: string,
  { start, end }: Span,
): Promise<Occupancy[]> {
  const { stationId, memberId, name, startsAt, endsAt } = studioGuests;
  const rows = await db
    .select({
      stationId,
      personId: studioMembers.userId,
      startsAt,
      endsAt,
      who: sql<string>`coalesce(${memberName}, ${name})`,
    })
    .from(studioGuests)
    .leftJoin(studioMembers, eq(studioMembers.id, memberId))
    .leftJoin(artists, eq(artists.userId, studioMembers.userId))
    .where(
      and(
        eq(studioGuests.studioId, studioId),
        isNotNull(stationId),
        lte(startsAt, instantOf(end)),
        gt(endsAt, instantOf(start)),
      ),
    )
    .orderBy(startsAt);
  return rows.map(({ startsAt, endsAt, ...stay }) => ({
    ...stay,
    entryId: null,
    ...spanOf({ startsAt, endsAt }),
  }));
}
