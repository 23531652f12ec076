/** Determines where an artist works on a given day, and for which studio. Use it wherever that is decided or shown. */
import { and, desc, eq, inArray, isNotNull, isNull, ne, or, sql, type SQLWrapper } from 'drizzle-orm';
import type { Place } from '../../contract/projects.ts';
import type { Instant } from '../../contract/shared.ts';
import { citySlug, findCity } from '../../src/app/domain/catalog/cities.ts';
import { studioAddressLine } from '../../src/app/domain/place-line.ts';
import { joinWithCommas } from '../../src/app/domain/short-texts.ts';
import type { Database } from '../database/connect.ts';
import { artists } from '../database/schema/artists.ts';
import { workWindows } from '../database/schema/calendar.ts';
import { studioRequests } from '../database/schema/projects.ts';
import { studioGuests, studioMembers, studios } from '../database/schema/studios.ts';
import { belongsTo, isActiveMember, isOpenStudio, tattoosHere } from './members.ts';

/**
 * Journeys, as the code calls all work away from home: guest spots and conventions that artists announce, and guest
 * stays that studios enter. The same journey may be in both.
 */
export function journeys(db: Database) {
  const { kind, title, venue } = workWindows;
  const announced = db
    .select({
      id: workWindows.id,
      artistId: workWindows.artistId,
      kind,
      studioId: sql<string | null>`NULL::uuid`.as('journey_studio'),
      /** Without a venue, a convention is known by its title. */
      venue: sql<string | null>`coalesce(${venue}, CASE ${kind} WHEN 'CONVENTION' THEN ${title} END)`.as(
        'journey_venue',
      ),
      city: workWindows.city,
      citySlug: workWindows.citySlug,
      startsAt: workWindows.startsAt,
      endsAt: workWindows.endsAt,
      announcedAt: workWindows.createdAt,
      flashOnly: workWindows.flashOnly,
      slotsTotal: sql<number | null>`NULL::int`.as('journey_slots'),
      isPublic: sql<boolean>`true`.as('journey_public'),
    })
    .from(workWindows);
  const invited = db
    .select({
      id: studioGuests.id,
      artistId: artists.id,
      kind: sql<typeof kind._.data>`'GUEST_SPOT'`,
      studioId: sql<string | null>`${studios.id}`,
      venue: sql<string | null>`${studios.name}`,
      city: sql<string | null>`${studios.city}`,
      citySlug: studios.citySlug,
      startsAt: sql<string | null>`${studioGuests.startsAt}`,
      endsAt: sql<string | null>`${studioGuests.endsAt}`,
      announcedAt: sql<string>`greatest(${studioGuests.createdAt}, ${studioMembers.joinedAt})`,
      flashOnly: sql<boolean>`${studioGuests.works} = '{FLASH}'`,
      slotsTotal: studioGuests.slotsTotal,
      isPublic: studios.published,
    })
    .from(studioGuests)
    .innerJoin(studios, eq(studios.id, studioGuests.studioId))
    .innerJoin(studioMembers, eq(studioMembers.id, studioGuests.memberId))
    .innerJoin(artists, eq(artists.userId, studioMembers.userId))
    .where(and(isOpenStudio, isActiveMember));
  return announced.unionAll(invited).as('journeys');
}

/** Order of overlapping journeys: conventions, then those announced by the artist, then the latest start. */
export const journeyOrder = ({ kind, studioId, startsAt }: ReturnType<typeof journeys>) =>
  sql`${kind}, ${studioId} IS NOT NULL, ${startsAt} DESC`;

/** SQL for the day of this moment in the artist's time zone. For queries that join `artists`. */
export const dayOf = (moment: SQLWrapper) => sql`(${moment} AT TIME ZONE ${artists.timezone})::date`;

/**
 * Subquery for the journey of an artist on the day of `moment`. If several overlap, prefers `journeyId`. For queries
 * that join `artists`.
 */
export function journeyOn(db: Database, moment: SQLWrapper, journeyId: SQLWrapper = sql`NULL`) {
  const all = journeys(db);
  return db
    .select({
      id: all.id,
      kind: all.kind,
      studioId: all.studioId,
      venue: all.venue,
      city: all.city,
      citySlug: all.citySlug,
      isPublic: all.isPublic,
    })
    .from(all)
    .where(
      and(
        eq(all.artistId, artists.id),
        sql`${dayOf(moment)} BETWEEN ${dayOf(all.startsAt)} AND ${dayOf(sql`coalesce(${all.endsAt}, ${all.startsAt})`)}`,
      ),
    )
    .orderBy(sql`${all.id} IS DISTINCT FROM ${journeyId}`, journeyOrder(all))
    .limit(1)
    .as('away');
}

