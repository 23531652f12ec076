import { and, eq, sql } from 'drizzle-orm';
import type { Convention } from '../../../contract/discovery.ts';
import { DAY_MIN } from '../../../src/app/domain/dates/day-keys.ts';
import { foldAccents } from '../../../src/app/domain/slug.ts';
import { addMinutes } from '../../base/clock.ts';
import { cityDistanceKm } from '../../base/distances.ts';
import type { Database } from '../../database/connect.ts';
import { artists, conventions } from '../../database/schema/artists.ts';
import { workWindows } from '../../database/schema/calendar.ts';
import { publicImageUrl } from '../../media/images.ts';
import { openSlotCount } from './stays.ts';

/** Query limit: more than anybody scrolls through. */
const MOST_ANNOUNCED = 5000;

type Fair = typeof conventions.$inferSelect;
type Guest = Convention['artists'][number];

/**
 * Current and upcoming conventions, soonest first: those entered by the site's operator, and those announced by
 * artists. An artist who announces one with the same name, place and time joins its line-up.
 */
export async function conventionBoard(db: Database, from?: string): Promise<Convention[]> {
  const known = await db.select().from(conventions).where(isComing(conventions));
  const fairs = known.map((fair) => ({ fair, guests: new Map<string, Guest>() }));
  const byName = Map.groupBy(fairs, ({ fair }) => fair.nameKey);
  for (const { guests, ...announced } of await announcedFairs(db)) {
    const named = byName.get(announced.nameKey) ?? [];
    let match = named.find(({ fair }) => isSameFair(fair, announced));
    if (!match) {
      // A convention without a date can't be listed.
      if (!announced.startsAt) continue;
      match = { fair: { ...announced, startsAt: announced.startsAt }, guests: new Map() };
      fairs.push(match);
      byName.set(announced.nameKey, [...named, match]);
    }
    for (const guest of guests) match.guests.set(guest.slug, guest);
    // Artists may stay for only some of the days, so the latest end counts.
    const { fair } = match;
    if (!known.includes(fair) && fair.endsAt && announced.endsAt && announced.endsAt > fair.endsAt)
      match.fair = { ...fair, endsAt: announced.endsAt };
  }

  return fairs
    .map(({ fair, guests }) => ({
      ...fair,
      city: fair.city || null,
      coverUrl: publicImageUrl(fair.coverUrl),
      distanceKm: cityDistanceKm(from ?? null, fair.citySlug),
      onPlatformCount: guests.size,
      artists: [...guests.values()],
    }))
    .sort((one, other) => Date.parse(one.startsAt) - Date.parse(other.startsAt));
}

const isComing = ({ startsAt, endsAt }: typeof conventions | typeof workWindows) =>
  sql`coalesce(${endsAt}, ${startsAt} + interval '1 day', 'infinity') > now()`;

/** Conventions announced by artists. Identical announcements are grouped. */
async function announcedFairs(db: Database) {
  const { id, artistId, title, city, citySlug, venue, startsAt, endsAt } = workWindows;
  const guest = db
    .select({ id: artists.id, slug: artists.slug, displayName: artists.displayName })
    .from(artists)
    .where(and(eq(artists.id, artistId), artists.published))
    // Looks up each artist separately: a plain join would read all artists for the few who travel.
    .limit(1)
    .as('guest');
  const stays = db
    .select({
      ...{ id, title, city, citySlug, venue, startsAt, endsAt },
      ...{ slug: guest.slug, displayName: guest.displayName },
      slotsFree: openSlotCount(guest.id, startsAt, endsAt).as('slots_free'),
    })
    .from(workWindows)
    .innerJoinLateral(guest, sql`true`)
    .where(and(eq(workWindows.kind, 'CONVENTION'), isComing(workWindows)))
    .orderBy(startsAt, id)
    .limit(MOST_ANNOUNCED)
    .as('stays');
  const fairs = await db
    .select({
      id: sql<string>`min(${stays.id}::text)`,
      title: stays.title,
      city: stays.city,
      citySlug: stays.citySlug,
      venue: stays.venue,
      startsAt: stays.startsAt,
      endsAt: stays.endsAt,
      guests: sql<Guest[]>`json_agg(json_build_object(
        'slug', ${stays.slug}, 'displayName', ${stays.displayName}, 'slotsFree', ${stays.slotsFree})
        ORDER BY ${stays.displayName}, ${stays.id})`,
    })
    .from(stays)
    // Timestamps first, as text takes longer to compare.
    .groupBy(stays.startsAt, stays.endsAt, stays.title, stays.city, stays.citySlug, stays.venue)
    .orderBy(stays.startsAt, sql`min(${stays.displayName})`);
  return fairs.map(({ title, city, citySlug, ...fair }) => ({
    ...fair,
    name: title,
    nameKey: foldAccents(title),
    city: city ?? '',
    citySlug: citySlug ?? '',
    coverUrl: null,
    edition: null,
    tagline: null,
    // No organiser publishes a line-up for these, so there is nothing to wait for.
    lineupComplete: true,
  }));
}

/**
 * Place and date are optional in an artist's announcement, and match any convention if absent. Without an end date, a
 * convention lasts one day.
 */
function isSameFair(fair: Fair, announced: Pick<Fair, 'citySlug' | 'endsAt'> & { startsAt: string | null }) {
  const isThere = !announced.citySlug || !fair.citySlug || fair.citySlug === announced.citySlug;
  const { startsAt } = announced;
  const overlaps =
    !startsAt ||
    (startsAt <= (fair.endsAt ?? addMinutes(fair.startsAt, DAY_MIN)) &&
      fair.startsAt <= (announced.endsAt ?? addMinutes(startsAt, DAY_MIN)));
  return isThere && overlaps;
}
