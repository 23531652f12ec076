import { and, eq, isNotNull, sql, type SQL } from 'drizzle-orm';
import { lockPerson } from '../../calendar/calendar-writes.ts';
import { isUpcoming, type EntryRow } from '../../calendar/entries.ts';
import { claimedSlots, takeOffBoard } from '../../calendar/open-slots.ts';
import type { Database } from '../../database/connect.ts';
import { isAnyOf } from '../../database/is-any-of.ts';
import { users } from '../../database/schema/accounts.ts';
import { artists } from '../../database/schema/artists.ts';
import { calendarEntries } from '../../database/schema/calendar.ts';
import {
  agreedPlacesOf,
  agreeOnPlaces,
  asPlanned,
  awayOn,
  formerPlace,
  isOtherCity,
  isSamePlace,
  workplacesOf,
} from '../../workplaces/workplace.ts';
import { isStillHere } from '../locked-submission.ts';
import { announceMoves } from './appointment-mails.ts';
import type { Change } from './desk-notices.ts';

/**
 * Runs a change that may affect where these people work, and then:
 * - Takes open slots off the board if clients have asked for them in the old city. Entering a missing city
 *   doesn't count as a change.
 * - Emails clients whose appointment now takes place elsewhere, has lost its place, or got it back.
 *
 * `where` is a condition on `users` or `artists`.
 */
export function changeWorkplaces<Result>(
  db: Database,
  where: SQL,
  change: (tx: Database) => Promise<Result>,
): Promise<Result> {
  return db.transaction(async (tx) => {
    const team = await tx
      .select({ id: users.id })
      .from(users)
      .leftJoin(artists, eq(artists.userId, users.id))
      .where(where);
    const ids = team.map(({ id }) => id);
    const wanted = (await claimedSlots(tx, isAnyOf(artists.userId, ids))).filter(
      ({ kind }) => kind === 'SLOT',
    );
    const citiesBefore = await agreedPlacesOf(tx, wanted);
    const { personId, startsAt } = calendarEntries;
    const readComing = () =>
      tx
        .select()
        .from(calendarEntries)
        .where(and(isAnyOf(personId, ids), isUpcoming))
        .orderBy(startsAt);
    const coming = await readComing();
    const places = await workplacesOf(tx, coming);
    const before = new Map(coming.map(({ id }, index) => [id, places[index]]));

    const result = await change(tx);

    const citiesAfter = await agreedPlacesOf(tx, wanted);
    await takeOffBoard(
      tx,
      wanted.filter((_, index) => isOtherCity(citiesBefore[index].city, citiesAfter[index].city)),
    );
    await markLost(
      tx,
      (await readComing()).filter(({ journeyId }) => journeyId),
    );
    const current = await readComing();
    const moves = (await workplacesOf(tx, current)).flatMap((place, index): Change[] => {
      const entry = current[index];
      const known = before.get(entry.id);
      // Clients who have just booked only get a new email if the first one hasn't been sent yet.
      if (known === undefined) return [{ entry, silent: true }];
      const placeBefore = formerPlace(known, place);
      return placeBefore === undefined ? [] : [{ entry, placeBefore }];
    });
    await announceMoves(tx, moves);
    return result;
  });
}

/**
 * Updates `placeLost` of these appointments. They have lost their place if their journey no longer covers the
 * day, unless the artist is going to be at the same place anyway. In that case they belong to the new journey, if any.
 */
async function markLost(tx: Database, entries: readonly EntryRow[]): Promise<void> {
  const plans = await agreeOnPlaces(tx, entries.map(asPlanned));
  const agreed = await agreedPlacesOf(tx, entries);
  const planned = await agreedPlacesOf(
    tx,
    entries.map((entry, index) => ({ ...entry, ...plans[index] })),
  );
  const lost = entries.filter(
    ({ journeyId }, index) =>
      plans[index].journeyId !== journeyId && !isSamePlace(agreed[index], planned[index]),
  );
  const mark = (some: readonly EntryRow[], state: Partial<EntryRow>) => {
    const ids = some.map(({ id }) => id);
    return tx.update(calendarEntries).set(state).where(isAnyOf(calendarEntries.id, ids));
  };
  for (const [index, entry] of entries.entries()) {
    const { journeyId } = plans[index];
    const isKept = lost.includes(entry) || journeyId === entry.journeyId;
    if (!isKept) await mark([entry], { journeyId });
  }
  await mark(entries, { placeLost: false });
  // Clients needn't hurry to pay the deposit for a date that has to be moved.
  await mark(lost, { placeLost: true, depositDueAt: null, depositRelease: false });
}

/**
 * Updates appointments whose journey has disappeared without `changeWorkplaces`: under an older version, or while the
 * client was choosing the date.
 */
export async function findLost(db: Database): Promise<void> {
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
    await changeWorkplaces(db, eq(users.id, userId), (tx) => lockPerson(tx, userId));
  }
}
