/** The walk-in board: freed sessions, and walk-in days at conventions, near the client. */
import { and, eq, gt, inArray, lt, or, sql } from 'drizzle-orm';
import type { WalkIn, WalkInClaim, WalkInsQuery } from '../../../contract/discovery.ts';
import { citySlug, findCity } from '../../../src/app/domain/catalog/cities.ts';
import {
  addDaysToKey,
  dateKeyToInstant,
  DAY_MIN,
  DEFAULT_TIME_ZONE,
  minutesOfDay,
  toDateKey,
} from '../../../src/app/domain/dates/day-keys.ts';
import { isOwnedBy } from '../../auth/person.ts';
import type { Caller } from '../../auth/sessions.ts';
import { DAY, isPast, isoNow, minutesBetween } from '../../base/clock.ts';
import { citiesAround, cityDistanceKm } from '../../base/distances.ts';
import { emailAddress } from '../../base/email-address.ts';
import { HttpError } from '../../base/errors.ts';
import { isOpenSlot } from '../../calendar/open-slots.ts';
import type { Database } from '../../database/connect.ts';
import { artists } from '../../database/schema/artists.ts';
import { openSlotClaims, openSlots } from '../../database/schema/calendar.ts';
import { publicImageUrl } from '../../media/images.ts';
import { enqueueMail } from '../../outbox/enqueue.ts';
import { cityOn, dayOf, journeyOn } from '../../workplaces/workplace.ts';
import type { Sender } from '../projects/sending.ts';

const NEAR_KM = 50;

/** Query limit: more than anybody scrolls through. */
const MOST_PLACES = 200;

/**
 * Returns the open slots of the next few days, sorted by start and then by distance. Always includes the slot with the
 * id `place`, however far away or late it is.
 */
export async function walkIns(
  db: Database,
  { from, days = 7, place }: WalkInsQuery,
  caller: Pick<Caller, 'id'> | null,
): Promise<WalkIn[]> {
  const { away, city, condition } = placesNear(db, { from, until: isoNow(days * DAY), place });
  const isMine = sql`${openSlotClaims.openSlotId} = ${openSlots.id} AND ${openSlotClaims.userId} = ${caller?.id ?? null}::uuid`;
  const rows = await db
    .select({
      slot: openSlots,
      away: { id: away.id, venue: away.venue, isPublic: away.isPublic },
      city: city.name,
      home: { studioName: artists.studioName, city: artists.city },
      artist: { slug: artists.slug, displayName: artists.displayName, photoUrl: artists.logoUrl },
      timezone: artists.timezone,
      claimedByMe: sql<boolean>`EXISTS (SELECT FROM ${openSlotClaims} WHERE ${isMine})`,
    })
    .from(openSlots)
    .innerJoin(artists, eq(artists.id, openSlots.artistId))
    .leftJoinLateral(away, sql`true`)
    .leftJoinLateral(city, sql`true`)
    .where(condition)
    .orderBy(openSlots.startsAt, openSlots.id)
    .limit(MOST_PLACES);

  return rows
    .map(({ slot, away, city, home, artist, timezone, claimedByMe }): WalkIn => {
      const { startsAt, endsAt } = slot;
      const isDay = slot.kind === 'HOURS';
      return {
        ...slot,
        timezone,
        claimedByMe,
        durationMin: isDay ? null : minutesBetween(startsAt, endsAt),
        openNow: isDay && isPast(startsAt),
        opensAtMin: isDay ? minutesOfDay(timezone, startsAt) : null,
        // Midnight is the end of the day here, not its beginning.
        closesAtMin: isDay ? minutesOfDay(timezone, endsAt) || DAY_MIN : null,
        venue: away?.isPublic ? away.venue : null,
        studioName: away ? null : home.studioName,
        city,
        distanceKm: cityDistanceKm(from ?? null, city),
        artist: {
          ...artist,
          photoUrl: publicImageUrl(artist.photoUrl),
          studioName: home.studioName,
          city: home.city,
        },
      };
    })
    .sort(
      (one, other) =>
        Date.parse(one.startsAt ?? '') - Date.parse(other.startsAt ?? '') ||
        (one.distanceKm ?? Infinity) - (other.distanceKm ?? Infinity),
    );
}

