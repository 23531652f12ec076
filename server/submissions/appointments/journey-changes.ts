import { and, isNotNull, type SQL } from 'drizzle-orm';
import { isUpcoming } from '../../calendar/entries.ts';
import { claimedSlots, takeOffBoard } from '../../calendar/open-slots.ts';
import type { Database } from '../../database/connect.ts';
import { isAnyOf } from '../../database/is-any-of.ts';
import { artists } from '../../database/schema/artists.ts';
import { calendarEntries } from '../../database/schema/calendar.ts';
import { agreedPlacesOf, isOtherCity, placeLine, workplacesOf } from '../../workplaces/workplace.ts';
import { announceMoves } from './appointment-mails.ts';

/** Clients needn't hurry to pay the deposit for a date that has to be moved. */
const NO_DEADLINE = { depositDueAt: null, depositRelease: false } as const;

/**
 * Runs a change that may take these artists to another city. No client's date follows them there:
 * - Open slots that clients have asked for are taken off the board. Entering a missing city doesn't count as a change.
 * - Appointments for a guest spot or convention lose their place if the artist won't be there. The clients get an
 *   email.
 */
export function changeJourneys<Result>(
  db: Database,
  where: SQL,
  change: (tx: Database) => Promise<Result>,
): Promise<Result> {
  return db.transaction(async (tx) => {
    const team = await tx.select({ userId: artists.userId }).from(artists).where(where);
    const wanted = (await claimedSlots(tx, where)).filter(({ kind }) => kind === 'SLOT');
    const before = await agreedPlacesOf(tx, wanted);
    const { personId, journeyId, id } = calendarEntries;
    const byTeam = isAnyOf(
      personId,
      team.map(({ userId }) => userId),
    );
    const agreed = await readAppointments(tx, and(byTeam, isNotNull(journeyId)));

    const result = await change(tx);

    const after = await agreedPlacesOf(tx, wanted);
    await takeOffBoard(
      tx,
      wanted.filter((_, index) => isOtherCity(before[index].city, after[index].city)),
    );
    const current = await readAppointments(tx, isAnyOf(id, [...agreed.keys()]));
    const moves = [...current.values()].flatMap(({ entry, place }) => {
      const placeBefore = agreed.get(entry.id)?.place ?? null;
      if (Boolean(place) === Boolean(placeBefore)) return [];
      return { entry: place ? entry : { ...entry, ...NO_DEADLINE }, placeBefore };
    });
    const lost = moves.filter(({ placeBefore }) => placeBefore).map(({ entry }) => entry.id);
    await tx.update(calendarEntries).set(NO_DEADLINE).where(isAnyOf(id, lost));
    await announceMoves(tx, moves);
    return result;
  });
}

/** Returns upcoming appointments with their places, keyed by id. */
async function readAppointments(tx: Database, where: SQL | undefined) {
  const entries = await tx
    .select()
    .from(calendarEntries)
    .where(and(where, isUpcoming))
    .orderBy(calendarEntries.startsAt);
  const places = await workplacesOf(tx, entries);
  return new Map(entries.map((entry, index) => [entry.id, { entry, place: placeLine(places[index]) }]));
}
