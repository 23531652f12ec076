/** Finds new designs, guest spots and open slots near the cities that users watch. */
import { and, eq, gt, lt, or, sql, type SQLWrapper } from 'drizzle-orm';
import { CITIES } from '../../../src/app/domain/catalog/cities.ts';
import { isDesignFree } from '../../artists/designs.ts';
import { DAY, isoNow, MINUTE } from '../../base/clock.ts';
import { citiesAround } from '../../base/distances.ts';
import { isOpenSlot } from '../../calendar/open-slots.ts';
import { stylesOf } from '../../catalog/values.ts';
import type { Database } from '../../database/connect.ts';
import { alertRules } from '../../database/schema/alerts.ts';
import { artists, artistSettings, flashDesigns } from '../../database/schema/artists.ts';
import { openSlots } from '../../database/schema/calendar.ts';
import { cityOn, journeyOn } from '../../workplaces/workplace.ts';
import { isNotOffered } from '../artist-calendar/slot-offers.ts';
import { announcedStays } from '../boards/stays.ts';
import { ARTIST, BATCH_SIZE, isUnheard, type DueAlert } from './fulfilled.ts';

/** Grace period before anybody is notified of an open slot, in case the artist withdraws it. */
const SLOT_WAIT = 2 * MINUTE;

const WIDEST_KM = 150;
const WAYS = JSON.stringify(
  Object.fromEntries(
    CITIES.flatMap((from) =>
      citiesAround(from, WIDEST_KM).map(({ city, km }) => [`${from.slug} ${city.slug}`, km]),
    ),
  ),
);

/** Distance in km between the watched city and `place`. Null if it exceeds every radius. */
const kmTo = (place: SQLWrapper) =>
  sql<number>`(${WAYS}::jsonb ->> (${alertRules.citySlug} || ' ' || ${place}))::int`;

const isRadarOn = (styles: SQLWrapper, place: SQLWrapper) =>
  and(
    eq(alertRules.kind, 'STYLE_RADAR'),
    sql`${alertRules.styleSlug} = ANY(${styles})`,
    sql`${kmTo(place)} <= ${alertRules.radiusKm}`,
  );

/**
 * Whether something happened after the rule was switched on, and within the last day. The limit keeps outdated alerts
 * from going out after the server was down.
 */
const isNews = (since: SQLWrapper) =>
  sql`(${alertRules.active} AND ${alertRules.activeSince} < ${since} AND ${since} > ${isoNow(-DAY)})`;

/** Designs for which every matching radar has fired, keyed by id, style and city. */
let finished = new Set<string>();

/**
 * Searches one design at a time, because matching a whole day's designs against every radar takes too long for one
 * query. Skips `finished` designs, since new radars ignore earlier designs.
 */
export async function newDesigns(db: Database): Promise<DueAlert[]> {
  const { id, styleSlug, createdAt } = flashDesigns;
  const designs = await db
    .select({ id, key: sql<string>`concat_ws(' ', ${id}, ${styleSlug}, ${artists.citySlug})` })
    .from(flashDesigns)
    .innerJoin(artists, eq(artists.id, flashDesigns.artistId))
    .innerJoin(artistSettings, eq(artistSettings.artistId, artists.id))
    .where(and(gt(createdAt, isoNow(-DAY)), artists.published, artistSettings.acceptsFlash, isDesignFree))
    .orderBy(createdAt);
  finished = new Set(designs.map(({ key }) => key).filter((key) => finished.has(key)));

  const found: DueAlert[] = [];
  for (const { id, key } of designs) {
    if (finished.has(key)) continue;
    const watching = await radarsOnDesign(db, id, BATCH_SIZE - found.length);
    if (!watching.length) finished.add(key);
    found.push(...watching);
    if (found.length === BATCH_SIZE) break;
  }
  return found;
}

