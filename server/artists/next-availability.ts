import { and, eq, gt, isNotNull, sql } from 'drizzle-orm';
import type { AvailabilityHint, Instant } from '../../contract/shared.ts';
import { instantOf, isoNow } from '../base/clock.ts';
import { firstFree, firstFreeDuring, SEARCH_RANGE } from '../calendar/availability.ts';
import type { Database } from '../database/connect.ts';
import { isAnyOf } from '../database/is-any-of.ts';
import { artists, artistSettings } from '../database/schema/artists.ts';
import { journeys } from '../workplaces/workplace.ts';
import { BOOKS, booksStatus, type Books } from './books.ts';

/** When an artist is next available, and the hint that is shown for it. */
export interface NextAvailability {
  /** Null if there is nothing to show. */
  readonly hint: AvailabilityHint | null;
  /** The earliest possible time. Null if none is known. */
  readonly from: Instant | null;
  /**
   * Whether the calendar is free at that time. If not, the books must open first, or artist and client have
   * to agree on a date.
   */
  readonly isFree: boolean;
}

/** Availability in one place: at home, or during a guest spot or convention. */
export interface Occasion extends NextAvailability {
  readonly citySlug: string | null;
  /** Only flash designs are tattooed there. */
  readonly flashOnly: boolean;
}

/** The artist's home first, then other places where they have free time. */
export type Occasions = readonly [home: Occasion, ...journeys: Occasion[]];

interface WantedSession {
  readonly artistId: string;
  readonly minutes: number;
}

const keyOf = ({ artistId, minutes }: WantedSession) => `${artistId} ${minutes}`;

/**
 * Returns where and when the artists have time for these sessions, using a few queries for all of them.
 * During a guest spot or convention, an artist isn't available at home. Guest spots and conventions are only
 * included if `isBetter` prefers them to home.
 */
export async function readOccasions(
  db: Database,
  wanted: readonly WantedSession[],
  isBetter: (journey: Occasion, home: Occasion) => boolean,
): Promise<(session: WantedSession) => Occasions | undefined> {
  if (!wanted.length) return () => undefined;
  const ids = [...new Set(wanted.map(({ artistId }) => artistId))];
  const [people, journeysOf] = await Promise.all([readPeople(db, ids), readJourneys(db, ids)]);
  const sessions = [...new Map(wanted.map((session) => [keyOf(session), session])).values()].flatMap(
    ({ artistId, minutes }) => {
      const person = people.get(artistId);
      const journeys = journeysOf.get(artistId) ?? [];
      return person
        ? [{ ...person, artistId, minutes, journeys, away: journeys.map(({ during }) => during) }]
        : [];
    },
  );
  const free = await firstFree(
    db,
    sessions.filter(({ books }) => booksStatus(books) === 'OPEN'),
  );

  const found = sessions.map((session) => {
    const { personId, minutes, journeys, citySlug, books } = session;
    const home = { ...availabilityAtHome(books, free.get(session)), citySlug, flashOnly: false };
    return {
      key: keyOf(session),
      home,
      journeys: journeys
        .filter(({ isPublic, occasion }) => isPublic && isBetter(occasion, home))
        .map((journey) => ({ ...journey, personId, minutes })),
    };
  });
  const freeAway = await firstFreeDuring(
    db,
    found.flatMap(({ journeys }) => journeys),
  );
  const withRoom = (journey: (typeof found)[number]['journeys'][number]): Occasion[] => {
    const first = freeAway.get(journey);
    if (first === undefined) return [];
    return [{ ...journey.occasion, ...(first ? { from: first } : { isFree: false }) }];
  };
  const occasions = new Map(
    found.map(({ key, home, journeys }): [string, Occasions] => [key, [home, ...journeys.flatMap(withRoom)]]),
  );
  return (session) => occasions.get(keyOf(session));
}

/** `free` is the first free time: null if the artist has no working hours, undefined if no time is free. */
function availabilityAtHome(books: Books, free: Instant | null | undefined): NextAvailability {
  const status = booksStatus(books);
  if (status === 'OPEN') {
    if (free) return { hint: hintOf('FIRST_SLOT', free), from: free, isFree: true };
    // An artist who accepts clients but has no working hours agrees on every date in person.
    return { hint: hintOf('BOOKS_OPEN'), from: isoNow(free === null ? 0 : SEARCH_RANGE), isFree: false };
  }
  const opening = status === 'SOON' ? books.nextOpeningAt : null;
  return { hint: opening ? hintOf('BOOKS_OPENING', opening) : null, from: opening, isFree: false };
}

const hintOf = (kind: AvailabilityHint['kind'], startsAt: Instant | null = null): AvailabilityHint => ({
  kind,
  startsAt,
  endsAt: null,
  city: null,
});

async function readPeople(db: Database, ids: readonly string[]) {
  const { id, userId: personId, citySlug } = artists;
  const rows = await db
    .select({ id, personId, citySlug, books: BOOKS })
    .from(artists)
    .innerJoin(artistSettings, eq(artistSettings.artistId, id))
    .where(isAnyOf(id, ids));
  return new Map(rows.map((row) => [row.id, row]));
}

/**
 * Upcoming guest spots and conventions of each artist, as if nothing were booked there yet. Guest spots come
 * first, because clients can book sessions there.
 */
async function readJourneys(db: Database, ids: readonly string[]) {
  const all = journeys(db);
  const { artistId, kind, startsAt, endsAt, city, citySlug, flashOnly, isPublic } = all;
  const rows = await db
    .select({ artistId, kind, startsAt, endsAt, city, citySlug, flashOnly, isPublic })
    .from(all)
    .where(and(isAnyOf(artistId, ids), isNotNull(startsAt), gt(endsAt, sql`now()`)))
    .orderBy(sql`${kind} = 'CONVENTION'`, startsAt);
  const found = rows.map(({ artistId, citySlug, flashOnly, isPublic, ...hint }) => {
    const during = { start: Date.parse(hint.startsAt ?? ''), end: Date.parse(hint.endsAt ?? '') };
    const from = instantOf(Math.max(during.start, Date.now()));
    return { artistId, isPublic, during, occasion: { hint, from, isFree: true, citySlug, flashOnly } };
  });
  return Map.groupBy(found, ({ artistId }) => artistId);
}

/** Minimum of the artist's setting `defaultBookingMin`, the usual length of a session in minutes. */
const SESSION_MIN = 120;

/**
 * When each of these artists is next available. Free time at home takes precedence over guest spots and
 * conventions.
 */
export async function nextAvailability(
  db: Database,
  ids: readonly string[],
): Promise<Map<string, NextAvailability>> {
  const sessions = ids.map((artistId) => ({ artistId, minutes: SESSION_MIN }));
  const occasionsOf = await readOccasions(db, sessions, (_journey, home) => !home.isFree);
  return new Map(
    sessions.flatMap((session) => {
      const [home, journey] = occasionsOf(session) ?? [];
      return home ? [[session.artistId, journey ?? home]] : [];
    }),
  );
}
