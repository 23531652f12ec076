/**
 * The way into a calendar, for everybody who takes time in one: lock it, see that the time is free (`refuseClash`,
 * or the studio's own rules), store, and `settleCalendar`, which appointments do by themselves.
 */
import { randomBytes } from 'node:crypto';
import { eq } from 'drizzle-orm';
import { holdOpen } from '../auth/person.ts';
import { Refusal } from '../base/errors.ts';
import type { Database } from '../database/connect.ts';
import { calendarEntries } from '../database/schema/calendar.ts';
import { stations } from '../database/schema/studios.ts';
import { agreeOnPlaces } from '../workplaces/workplace.ts';
import { clashes, type PlannedTime } from './availability.ts';
import { closeBooksWhenFull } from './closing-books.ts';
import type { EntryRow, NewEntry } from './entries.ts';
import { closeTakenSlots } from './open-slots.ts';
import { findChair } from './seating.ts';

/**
 * From now on nobody else writes into this person's calendar, or puts somebody into this chair. A request that
 * the time is for is locked before.
 */
export async function lockCalendar(tx: Database, personId: string, stationId?: string | null): Promise<void> {
  if (!(await lockPerson(tx, personId))) throw new Refusal('NOT_FOUND');
  if (!stationId) return;
  await tx.select({ id: stations.id }).from(stations).where(eq(stations.id, stationId)).for('no key update');
}

/** The same for what happens by itself. False when the person has closed the account: nothing more is to be done there. */
export const lockPerson = (tx: Database, personId: string): Promise<boolean> =>
  holdOpen(tx, personId, 'no key update');

/** Refuses a time that isn't free. Needs the lock. */
export async function refuseClash(tx: Database, planned: PlannedTime): Promise<void> {
  const [conflict] = await clashes(tx, planned);
  if (conflict) throw new Refusal('BOOKING_CONFLICT', { conflict });
}

/**
 * Stores an appointment, in the studio where its artist works that day and in a free chair there, unless the caller
 * names others.
 */
export async function addAppointment(
  tx: Database,
  appointment: Omit<NewEntry, 'kind' | 'calendarKey'>,
): Promise<EntryRow> {
  const { personId, startsAt, submissionId } = appointment;
  const [place] = appointment.studioId
    ? [{ studioId: appointment.studioId }]
    : await agreeOnPlaces(tx, [{ personId, startsAt, submissionId }]);
  const { stationId = place.studioId && (await findChair(tx, place.studioId, appointment)) } = appointment;
  const calendarKey = randomBytes(24).toString('base64url');
  const [entry] = await tx
    .insert(calendarEntries)
    .values({ ...appointment, ...place, kind: 'BOOKING', stationId, calendarKey })
    .returning();
  await settleCalendar(tx, personId);
  return entry;
}

/** Moves an appointment or a block, or changes how long it lasts. */
export async function moveEntry(tx: Database, id: string, to: Partial<NewEntry>): Promise<EntryRow> {
  const [entry] = await tx.update(calendarEntries).set(to).where(eq(calendarEntries.id, id)).returning();
  await settleCalendar(tx, entry.personId);
  return entry;
}

/** What follows from less time: places on the walk-in board that are gone, and books that close once all is full. */
export async function settleCalendar(tx: Database, personId: string): Promise<void> {
  await closeTakenSlots(tx, personId);
  await closeBooksWhenFull(tx, personId);
}