async function radarsOnDesign(db: Database, designId: string, most: number): Promise<DueAlert[]> {
  const cause = sql<string>`'design:' || ${flashDesigns.id}`;
  const km = kmTo(artists.citySlug);
  const rows = await db
    .select({ rule: alertRules, artist: ARTIST, city: artists.city, design: flashDesigns, km, cause })
    .from(flashDesigns)
    .innerJoin(artists, eq(artists.id, flashDesigns.artistId))
    .innerJoin(alertRules, isRadarOn(sql`ARRAY[${flashDesigns.styleSlug}]`, artists.citySlug))
    .where(and(eq(flashDesigns.id, designId), isNews(flashDesigns.createdAt), isUnheard(db, cause)))
    .orderBy(km)
    .limit(most);
  return rows.map(({ rule, artist, city, design, km, cause }) => {
    const [style] = stylesOf([design.styleSlug ?? '']);
    const { title, priceCents, sizeCm } = design;
    return {
      rule,
      cause,
      event: { artistId: artist.id, targetKind: 'FLASH', data: { style, km } },
      mail: { kind: 'NEW_FLASH', artist: artist.name, style, title, priceCents, sizeCm, city },
    };
  });
}

export async function guestSpots(db: Database): Promise<DueAlert[]> {
  const stays = announcedStays(db);
  // Artist and studio may both announce the same stay, so it is identified by its first day.
  const firstDay = sql`coalesce(to_char(${stays.startsAt} AT TIME ZONE ${artists.timezone}, 'YYYY-MM-DD'), '')`;
  const cause = sql<string>`concat_ws(':', 'guest', ${artists.id}, ${stays.citySlug}, ${firstDay})`;
  const isInCity = and(eq(alertRules.kind, 'GUEST_SPOT_CITY'), eq(alertRules.citySlug, stays.citySlug));
  const rows = await db
    .select({
      rule: alertRules,
      artist: ARTIST,
      city: stays.city,
      venue: stays.venue,
      startsAt: stays.startsAt,
      endsAt: stays.endsAt,
      cause,
    })
    .from(stays)
    .innerJoin(artists, eq(artists.id, stays.artistId))
    .innerJoin(alertRules, or(isInCity, isRadarOn(artists.styleSlugs, stays.citySlug)))
    .where(
      and(
        isNews(stays.announcedAt),
        artists.published,
        sql`coalesce(${stays.endsAt} > now(), true)`,
        isUnheard(db, cause),
      ),
    )
    .limit(BATCH_SIZE);
  return rows.map(({ rule, artist, city, venue, startsAt, endsAt, cause }) => {
    const dates = startsAt && endsAt ? { startsAt, endsAt } : null;
    return {
      rule,
      cause,
      event: { artistId: artist.id, targetKind: 'GUEST_SPOT', data: { city, ...dates } },
      mail: { kind: 'GUEST_SPOT', artist: artist.name, slug: artist.slug, city, venue, dates },
    };
  });
}

export async function newOpenSlots(db: Database): Promise<DueAlert[]> {
  const cause = sql<string>`'slot:' || ${openSlots.id}`;
  const away = journeyOn(db, openSlots.startsAt);
  const city = cityOn(db, away);
  const rows = await db
    .select({
      rule: alertRules,
      artist: ARTIST,
      slotId: openSlots.id,
      startsAt: openSlots.startsAt,
      city: city.name,
      cause,
    })
    .from(openSlots)
    .innerJoin(artists, eq(artists.id, openSlots.artistId))
    .leftJoinLateral(away, sql`true`)
    .leftJoinLateral(city, sql`true`)
    .innerJoin(alertRules, isRadarOn(artists.styleSlugs, city.slug))
    .where(
      and(
        isNews(openSlots.createdAt),
        lt(openSlots.createdAt, isoNow(-SLOT_WAIT)),
        eq(openSlots.kind, 'SLOT'),
        isOpenSlot,
        artists.published,
        isUnheard(db, cause),
        isNotOffered(db, openSlots.id, sql`coalesce(${alertRules.userId}::text, ${alertRules.email})`),
      ),
    )
    .limit(BATCH_SIZE);
  return rows.map(({ rule, artist, slotId, startsAt, city, cause }) => ({
    rule,
    cause,
    event: { artistId: artist.id, data: { startsAt } },
    mail: { kind: 'SLOT_OPEN', artist: artist.name, slotId, startsAt, city },
  }));
}