/** Whether the journey's venue is the studio's name. For queries that join `studios`. */
const namesStudio = ({ venue }: Record<'venue', SQLWrapper>) =>
  sql`(lower(${venue}) = lower(${studios.name})) IS TRUE`;

/**
 * Whether a journey brings the artist to this studio: a stay entered by the studio, or a guest spot in the studio's
 * city that names it, or is announced by a guest or by an artist from another city. For queries that join `artists`,
 * `studioMembers` and `studios`.
 */
export const bringsArtistHere = (journey: Record<'kind' | 'studioId' | 'venue' | 'citySlug', SQLWrapper>) =>
  sql`coalesce(${journey.studioId} = ${studios.id},
    ${journey.kind} = 'GUEST_SPOT' AND ${journey.citySlug} IS NOT DISTINCT FROM ${studios.citySlug} AND (${namesStudio(journey)}
      OR ${studioMembers.role} = 'GUEST'
      OR (${artists.citySlug} IS DISTINCT FROM ${studios.citySlug} AND ${artists.studioId} IS DISTINCT FROM ${studios.id})))`;

/**
 * Whether the artist's own city and the studio on their page are both elsewhere. Such artists only work here on days
 * that they announce. For the same queries as `bringsArtistHere`.
 */
export const isBasedElsewhere = sql`(${artists.citySlug} IS DISTINCT FROM ${studios.citySlug} AND EXISTS (
  SELECT FROM ${studios} AS home
  WHERE home.id = ${artists.studioId} AND home.city_slug IS DISTINCT FROM ${studios.citySlug}))`;

/**
 * City of the studio on the artist's page, if it differs from the artist's own city. Show it after the studio's name,
 * because the studio would otherwise seem to be in the artist's city. For queries that join `artists`.
 */
export const studioElsewhere = sql<string | null>`(SELECT ${studios.city} FROM ${studios}
  WHERE ${studios.id} = ${artists.studioId} AND ${isOpenStudio} AND ${studios.citySlug} IS DISTINCT FROM ${artists.citySlug})`;

/**
 * Subquery for the city in which an artist works that day. On a journey (`away`) it's the city of the journey. At
 * home it's that of the studio on their page, of their only studio, or else their own. For queries that join
 * `artists`.
 */
export function cityOn(db: Database, away: ReturnType<typeof journeyOn>) {
  const cityOf = (there: SQLWrapper, studio: SQLWrapper, home: SQLWrapper) => sql<string | null>`
    CASE WHEN ${away.id} IS NOT NULL THEN ${there} ELSE coalesce(
      max(${studio}) FILTER (WHERE ${studios.id} = ${artists.studioId}), CASE count(*) WHEN 1 THEN max(${studio}) END, ${home}) END`;
  return db
    .select({
      name: cityOf(away.city, sql`nullif(${studios.city}, '')`, artists.city).as('work_city'),
      slug: cityOf(away.citySlug, studios.citySlug, artists.citySlug).as('work_city_slug'),
    })
    .from(studioMembers)
    .innerJoin(studios, eq(studios.id, studioMembers.studioId))
    .where(and(belongsTo(artists.userId), tattoosHere, ne(studioMembers.role, 'GUEST')))
    .as('city');
}

interface PlannedSession {
  readonly personId: string;
  readonly startsAt: Instant;
  readonly submissionId?: string | null;
  /** The current studio of an appointment that is being moved, or the studio whose desk is booking it. */
  readonly preferredStudioId?: string | null;
  /** The journey for which the session was agreed. */
  readonly journeyId?: string | null;
}

/** The place stored with an appointment. It stays the same when the artist's plans change. */
export interface AgreedPlace {
  /** Null if the artist works independently, or if it's unclear for which studio. */
  readonly studioId: string | null;
  /** Null unless the artist is travelling. */
  readonly journeyId?: string | null;
  readonly venue?: string | null;
  readonly city?: string | null;
  /** The artist won't be there, so the appointment has to be moved. */
  readonly placeLost?: boolean;
}

/** Returns the appointment as if its place were still to be agreed, to find out where the artist is going to be. */
export const asPlanned = ({ studioId, ...appointment }: PlannedSession & AgreedPlace): PlannedSession => ({
  ...appointment,
  preferredStudioId: studioId,
});

/**
 * Returns the places of appointments, or null if the artist won't be there. For offered dates, pass the result of
 * `resolvePlaces`.
 */
