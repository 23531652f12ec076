import { and, eq, ne } from 'drizzle-orm';
import type { DateKey } from '../../../../contract/shared.ts';
import type { Station, StationPatch } from '../../../../contract/studio-team.ts';
import { HttpError, violatedConstraint } from '../../../base/errors.ts';
import { stationsOf } from '../../../calendar/chair-occupancy.ts';
import { seatWaiting } from '../../../calendar/seating.ts';
import { usualStations } from '../../../calendar/usual-stations.ts';
import type { Database } from '../../../database/connect.ts';
import { artists } from '../../../database/schema/artists.ts';
import { stations, studioMembers, studios } from '../../../database/schema/studios.ts';
import { lockStudio } from '../../../workplaces/lock.ts';
import { isActiveMember, memberName } from '../../../workplaces/members.ts';
import { chairsOn } from './chairs.ts';

/** Matches a station by its id, only within this studio. */
export const whereStation = (studioId: string, id: string) =>
  and(eq(stations.studioId, studioId), eq(stations.id, id));

/** Returns the studio's stations in order, with their state on `day`. The default is today. */
export async function readStations(db: Database, studioId: string, day?: DateKey): Promise<Station[]> {
  const rows = await stationsOf(db, studioId);
  const chairOf = await chairsOn(db, studioId, day);
  const regulars = Map.groupBy(await readRegulars(db, studioId), ({ stationId }) => stationId);
  return rows.map((station) => {
    const { isTaken, occupants, nextFreeDate } = chairOf(station.id);
    const habitualMembers = regulars.get(station.id) ?? [];
    const [first, ...others] = habitualMembers;
    return {
      ...station,
      state: !station.active ? 'BLOCKED' : isTaken ? 'BUSY' : 'FREE',
      habitualMembers,
      habitualMember: others.length ? null : (first ?? null),
      occupants,
      nextFreeDate,
    };
  });
}

/** Returns the members and their usual stations. Leaves out guests, who only borrow one. */
async function readRegulars(db: Database, studioId: string) {
  const usual = await usualStations(db, studioId);
  const team = await db
    .select({ userId: studioMembers.userId, name: memberName })
    .from(studioMembers)
    .leftJoin(artists, eq(artists.userId, studioMembers.userId))
    .where(and(eq(studioMembers.studioId, studioId), isActiveMember, ne(studioMembers.role, 'GUEST')))
    .orderBy(memberName);
  return team.map(({ userId, name }) => ({ stationId: usual.get(userId ?? ''), name }));
}

/** Adds a station at the end of the list, and turns on the studio's preference `stationsEnabled`. */
export async function addStation(db: Database, studioId: string, name: string): Promise<void> {
  await db.transaction(async (tx) => {
    await lockStudio(tx, studioId);
    const last = (await stationsOf(tx, studioId)).at(-1)?.position ?? -1;
    await named(tx.insert(stations).values({ studioId, name, position: last + 1 }));
    await tx.update(studios).set({ stationsEnabled: true }).where(eq(studios.id, studioId));
  });
  await seatWaiting(db, studioId);
}

export async function changeStation(
  db: Database,
  studioId: string,
  id: string,
  { label, ...patch }: StationPatch,
): Promise<void> {
  // Set `id` too, because an update without any values would fail.
  const change = db
    .update(stations)
    .set({ id, ...patch, ...(label !== undefined && { label: label || null }) });
  const changed = await named(change.where(whereStation(studioId, id)).returning({ id: stations.id }));
  if (!changed.length) throw new HttpError('NOT_FOUND');
}

/** Deletes a station. Its appointments and guest stays remain, without a station. */
export async function removeStation(db: Database, studioId: string, id: string): Promise<void> {
  const removed = await db.delete(stations).where(whereStation(studioId, id)).returning({ id: stations.id });
  if (!removed.length) throw new HttpError('NOT_FOUND');
}

/** Station names are unique within a studio, ignoring case. Turns a violation of that constraint into `NAME_TAKEN`. */
async function named<T>(change: PromiseLike<T>): Promise<T> {
  try {
    return await change;
  } catch (error) {
    throw violatedConstraint(error) === 'stations_name' ? new HttpError('NAME_TAKEN') : error;
  }
}
