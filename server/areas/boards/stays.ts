import { and, eq, sql, type SQLWrapper } from 'drizzle-orm';
import { EARLIEST_START } from '../../calendar/availability.ts';
import type { Database } from '../../database/connect.ts';
import { openSlots } from '../../database/schema/calendar.ts';
import { journeys } from '../../workplaces/workplace.ts';

/** All guest spots. A stay can appear twice: from the artist, and from the studio with its number of slots. */
export function announcedStays(db: Database) {
  const all = journeys(db);
  const { id, artistId, citySlug, venue, startsAt, endsAt, announcedAt, studioId, slotsTotal } = all;
  const city = sql<string>`${all.city}`.as('stay_city');
  return db
    .select({ id, artistId, city, citySlug, venue, startsAt, endsAt, announcedAt, studioId, slotsTotal })
    .from(all)
    .where(and(eq(all.kind, 'GUEST_SPOT'), all.isPublic))
    .as('stays');
}

/** Number of an artist's open slots in a period. Null if the period has no upcoming slots of any status. */
export function openSlotCount(artistId: SQLWrapper, start: SQLWrapper, end: SQLWrapper) {
  return sql<number | null>`(
    SELECT count(*) FILTER (WHERE ${openSlots.status} = 'OPEN')::int FROM ${openSlots}
    WHERE ${openSlots.artistId} = ${artistId} AND ${openSlots.kind} = 'SLOT'
      AND ${openSlots.startsAt} BETWEEN ${start} AND ${end} AND ${openSlots.startsAt} >= ${EARLIEST_START}
    HAVING count(*) > 0)`;
}
