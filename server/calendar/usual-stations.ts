import { and, between, eq, isNotNull, sql } from 'drizzle-orm';
import type { Database } from '../database/connect.ts';
import { calendarEntries } from '../database/schema/calendar.ts';
import { studioGuests, studioMembers } from '../database/schema/studios.ts';
import { takesTime } from './entries.ts';

/**
 * The station of each person in a studio, keyed by user id: the one reserved for a guest's current stay, or
 * else the one where they had most of their appointments in the last 60 days. People without a station are
 * missing.
 */
export async function usualStations(db: Database, studioId: string): Promise<Map<string, string>> {
  const { personId, stationId, startsAt, span } = calendarEntries;
  const { rows } = await db.execute<{ person: string; station: string }>(sql`
    SELECT DISTINCT ON (${personId}) ${personId} AS person, ${stationId} AS station
    FROM ${calendarEntries}
    WHERE ${calendarEntries.studioId} = ${studioId} AND ${stationId} IS NOT NULL AND ${takesTime}
      AND ${span} && tstzrange(now() - interval '60 days', now())
    GROUP BY ${personId}, ${stationId}
    ORDER BY ${personId}, count(*) DESC, max(${startsAt}) DESC`);
  const stays = await db
    .select({ person: studioMembers.userId, station: studioGuests.stationId })
    .from(studioGuests)
    .innerJoin(studioMembers, eq(studioMembers.id, studioGuests.memberId))
    .where(
      and(
        eq(studioGuests.studioId, studioId),
        isNotNull(studioGuests.stationId),
        between(sql`now()`, studioGuests.startsAt, studioGuests.endsAt),
      ),
    );
  const places = [...rows, ...stays];
  return new Map(places.flatMap(({ person, station }) => (person && station ? [[person, station]] : [])));
}
