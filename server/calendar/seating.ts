import { and, eq, isNull, sql } from 'drizzle-orm';
import type { Database } from '../database/connect.ts';
import { calendarEntries } from '../database/schema/calendar.ts';
import { stations, studios } from '../database/schema/studios.ts';
import { keepsOut, type Occupancy, readOccupancy } from './chair-occupancy.ts';
import { isUpcoming, overlapsSpan, type EntryRow } from './entries.ts';
import { boundingSpan, overlap, spanOf } from './spans.ts';
import { usualStations } from './usual-stations.ts';

type Planned = Pick<EntryRow, 'personId' | 'startsAt' | 'endsAt'> &
  Partial<Pick<EntryRow, 'id' | 'stationId'>>;

/**
 * Finds a free station for an appointment, and locks the studio's stations until the transaction ends.
 * Returns null if all are taken. The appointment is made anyway, because artists decide about their own time,
 * and the studio's desk sees the conflict.
 */
export async function findChair(
  tx: Database,
  studioId: string,
  appointment: Planned,
): Promise<string | null> {
  const chairs = await lockChairs(tx, studioId);
  if (!chairs.length) return null;
  const occupancies = await readOccupancy(tx, studioId, spanOf(appointment));
  return chairFor(appointment, chairs, occupancies, await usualStations(tx, studioId));
}

/** Locks the studio's stations and returns their ids. Empty if the studio doesn't use stations. */
async function lockChairs(tx: Database, studioId: string): Promise<string[]> {
  const hasStations = sql`(SELECT ${studios.stationsEnabled} FROM ${studios} WHERE ${studios.id} = ${studioId})`;
  const chairs = await tx
    .select({ id: stations.id })
    .from(stations)
    .where(and(eq(stations.studioId, studioId), stations.active, hasStations))
    .orderBy(stations.position, stations.id)
    .for('no key update');
  return chairs.map(({ id }) => id);
}

/**
 * Picks a free station. First match wins: the current one, the one reserved for the guest's stay, the
 * artist's usual one, one that no colleague usually has, any other.
 */
function chairFor(
  { id, personId, stationId, ...times }: Planned,
  chairs: readonly string[],
  all: readonly Occupancy[],
  usual: ReadonlyMap<string, string>,
): string | null {
  const span = spanOf(times);
  const occupancies = all.filter((occupancy) => overlap(occupancy, span));
  const stays = occupancies.filter(({ entryId }) => entryId === null);
  const taken = occupancies.filter((occupancy) => occupancy.entryId !== id && keepsOut(occupancy, personId));
  const free = chairs.filter((chair) => !taken.some((other) => other.stationId === chair));
  const own = [
    stationId,
    stays.find((stay) => stay.personId === personId)?.stationId,
    usual.get(personId),
  ].find((chair) => chair && free.includes(chair));
  const wanted = new Set([...usual.values(), ...stays.map((stay) => stay.stationId)]);
  return own ?? free.find((chair) => !wanted.has(chair)) ?? free.at(0) ?? null;
}

/**
 * Gives stations that have become free to appointments without one, in the order in which they were booked.
 */
export async function seatWaiting(
  db: Database,
  studioId: string | null,
  during: Parameters<typeof overlapsSpan>[0] = { start: Date.now() },
): Promise<void> {
  if (!studioId) return;
  const { id, startsAt, endsAt, stationId, createdAt, placeLost } = calendarEntries;
  const isWaiting = and(isUpcoming, isNull(stationId), eq(placeLost, false));
  await db.transaction(async (tx) => {
    const chairs = await lockChairs(tx, studioId);
    if (!chairs.length) return;
    const waiting = await tx
      .select()
      .from(calendarEntries)
      .where(and(eq(calendarEntries.studioId, studioId), isWaiting, overlapsSpan(during)))
      .orderBy(createdAt);
    if (!waiting.length) return;
    const spans = waiting.map(spanOf);
    const occupancies = await readOccupancy(tx, studioId, boundingSpan(spans));
    const usual = await usualStations(tx, studioId);
    const seated = waiting.flatMap((entry, index) => {
      const chair = chairFor(entry, chairs, occupancies, usual);
      if (!chair) return [];
      occupancies.push({
        ...spans[index],
        stationId: chair,
        entryId: entry.id,
        personId: entry.personId,
        who: null,
      });
      return { id: entry.id, chair, from: entry.startsAt, to: entry.endsAt };
    });
    const seat = sql`json_to_recordset(${JSON.stringify(seated)}::json)
      AS seat("id" uuid, "chair" uuid, "from" timestamptz, "to" timestamptz)`;
    // The appointment may just have been moved or cancelled.
    const isSame = and(eq(id, sql`seat."id"`), eq(startsAt, sql`seat."from"`), eq(endsAt, sql`seat."to"`));
    await tx
      .update(calendarEntries)
      .set({ stationId: sql`seat."chair"` })
      .from(seat)
      .where(and(isSame, isWaiting));
  });
}