export async function workplacesOf(
  db: Database,
  appointments: readonly AgreedPlace[],
): Promise<(Place | null)[]> {
  const places = await agreedPlacesOf(db, appointments);
  return places.map((place, index) => (appointments[index].placeLost ? null : place));
}

/** Like `workplacesOf`, but an appointment keeps its place even if the artist won't be there. */
export async function agreedPlacesOf(db: Database, appointments: readonly AgreedPlace[]): Promise<Place[]> {
  const ids = [...new Set(appointments.flatMap(({ studioId }) => studioId ?? []))];
  const { id, name: venue, address, city } = studios;
  const houses = ids.length
    ? await db.select({ id, venue, address, city }).from(studios).where(inArray(id, ids))
    : [];
  return appointments.map(({ studioId, ...agreed }) => {
    const house = houses.find((each) => each.id === studioId);
    const { venue = null } = house ?? agreed;
    const city = house?.city || agreed.city || null;
    // The coordinates of a workplace are unknown. With those of its city, maps would open the city centre.
    return { venue, address: house?.address ?? null, city, lat: null, lng: null };
  });
}

/**
 * Resolves where each session takes place. The first match wins:
 * 1. the studio that the journey of that day names, or that has the artist as a guest
 * 2. the preferred studio
 * 3. the studio that handed out the request
 * 4. the studio chosen for the artist's page, if the artist isn't travelling
 * 5. the artist's only studio, or the only one in their city if their page names no place. Not if the journey names
 *    another place
 * 6. the place of the journey, or else the one on the artist's page
 */
export async function resolvePlaces(
  db: Database,
  sessions: readonly PlannedSession[],
): Promise<Required<AgreedPlace>[]> {
  if (!sessions.length) return [];
  const rows = sessions.map(({ personId, startsAt, submissionId, preferredStudioId, journeyId }, index) => {
    return { index, personId, startsAt, submissionId, preferredStudioId, journeyId };
  });
  const session = sql`json_to_recordset(${JSON.stringify(rows)}::json) AS session("index" int, "personId" uuid,
    "startsAt" timestamptz, "submissionId" uuid, "preferredStudioId" uuid, "journeyId" uuid)`;
  const away = journeyOn(db, sql`session."startsAt"`, sql`session."journeyId"`);
  const gave = sql`EXISTS (SELECT FROM ${studioRequests}
    WHERE ${studioRequests.studioId} = ${studios.id} AND ${studioRequests.submissionId} = session."submissionId")`;
  const isStaying = sql`EXISTS (SELECT FROM ${studioGuests} WHERE ${studioGuests.memberId} = ${studioMembers.id}
    AND session."startsAt" BETWEEN ${studioGuests.startsAt} AND ${studioGuests.endsAt})`;
  // An appointment made for a journey only stays with its studio while the artist is travelling.
  const isPreferred = sql`(${studios.id} = session."preferredStudioId"
    AND (session."journeyId" IS NULL OR ${away.id} IS NOT NULL))`;
  const rank = sql<number | null>`CASE
    WHEN ${namesStudio(away)} OR ${studioMembers.role} = 'GUEST' THEN 0
    WHEN ${isPreferred} THEN 1 WHEN ${gave} THEN 2
    WHEN ${away.id} IS NULL AND ${studios.id} = ${artists.studioId} THEN 3 END`;
  const isHome = sql`(${artists.studioName} IS NULL AND ${studios.citySlug} = ${artists.citySlug}) IS TRUE`;
  const house = db
    .select({
      id: studios.id,
      city: studios.city,
      rank: rank.as('rank'),
      count: sql<number>`count(*) OVER (PARTITION BY ${isHome})`.as('count'),
    })
    .from(studioMembers)
    .innerJoin(studios, eq(studios.id, studioMembers.studioId))
    .where(
      and(
        belongsTo(sql`session."personId"`),
        tattoosHere,
        or(isNull(away.id), bringsArtistHere(away)),
        or(ne(studioMembers.role, 'GUEST'), isStaying),
      ),
    )
    .orderBy(sql`rank`, desc(isHome))
    .limit(1)
    .as('house');
  const found = await db
    .select({
      studioId: sql<string | null>`coalesce(${house.id}, ${away.studioId})`,
      studioCity: house.city,
      // Drizzle returns null for a joined object whose first column is null, so each starts with an id.
      away: { id: away.id, venue: away.venue, city: away.city },
      home: { id: artists.id, venue: artists.studioName, city: artists.city },
    })
    .from(session)
    .leftJoin(artists, sql`${artists.userId} = session."personId"`)
    .leftJoinLateral(away, sql`true`)
    .leftJoinLateral(house, or(isNotNull(house.rank), and(eq(house.count, 1), isNull(away.venue))))
    .orderBy(sql`session."index"`);
  return found.map(({ studioId, studioCity, away, home }) => {
    const { venue = null, city = null } = away ?? home ?? {};
    return { studioId, journeyId: away?.id ?? null, venue, city: studioCity || city, placeLost: false };
  });
}

