/** Where artists work away from home: what they announce themselves, and the guests that studios announce. */
import { and, eq, sql, type SQLWrapper } from 'drizzle-orm';
import type { Database } from '../database/connect.ts';
import { artists } from '../database/schema/artists.ts';
import { openSlots, workWindows } from '../database/schema/calendar.ts';
import { studioGuests, studioMembers, studios } from '../database/schema/studios.ts';
import { isActiveMember, isPublicStudio } from '../studios/members.ts';

/** All guest spots. The same one may be there twice: from the artist, and from the studio with its number of slots. */
export function announcedStays(db: Database) {
  const own = db
    .select({
      id: workWindows.id,
      artistId: workWindows.artistId,
      city: sql<string>`${workWindows.city}`.as('stay_city'),
      citySlug: workWindows.citySlug,
      venue: workWindows.venue,
      startsAt: workWindows.startsAt,
      endsAt: workWindows.endsAt,
      announcedAt: workWindows.createdAt,
      studioId: sql<string | null>`NULL::uuid`.as('studio_id'),
      slotsTotal: sql<number | null>`NULL::int`.as('slots_total'),
    })
    .from(workWindows)
    .where(eq(workWindows.kind, 'GUEST_SPOT'));
  const invited = db
    .select({
      id: studioGuests.id,
      artistId: artists.id,
      city: sql<string>`${studios.city}`.as('stay_city'),
      citySlug: studios.citySlug,
      venue: sql<string | null>`${studios.name}`,
      startsAt: sql<string | null>`${studioGuests.startsAt}`.mapWith(studioGuests.startsAt),
      endsAt: sql<string | null>`${studioGuests.endsAt}`.mapWith(studioGuests.endsAt),
      announcedAt: sql<string>`greatest(${studioGuests.createdAt}, ${studioMembers.joinedAt})`.mapWith(
        studioGuests.createdAt,
      ),
      studioId: sql<string | null>`${studios.id}`,
      slotsTotal: studioGuests.slotsTotal,
    })
    .from(studioGuests)
    .innerJoin(studios, eq(studios.id, studioGuests.studioId))
    .innerJoin(studioMembers, eq(studioMembers.id, studioGuests.memberId))
    .innerJoin(artists, eq(artists.userId, studioMembers.userId))
    .where(and(isPublicStudio, isActiveMember));
  return own.unionAll(invited).as('stays');
}

/** How many of the sessions that an artist offers for some days are left. Null when none of them is still to come. */
export function sessionsLeft(artistId: SQLWrapper, start: SQLWrapper, end: SQLWrapper) {
  return sql<number | null>`(
    SELECT count(*) FILTER (WHERE ${openSlots.status} = 'OPEN')::int FROM ${openSlots}
    WHERE ${openSlots.artistId} = ${artistId} AND ${openSlots.kind} = 'SLOT'
      AND ${openSlots.startsAt} BETWEEN ${start} AND ${end} AND ${openSlots.startsAt} > now()
    HAVING count(*) > 0)`;
}
