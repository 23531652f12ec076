import { and, eq, isNotNull, sql, type SQL } from 'drizzle-orm';
import { lockPerson } from '../../calendar/calendar-writes.ts';
import { isUpcoming, type EntryRow } from '../../calendar/entries.ts';
import { claimedSlots, takeOffBoard } from '../../calendar/open-slots.ts';
import type { Database } from '../../database/connect.ts';
import { isAnyOf } from '../../database/is-any-of.ts';
import { artists } from '../../database/schema/artists.ts';
import { calendarEntries } from '../../database/schema/calendar.ts';
import {
  agreedPlacesOf,
  agreeOnPlaces,
  asPlanned,
  awayOn,
  isOtherCity,
  isSamePlace,
  placeLine,
} from '../../workplaces/workplace.ts';
import { isStillHere } from '../locked-submission.ts';
import { announceMoves } from './appointment-mails.ts';

/**
 * Runs a change that may take these artists to another city, and then:
 * - Takes open slots off the board if clients have asked for them in the old city. Entering a missing city
 *   doesn't count as a change.
 * - Emails clients whose appointment for a guest spot, convention or stay has lost its place, or got it back.
 */
export function changeJourneys<Result>(
  db: Database,
  where: SQL,
  change: (tx: Database) => Promise<Result>,
): Promise<Result> {
  return db.transaction(async (tx) => {
    const team = await tx.select({ userId: artists.userId }).from(artists).where(where);
    const wanted = (await claimedSlots(tx, where)).filter(({ kind }) => kind === 'SLOT');
    const citiesBefore = await agreedPlacesOf(tx, wanted);
    const { personId, journeyId, id, startsAt } = calendarEntries;
    const readComing = (some: SQL | undefined) =>
      tx.select().from(calendarEntries).where(and(some, isUpcoming)).orderBy(startsAt);
    const byTeam = isAnyOf(
      personId,
      team.map(({ userId }) => userId),
    );
    const coming = await readComing(and(byTeam, isNotNull(journeyId)));
    const places = await agreedPlacesOf(tx, coming);
    const before = new Map(
      coming.map(({ id, placeLost }, index) => [id, { placeLost, place: placeLine(places[index]) }]),
    );

    const result = await change(tx);

    const citiesAfter = await agreedPlacesOf(tx, wanted);
    await takeOffBoard(
      tx,
      wanted.filter((_, index) => isOtherCity(citiesBefore[index].city, citiesAfter[index].city)),
    );
    const same = isAnyOf(id, [...before.keys()]);
    await markLost(tx, await readComing(same));
    const moves = (await readComing(same)).flatMap((entry) => {
      const { placeLost, place = null } = before.get(entry.id) ?? {};
      return entry.placeLost === placeLost ? [] : { entry, placeBefore: placeLost ? null : place };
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
 * Updates appointments whose journey has disappeared without `changeJourneys`: under an older version, or while the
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
    await changeJourneys(db, eq(artists.userId, userId), (tx) => lockPerson(tx, userId));
  }
}
