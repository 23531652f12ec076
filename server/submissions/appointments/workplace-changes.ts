import { and, eq, isNotNull, or, sql, type SQL } from 'drizzle-orm';
import type { Place } from '../../../contract/projects.ts';
import { lockCalendar } from '../../calendar/calendar-writes.ts';
import { isUpcoming } from '../../calendar/entries.ts';
import { claimedSlots, takeOffBoard } from '../../calendar/open-slots.ts';
import type { Database } from '../../database/connect.ts';
import { isAnyOf } from '../../database/is-any-of.ts';
import { artists } from '../../database/schema/artists.ts';
import { calendarEntries } from '../../database/schema/calendar.ts';
import { studioMembers } from '../../database/schema/studios.ts';
import { lockStudio } from '../../workplaces/lock.ts';
import {
  agreedPlacesOf,
  citiesOf,
  formerPlace,
  isOtherCity,
  journeyOn,
  placeLine,
} from '../../workplaces/workplace.ts';
import { isStillHere } from '../locked-submission.ts';
import { announceMoves } from './appointment-mails.ts';
import type { Change } from './desk-notices.ts';
import { followArtists, isInFormerStudio } from './relocations.ts';

/** One person, who may be joining a studio, or a studio's whole team. */
type Scope = { readonly userId: string; readonly joining?: string } | { readonly studioId: string };

/**
 * Locks the person's calendar or the studio, runs a change that may affect where these people work, and then:
 * - Takes open slots off the board if clients have asked for them in the old city. Entering a missing city
 *   or correcting a typo doesn't count as a change.
 * - Emails clients whose appointment now takes place elsewhere, has lost its place, or got it back.
 */
export function changeWorkplaces<Result>(
  db: Database,
  scope: Scope,
  change: (tx: Database) => Promise<Result>,
): Promise<Result> {
  return db.transaction(async (tx) => {
    // Lock before reading the places. Otherwise, clients may be emailed a place that a concurrent request has replaced.
    const people = await lockPeople(tx, scope);
    const slots = await claimedSlots(tx, isAnyOf(artists.userId, people));
    const wanted = slots.filter(({ kind }) => kind === 'SLOT');
    const citiesBefore = await citiesOf(tx, wanted);
    const isComing = and(isAnyOf(calendarEntries.personId, people), isUpcoming);
    const before = await readPlaces(tx, isComing);

    const result = await change(tx);

    const citiesAfter = await citiesOf(tx, wanted);
    await takeOffBoard(
      tx,
      wanted.filter((_, index) => isOtherCity(citiesBefore[index], citiesAfter[index])),
    );
    await followArtists(tx, isAnyOf(calendarEntries.personId, people));
    const moves = new Map<string, Omit<Change, 'entry'>>();
    for (const [id, now] of await readPlaces(tx, isComing)) {
      const known = before.get(id);
      // Clients who have just booked only get a new email if the first one hasn't been sent yet.
      const silent = known === undefined;
      const placeBefore = known && changeOf(known, now);
      if (silent || placeBefore !== undefined) moves.set(id, { placeBefore, silent });
    }
    const moved = await tx
      .select()
      .from(calendarEntries)
      .where(isAnyOf(calendarEntries.id, [...moves.keys()]))
      .orderBy(calendarEntries.startsAt);
    await announceMoves(
      tx,
      moved.map((entry) => ({ entry, ...moves.get(entry.id) })),
    );
    return result;
  });
}

async function lockPeople(tx: Database, scope: Scope): Promise<string[]> {
  if ('userId' in scope) {
    // To avoid deadlocks, always lock a studio before its members.
    if (scope.joining) await lockStudio(tx, scope.joining);
    await lockCalendar(tx, scope.userId);
    return [scope.userId];
  }
  const { studioId } = scope;
  await lockStudio(tx, studioId);
  const team = await tx
    .select({ userId: studioMembers.userId })
    .from(studioMembers)
    .where(eq(studioMembers.studioId, studioId));
  return team.flatMap(({ userId }) => userId ?? []);
}

/** Returns the place of each appointment by its id. Reads few columns, as a studio may have thousands. */
async function readPlaces(tx: Database, where: SQL | undefined): Promise<Map<string, KnownPlace>> {
  const { id, studioId, venue, city, placeLost } = calendarEntries;
  const entries = await tx
    .select({ id, studioId, venue, city, placeLost })
    .from(calendarEntries)
    .where(where);
  const places = await agreedPlacesOf(tx, entries);
  return new Map(entries.map(({ id, placeLost }, index) => [id, { place: places[index], placeLost }]));
}

interface KnownPlace {
  readonly place: Place;
  readonly placeLost: boolean;
}

/**
 * Returns the former place as one line if the client has to know about a change, or else undefined. Null if the artist
 * is going to be at the agreed place after all.
 */
function changeOf(before: KnownPlace, now: KnownPlace): string | null | undefined {
  if (now.placeLost) return before.placeLost ? undefined : placeLine(before.place);
  if (!before.placeLost) return formerPlace(before.place, now.place);
  // Of a studio that the artist had left, only the name and city are known.
  const address = before.place.address && now.place.address;
  return formerPlace(before.place, { ...now.place, address }) ?? null;
}

/**
 * Finds appointments whose journey has disappeared, or whose artist has left the studio, without `changeWorkplaces`.
 * This happens under older versions, or while the client is choosing the date.
 */
export async function findLostPlaces(db: Database): Promise<void> {
  const { personId, journeyId, placeLost, startsAt } = calendarEntries;
  const away = journeyOn(db, startsAt, journeyId);
  const isJourneyOver = sql`(SELECT ${away.id} FROM ${away}) IS DISTINCT FROM ${journeyId}`;
  const isAffected = or(and(isNotNull(journeyId), isJourneyOver), isInFormerStudio);
  const affected = await db
    .selectDistinct({ userId: personId })
    .from(calendarEntries)
    .innerJoin(artists, eq(artists.userId, personId))
    .where(and(isUpcoming, isStillHere, eq(placeLost, false), isAffected));
  for (const { userId } of affected) {
    await changeWorkplaces(db, { userId }, () => Promise.resolve());
  }
}
