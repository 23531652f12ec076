import { and, eq, sql } from 'drizzle-orm';
import type { Database } from '../database/connect.ts';
import { stations, studios } from '../database/schema/studios.ts';
import { usualStations } from '../studios/usual-stations.ts';
import type { EntryRow } from './entries.ts';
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