/** Number of slots that are still available today. */
export async function walkInsToday(db: Database, from?: string): Promise<number> {
  const tomorrow = addDaysToKey(toDateKey(DEFAULT_TIME_ZONE, Date.now()), 1);
  const midnight = dateKeyToInstant(DEFAULT_TIME_ZONE, tomorrow).toISOString();
  const { away, city, condition } = placesNear(db, { from, until: midnight });
  const [{ count }] = await db
    .select({ count: sql<number>`count(*)::int` })
    .from(openSlots)
    .innerJoin(artists, eq(artists.id, openSlots.artistId))
    .leftJoinLateral(away, sql`true`)
    .leftJoinLateral(city, sql`true`)
    .where(condition);
  return count;
}

/** Joins and condition for a query of open slots near a city. A slot's city is where the artist works that day. */
function placesNear(db: Database, { from, until, place }: { from?: string; until: string; place?: string }) {
  const away = journeyOn(db, openSlots.startsAt, openSlots.windowId);
  const city = cityOn(db, away);
  const day = dayOf(openSlots.startsAt);
  // No walk-in day lasts longer than 24 hours, so earlier ones are over. This condition matches an index.
  const isNotOver = and(isOpenSlot, gt(openSlots.startsAt, isoNow(-DAY)));
  const isSoon = and(isNotOver, lt(openSlots.startsAt, until));
  // Count only one walk-in day per artist and date, however many the artist announces.
  const openDays = db
    .selectDistinctOn([openSlots.artistId, day], { id: openSlots.id })
    .from(openSlots)
    .innerJoin(artists, eq(artists.id, openSlots.artistId))
    .where(and(eq(openSlots.kind, 'HOURS'), isSoon))
    .orderBy(openSlots.artistId, day, openSlots.startsAt, openSlots.id);
  const condition = and(
    artists.published,
    isNotOver,
    or(
      place ? eq(openSlots.id, place) : undefined,
      and(
        isSoon,
        or(eq(openSlots.kind, 'SLOT'), inArray(openSlots.id, openDays)),
        from ? inArray(city.slug, slugsNear(from)) : undefined,
      ),
    ),
  );
  return { away, city, condition };
}

/** Returns the slugs of the city and those nearby. If the city's position is unknown, returns only its own. */
function slugsNear(from: string): string[] {
  const home = findCity(from);
  return home ? citiesAround(home, NEAR_KM).map(({ city }) => city.slug) : [citySlug(from)];
}

/**
 * Asks the artist for a slot. There is one claim per email address, and only the client who made it can change its name
 * and note. Returns whether other clients have also asked.
 */
export function claimPlace(
  db: Database,
  id: string,
  { name, email, note }: WalkInClaim,
  { caller, locale }: Sender,
): Promise<boolean> {
  const address = emailAddress(email);
  return db.transaction(async (tx) => {
    // Locks the slot against concurrent claims and bookings.
    const [place] = await tx
      .select({ kind: openSlots.kind, startsAt: openSlots.startsAt, userId: artists.userId })
      .from(openSlots)
      .innerJoin(artists, eq(artists.id, openSlots.artistId))
      .where(and(eq(openSlots.id, id), isOpenSlot, artists.published))
      .for('update', { of: openSlots });
    if (!place) throw new HttpError('PLACE_TAKEN');

    const asked = await tx.select().from(openSlotClaims).where(eq(openSlotClaims.openSlotId, id));
    const before = asked.find((claim) => claim.email === address);
    const [stored] = await tx
      .insert(openSlotClaims)
      .values({
        openSlotId: id,
        userId: caller?.id,
        name,
        email: address,
        locale,
        note: note || null,
      })
      .onConflictDoUpdate({
        target: [openSlotClaims.openSlotId, openSlotClaims.email],
        // Somebody else may have used this email address before its owner, who then takes over the claim.
        set: { name, userId: caller?.id, note: sql`coalesce(excluded.note, ${openSlotClaims.note})` },
        setWhere: isOwnedBy(caller, address, openSlotClaims.userId),
      })
      .returning({ note: openSlotClaims.note });
    if (stored && (!before || stored.note !== before.note)) {
      const to = { userId: place.userId };
      const data = { name, note: note || null, startsAt: place.startsAt };
      await enqueueMail(
        tx,
        place.kind === 'SLOT'
          ? { template: 'slot-claim', to, data: { ...data, slotId: id } }
          : // A walk-in day has room for many clients, so the artist replies to each one directly.
            { template: 'walk-in-claim', to, data: { ...data, email: address }, replyTo: address },
      );
    }
    return asked.some((claim) => claim !== before);
  });
}
