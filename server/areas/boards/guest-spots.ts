import { and, desc, eq, gt, isNotNull, isNull, notInArray, or, sql } from 'drizzle-orm';
import type { GuestSpot, GuestSpotCity, GuestSpotsQuery } from '../../../contract/discovery.ts';
import { CITIES, findCity, type Coords } from '../../../src/app/domain/catalog/cities.ts';
import { ALL_STYLES } from '../../artists/cards.ts';
import { cityColumns } from '../../artists/derived-columns.ts';
import { cityDistanceKm, kmBetween } from '../../base/distances.ts';
import { takesTime } from '../../calendar/entries.ts';
import { knownStyle } from '../../catalog/values.ts';
import type { Database } from '../../database/connect.ts';
import { artists } from '../../database/schema/artists.ts';
import { calendarEntries, workWindows } from '../../database/schema/calendar.ts';
import { publicImageUrl } from '../../media/images.ts';
import { isSameCity } from '../../workplaces/workplace.ts';
import { announcedStays, openSlotCount } from './stays.ts';

/** Query limit: more than anybody scrolls through. */
const MOST_STAYS = 200;

/** Current and upcoming stays that have dates. Sorted here, so that a limited query looks up only a few artists. */
function comingStays(db: Database) {
  const stays = announcedStays(db);
  return db
    .select()
    .from(stays)
    .where(and(isNotNull(stays.startsAt), gt(stays.endsAt, sql`now()`)))
    .orderBy(stays.startsAt, stays.id)
    .as('coming');
}

/** How far away a guest spot may be to count as near the viewer. */
const NEAR_KM = 150;

/**
 * Current and upcoming guest spots, soonest first. Without a chosen city, those near the viewer, or all if
 * none is near.
 */
export async function guestSpots(db: Database, query: GuestSpotsQuery): Promise<GuestSpot[]> {
  const viewer = query.city ? null : findCity(query.from);
  const near = viewer ? await readStays(db, query, farFrom(viewer)) : [];
  return near.length ? near : readStays(db, query);
}

/** Slugs of the cities that aren't near the viewer. Leaves out small towns, whose position is unknown. */
const farFrom = (viewer: Coords) =>
  CITIES.filter((city) => kmBetween(viewer, city) > NEAR_KM).map(({ slug }) => slug);

async function readStays(
  db: Database,
  { from, city, style }: GuestSpotsQuery,
  far: string[] = [],
): Promise<GuestSpot[]> {
  const stays = comingStays(db);
  const wished = style && sql`ARRAY[${knownStyle(style)}]`;
  const taken = sql`(SELECT count(*)::int FROM ${calendarEntries}
    WHERE ${calendarEntries.personId} = ${artists.userId} AND ${calendarEntries.studioId} = ${stays.studioId}
      AND ${calendarEntries.kind} = 'BOOKING' AND ${takesTime}
      AND ${calendarEntries.startsAt} BETWEEN ${stays.startsAt} AND ${stays.endsAt})`;
  const offered = openSlotCount(artists.id, stays.startsAt, stays.endsAt);
  const rows = await db
    .select({
      id: stays.id,
      startsAt: sql<string>`${stays.startsAt}`.mapWith(workWindows.startsAt),
      endsAt: sql<string>`${stays.endsAt}`.mapWith(workWindows.endsAt),
      venue: stays.venue,
      city: stays.city,
      citySlug: stays.citySlug,
      isFromStudio: sql<boolean>`${stays.studioId} IS NOT NULL`,
      // Zero offered slots don't mean that the artist is full: they may have more time than they put on the board.
      slotsFree: sql<number | null>`CASE WHEN ${stays.slotsTotal} IS NULL
        THEN nullif(${offered}, 0)
        ELSE greatest(0, ${stays.slotsTotal} - ${taken}, ${offered}) END`,
      artist: {
        slug: artists.slug,
        displayName: artists.displayName,
        photoUrl: artists.logoUrl,
        city: artists.city,
      },
    })
    .from(stays)
    .innerJoin(artists, eq(artists.id, stays.artistId))
    .where(
      and(
        artists.published,
        or(isNull(stays.citySlug), notInArray(stays.citySlug, far)),
        city ? eq(stays.citySlug, cityColumns(city).citySlug ?? '') : undefined,
        wished ? sql`${ALL_STYLES} @> ${wished}` : undefined,
      ),
    )
    .orderBy(stays.startsAt, stays.id)
    .limit(MOST_STAYS);

  const fromStudios = rows.filter(({ isFromStudio }) => isFromStudio);
  const isKnownByStudio = ({ isFromStudio, artist, startsAt, endsAt }: (typeof rows)[number]) =>
    !isFromStudio &&
    fromStudios.some(
      (stay) => stay.artist.slug === artist.slug && startsAt < stay.endsAt && stay.startsAt < endsAt,
    );
  return rows
    .filter((row) => !isKnownByStudio(row))
    .map(({ artist, ...stay }) => ({
      ...stay,
      distanceKm: cityDistanceKm(from ?? null, stay.citySlug),
      // Every published artist has a waiting list.
      waitlistOpen: true,
      artist: {
        ...artist,
        photoUrl: publicImageUrl(artist.photoUrl),
        // Leave out the home city if the guest spot is there. The page would show "Milano → Milano".
        city: isSameCity(artist.city, stay.city) ? null : artist.city,
      },
    }));
}

/** Cities with current or upcoming guest spots, those with the most artists first. */
export async function guestCities(db: Database): Promise<GuestSpotCity[]> {
  const stays = comingStays(db);
  const city = sql<string>`min(${stays.city})`;
  return db
    .select({ city })
    .from(stays)
    .innerJoin(artists, eq(artists.id, stays.artistId))
    .where(and(artists.published, isNotNull(stays.citySlug)))
    .groupBy(stays.citySlug)
    .orderBy(desc(sql`count(DISTINCT ${artists.id})`), city);
}
