import { and, eq, gt, isNull, sql } from 'drizzle-orm';
import type { Database } from '../database/connect.ts';
import { calendarEntries } from '../database/schema/calendar.ts';
import { stations, studios } from '../database/schema/studios.ts';
import { usualStations } from '../studios/usual-stations.ts';
import { isLiveBooking, meets, type EntryRow } from './entries.ts';
import { keepsOut, readSitters } from './sitters.ts';
import { spanOf } from './spans.ts';

type Planned = Pick<EntryRow, 'personId' | 'startsAt' | 'endsAt'> &
  Partial<Pick<EntryRow, 'id' | 'stationId'>>;

/**
 * A free chair for an appointment for which nobody chooses one: the one it has, that of the guest's stay or the usual
 * one, else one that no colleague is used to. From now on nobody else seats somebody in this studio. Null when all are
 * taken, which the desk sees: artists dispose of their own time.
 */
export async function findChair(
  tx: Database,
  studioId: string,
  appointment: Planned,
): Promise<string | null> {
  const { id, personId, stationId } = appointment;
  const hasStations = sql`(SELECT ${studios.stationsEnabled} FROM ${studios} WHERE ${studios.id} = ${studioId})`;
  const chairs = await tx
    .select({ id: stations.id })
    .from(stations)
    .where(and(eq(stations.studioId, studioId), stations.active, hasStations))
    .orderBy(stations.position, stations.id)
    .for('no key update');
  if (!chairs.length) return null;

  const span = spanOf(appointment);
  const sitters = await readSitters(tx, studioId, span);
  const stays = sitters.filter(({ entryId }) => entryId === null);
  const taken = sitters.filter((sitter) => sitter.entryId !== id && keepsOut(sitter, personId));
  const free = chairs
    .map((chair) => chair.id)
    .filter((chair) => !taken.some((other) => other.stationId === chair));
  const usual = await usualStations(tx, studioId);
  const own = [
    stationId,
    stays.find((stay) => stay.personId === personId)?.stationId,
    usual.get(personId),
  ].find((chair) => chair && free.includes(chair));
  const wanted = new Set([...usual.values(), ...stays.map((stay) => stay.stationId)]);
  return own ?? free.find((chair) => !wanted.has(chair)) ?? free.at(0) ?? null;
}

/** A chair has come free: whoever was booked first without one during that time gets it. */
export async function seatWaiting(
  db: Database,
  studioId: string | null,
  during: Parameters<typeof meets>[0] = { start: Date.now() },
): Promise<void> {
  if (!studioId) return;
  const { id, startsAt, endsAt, stationId, createdAt } = calendarEntries;
  const isWaiting = and(isLiveBooking, isNull(stationId), gt(startsAt, sql`now()`));
  const waiting = await db
    .select()
    .from(calendarEntries)
    .where(and(eq(calendarEntries.studioId, studioId), isWaiting, meets(during)))
    .orderBy(createdAt);
  for (const entry of waiting) {
    // One after the other, so that those with many to seat hold nobody up.
    await db.transaction(async (tx) => {
      const chair = await findChair(tx, studioId, entry);
      if (!chair) return;
      // It may just have been moved or called off.
      const same = and(eq(id, entry.id), isWaiting, eq(startsAt, entry.startsAt), eq(endsAt, entry.endsAt));
      await tx.update(calendarEntries).set({ stationId: chair }).where(same);
    });
  }
}
