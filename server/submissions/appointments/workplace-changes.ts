import { and, eq, isNotNull, sql, type SQL } from 'drizzle-orm';
import { lockPerson } from '../../calendar/calendar-writes.ts';
import { isUpcoming, type EntryRow } from '../../calendar/entries.ts';
import { claimedSlots, takeOffBoard } from '../../calendar/open-slots.ts';
import type { Database } from '../../database/connect.ts';
import { isAnyOf } from '../../database/is-any-of.ts';
import { artists } from '../../database/schema/artists.ts';
import { calendarEntries } from '../../database/schema/calendar.ts';
import { studioMembers } from '../../database/schema/studios.ts';
import { lockStudio } from '../../workplaces/lock.ts';
import {
  agreedPlacesOf,
  awayOn,
  checkPlaces,
  formerPlace,
  isOtherCity,
  workplacesOf,
} from '../../workplaces/workplace.ts';
import { isStillHere } from '../locked-submission.ts';
import { announceMoves } from './appointment-mails.ts';
import type { Change } from './desk-notices.ts';

/** One person, or a studio's whole team. */
type Scope = { readonly userId: string } | { readonly studioId: string };

/**
 * Locks the person's calendar or the studio, runs a change that may affect where these people work, and then:
 * - Takes open slots off the board if clients have asked for them in the old city. Entering a missing city
 *   doesn't count as a change.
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
    const citiesBefore = await agreedPlacesOf(tx, wanted);
    const isComing = and(isAnyOf(calendarEntries.personId, people), isUpcoming);
    const before = await readPlaces(tx, isComing);

    const result = await change(tx);

    const citiesAfter = await agreedPlacesOf(tx, wanted);
    await takeOffBoard(
      tx,
      wanted.filter((_, index) => isOtherCity(citiesBefore[index].city, citiesAfter[index].city)),
    );
    const isForJourney = and(isComing, isNotNull(calendarEntries.journeyId));
    await updatePlaceLost(tx, await tx.select().from(calendarEntries).where(isForJourney));
    const moves = new Map<string, Omit<Change, 'entry'>>();
    for (const [id, place] of await readPlaces(tx, isComing)) {
      const known = before.get(id);
      // Clients who have just booked only get a new email if the first one hasn't been sent yet.
      const silent = known === undefined;
      const placeBefore = silent ? undefined : formerPlace(known, place);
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
    await lockPerson(tx, scope.userId);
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
async function readPlaces(tx: Database, where: SQL | undefined) {
  const { id, personId, startsAt, studioId, venue, city, placeLost } = calendarEntries;
  const entries = await tx
    .select({ id, personId, startsAt, studioId, venue, city, placeLost })
    .from(calendarEntries)
    .where(where);
  const places = await workplacesOf(tx, entries);
  return new Map(entries.map((entry, index) => [entry.id, places[index]]));
}

/**
 * Updates `placeLost` of these appointments. They have lost their place if their journey no longer covers the
 * day, unless the artist is going to be at the same place anyway. In that case they belong to the new journey, if any.
 */
async function updatePlaceLost(tx: Database, entries: readonly EntryRow[]): Promise<void> {
  const places = await checkPlaces(tx, entries);
  const lost = entries.filter(
    ({ journeyId }, index) => places[index].journeyId !== journeyId && !places[index].isSame,
  );
  const mark = (some: readonly EntryRow[], state: Partial<EntryRow>) => {
    const ids = some.map(({ id }) => id);
    return tx.update(calendarEntries).set(state).where(isAnyOf(calendarEntries.id, ids));
  };
  for (const [index, entry] of entries.entries()) {
    const { journeyId } = places[index];
    const isKept = lost.includes(entry) || journeyId === entry.journeyId;
    if (!isKept) await mark([entry], { journeyId });
  }
  const regained = entries.filter((entry) => entry.placeLost && !lost.includes(entry));
  await mark(regained, { placeLost: false });
  // Clients needn't hurry to pay the deposit for a date that has to be moved.
  await mark(lost, { placeLost: true, depositDueAt: null, depositRelease: false });
}

/**
 * Finds appointments whose journey has disappeared without `changeWorkplaces`, and notifies their clients. This happens
 * under older versions, or while the client is choosing the date.
 */
export async function findLostPlaces(db: Database): Promise<void> {
  const { personId, journeyId, placeLost, startsAt } = calendarEntries;
  const away = awayOn(db, startsAt, journeyId);
  const affected = await db
    .selectDistinct({ userId: personId })
    .from(calendarEntries)
    .innerJoin(artists, eq(artists.userId, personId))
    .leftJoinLateral(away, sql`true`)
    .where(
      and(
        isUpcoming,
        isStillHere,
        eq(placeLost, false),
        isNotNull(journeyId),
        sql`${away.id} IS DISTINCT FROM ${journeyId}`,
      ),
    );
  for (const { userId } of affected) {
    await changeWorkplaces(db, { userId }, () => Promise.resolve());
  }
}
