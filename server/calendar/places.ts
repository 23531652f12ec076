import { eq, inArray, sql } from 'drizzle-orm';
import type { Place } from '../../contract/projects.ts';
import { findCity } from '../../src/app/domain/cities.ts';
import { studioAddressLine } from '../../src/app/domain/place-line.ts';
import { joinWithCommas } from '../../src/app/domain/short-texts.ts';
import type { Database } from '../database/connect.ts';
import { artists } from '../database/schema/artists.ts';
import { calendarEntries, workWindows } from '../database/schema/calendar.ts';
import { studios } from '../database/schema/studios.ts';

/**
 * Where appointments take place, by their ids: in the studio they belong to, else where the artist works
 * away that day, else where the artist always is.
 */
export async function placesOf(db: Database, entryIds: readonly string[]): Promise<Map<string, Place>> {
  if (!entryIds.length) return new Map();
  const away = db
    .select({ id: workWindows.id, venue: workWindows.venue, city: workWindows.city })
    .from(workWindows)
    .where(
      sql`${workWindows.artistId} = ${artists.id}
        AND ${calendarEntries.startsAt} BETWEEN ${workWindows.startsAt} AND ${workWindows.endsAt}`,
    )
    .orderBy(workWindows.startsAt)
    .limit(1)
    .as('away');
  const rows = await db
    .select({
      id: calendarEntries.id,
      // Each begins with a column that is never null: without it the place would count as missing.
      studio: { id: studios.id, venue: studios.name, address: studios.address, city: studios.city },
      away: { id: away.id, venue: away.venue, city: away.city },
      home: { id: artists.id, venue: artists.studioName, city: artists.city },
    })
    .from(calendarEntries)
    .leftJoin(studios, eq(studios.id, calendarEntries.studioId))
    .leftJoin(artists, eq(artists.userId, calendarEntries.personId))
    .leftJoinLateral(away, sql`true`)
    .where(inArray(calendarEntries.id, [...entryIds]));
  return new Map(
    rows.map(({ id, studio, away, home }) => {
      const { venue = null, city = null } =
        [studio, away, home].find((place) => place?.venue || place?.city) ?? {};
      const known = findCity(city);
      return [
        id,
        {
          venue,
          address: studio?.address ?? null,
          city: city || null,
          lat: known?.lat ?? null,
          lng: known?.lng ?? null,
        },
      ];
    }),
  );
}

/** A place in one line: "Bottega Nera, Via Roma 1, Milano". */
export function placeLine(place: Place | null | undefined): string | null {
  return (place && joinWithCommas(place.venue, studioAddressLine(place))) || null;
}
