import { and, eq, gt, inArray, sql } from 'drizzle-orm';
import type { AvailabilityHint, Instant } from '../../contract/shared.ts';
import { firstFree } from '../calendar/availability.ts';
import { fromNow, isPast } from '../clock.ts';
import type { Database } from '../database/connect.ts';
import { artists, artistSettings } from '../database/schema/artists.ts';
import { workingHours, workWindows } from '../database/schema/calendar.ts';
import { BOOKS, booksStatus } from './books.ts';

interface NextAvailability {
  readonly hint: AvailabilityHint | null;
  /** From when on one can sit with the artist. Null: no such moment is known. */
  readonly from: Instant | null;
}

/** No shorter session can be chosen as an artist's usual one. */
const SESSION_MIN = 120;

/** When one can next sit with each of these artists, with a few queries for all of them. */
export async function nextAvailability(
  db: Database,
  artistIds: readonly string[],
  sessionMin = SESSION_MIN,
): Promise<Map<string, NextAvailability>> {
  if (!artistIds.length) return new Map();
  const found = await db
    .select({
      id: artists.id,
      userId: artists.userId,
      books: BOOKS,
      hasHours: sql<boolean>`EXISTS (
        SELECT FROM ${workingHours} WHERE ${workingHours.personId} = ${artists.userId})`,
    })
    .from(artists)
    .innerJoin(artistSettings, eq(artistSettings.artistId, artists.id))
    .where(inArray(artists.id, [...artistIds]));
  const stays = await comingStays(db, artistIds);
  const open = found.filter(({ books }) => booksStatus(books) === 'OPEN');
  const free = await firstFree(
    db,
    open.map(({ userId }) => userId),
    sessionMin,
  );

  return new Map(
    found.map(({ id, userId, books, hasHours }) => {
      const status = booksStatus(books);
      const firstSlot = free.get(userId);
      if (firstSlot) return [id, { hint: hintOf('FIRST_SLOT', firstSlot), from: firstSlot }];
      // Who takes clients but keeps no hours here arranges every date in person.
      const anyTime = status === 'OPEN' && !hasHours ? fromNow() : null;
      const stay = stays.get(id);
      if (stay) return [id, { hint: stay, from: anyTime ?? stayStart(stay) }];
      if (status === 'OPEN') return [id, { hint: hintOf('BOOKS_OPEN'), from: anyTime }];
      const opening = status === 'SOON' ? books.nextOpeningAt : null;
      return [id, { hint: opening ? hintOf('BOOKS_OPENING', opening) : null, from: opening }];
    }),
  );
}

const hintOf = (kind: AvailabilityHint['kind'], startsAt: Instant | null = null): AvailabilityHint => ({
  kind,
  startsAt,
  endsAt: null,
  city: null,
});

/** A guest spot or a convention. */
export type Stay = AvailabilityHint & { startsAt: Instant };

export const stayStart = ({ startsAt }: Stay): Instant => (isPast(startsAt) ? fromNow() : startsAt);

/** The next guest spot of each artist, or else the next convention. */
async function comingStays(db: Database, artistIds: readonly string[]): Promise<Map<string, Stay>> {
  const { artistId, kind, startsAt, endsAt, city } = workWindows;
  const rows = await db
    .selectDistinctOn([artistId], { artistId, kind, startsAt, endsAt, city })
    .from(workWindows)
    .where(and(inArray(artistId, [...artistIds]), gt(endsAt, sql`now()`)))
    .orderBy(artistId, sql`${kind} = 'CONVENTION'`, startsAt);
  return new Map(
    rows.flatMap(({ artistId, startsAt, ...stay }) =>
      startsAt ? [[artistId, { ...stay, startsAt }] as const] : [],
    ),
  );
}