/** Returns the city in which the artist will be for each session. */
export async function citiesOf(
  db: Database,
  sessions: readonly PlannedSession[],
): Promise<(string | null)[]> {
  return (await resolvePlaces(db, sessions)).map(({ city }) => city || null);
}

/** The same for all spellings and translations of a city's name. */
const cityId = (city: string | null | undefined) =>
  city ? findCity(city)?.slug || citySlug(city) || city : null;

/** Ignores punctuation, because the same address may be typed in several ways. */
const wordsOf = (text: string | null | undefined) =>
  text
    ?.toLowerCase()
    .replace(/[^\p{L}\p{M}\p{N}]+/gu, ' ')
    .trim();

/** Whether two names, addresses or place lines have the same words. */
export const isSameName = (one: string | null | undefined, other: string | null | undefined) =>
  wordsOf(one) === wordsOf(other);

/** A new name at the same address doesn't count as a change, and neither does a city that was missing before. */
const isSamePlace = (before: Place, now: Place): boolean =>
  (!before.city || isSameCity(before.city, now.city)) &&
  isSameName(before.address ?? before.venue, now.address ?? now.venue);

interface AgreedAppointment extends PlannedSession, AgreedPlace {
  readonly journeyId: string | null;
  readonly placeLost: boolean;
  readonly leftStudioId: string | null;
}

/**
 * Compares where appointments were agreed with where their artists are now going to be (`plan`):
 * - `isThere`: the artist will be at the agreed place.
 * - `canFollow`: the appointment can take place where the artist will be.
 */
export async function checkPlaces(db: Database, appointments: readonly AgreedAppointment[]) {
  const plans = await resolvePlaces(db, appointments.map(asPlanned));
  const planned = await agreedPlacesOf(db, plans);
  const agreed = await agreedPlacesOf(db, appointments);
  return appointments.map((appointment, index) => {
    const [plan, before, now] = [plans[index], agreed[index], planned[index]];
    const isThere = isSamePlace(before, now);
    const isOnSameJourney = plan.journeyId !== null && plan.journeyId === appointment.journeyId;
    // The artist may only have corrected the city's name.
    const isCorrected = isOnSameJourney && !isOtherCity(before.city, now.city);
    const canFollow =
      (isThere || isCorrected || isNearby(before, now)) && !isTurnedAway(appointment, plan, before, now);
    return { agreed: before, plan, isThere, canFollow };
  });
}

/** Whether clients can be sent to the new place: it is in the same city, and has a name by which they can find it. */
const isNearby = (before: Place, now: Place) => isSameCity(before.city, now.city) && now.venue !== null;

/** Whether the studio has cancelled a visit that the artist still announces. */
function isTurnedAway(
  { studioId, placeLost, leftStudioId }: AgreedAppointment,
  plan: Required<AgreedPlace>,
  before: Place,
  now: Place,
): boolean {
  const wasInStudio = studioId !== null || (placeLost && leftStudioId !== null);
  const isOnlyAnnounced = plan.journeyId !== null && plan.studioId === null;
  const isSameStudio = isSameName(before.venue, now.venue) && isSameCity(before.city, now.city);
  return wasInStudio && isOnlyAnnounced && isSameStudio;
}

/** Whether the cities certainly differ. An unknown name may be a typo or a nearby village. */
export const isOtherCity = (city: string | null | undefined, other: string | null) =>
  Boolean(findCity(city) && findCity(other)) && !isSameCity(city, other);

/** Whether the cities are certainly the same. */
export const isSameCity = (city: string | null | undefined, other: string | null) =>
  Boolean(city && other) && cityId(city) === cityId(other);

/** Returns the former place as one line if the client now has to go elsewhere, or else undefined. */
export const formerPlace = (before: Place, now: Place): string | null | undefined =>
  isSamePlace(before, now) ? undefined : placeLine(before);

/** Formats a place as one line: "Bottega Nera, Via Roma 1, Milano". */
export function placeLine(place: Place | null | undefined): string | null {
  return (place && joinWithCommas(place.venue, studioAddressLine(place))) || null;
}
