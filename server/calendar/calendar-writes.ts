/**
 * Appointments and blocked times are written in these steps:
 * 1. `lockCalendar`
 * 2. Check that the time is free, by `refuseClash` or by the studio's own rules.
 * 3. Store the entry.
 * 4. `settleCalendar`, which `addAppointment` and `moveEntry` call themselves.
 */
import { randomBytes } from 'node:crypto';
import { eq } from 'drizzle-orm';
import { lockOpenAccount } from '../auth/person.ts';
import { HttpError } from '../base/errors.ts';
import type { Database } from '../database/connect.ts';
import { calendarEntries } from '../database/schema/calendar.ts';
import { stations } from '../database/schema/studios.ts';
import { resolvePlaces } from '../workplaces/workplace.ts';
import { clashes, type PlannedTime } from './availability.ts';
import { closeBooksWhenFull } from './closing-books.ts';
import type { EntryRow, NewEntry } from './entries.ts';
import { closeTakenSlots } from './open-slots.ts';
import { findChair } from './seating.ts';

/**
 * Prevents others from writing to this person's calendar, or from using this station, until the transaction
 * ends. If the time is for a request, lock the request first.
 */
export async function lockCalendar(tx: Database, personId: string, stationId?: string | null): Promise<void> {
  if (!(await lockPerson(tx, personId))) throw new HttpError('NOT_FOUND');
  if (!stationId) return;
  await tx.select({ id: stations.id }).from(stations).where(eq(stations.id, stationId)).for('no key update');
}

/**
 * Like `lockCalendar`, for background jobs: returns false instead of throwing when the account has been
 * closed.
 */
export const lockPerson = (tx: Database, personId: string): Promise<boolean> =>
  lockOpenAccount(tx, personId, 'no key update');

/** Throws if the time isn't free. The caller must hold the lock. */
export async function refuseClash(tx: Database, planned: PlannedTime): Promise<void> {
  const [conflict] = await clashes(tx, planned);
  if (conflict) throw new HttpError('BOOKING_CONFLICT', { conflict });
}

/**
 * Stores an appointment. Unless the caller names a studio and a station, it takes place where the artist
 * works that day, at a free station. If a journey brings the artist to the named studio, the appointment is for that
 * journey.
 */
export async function addAppointment(
  tx: Database,
  appointment: Omit<NewEntry, 'kind' | 'calendarKey'>,
): Promise<EntryRow> {
  const { personId, startsAt, submissionId, studioId } = appointment;
  const [plan] = await resolvePlaces(tx, [{ personId, startsAt, submissionId, preferredStudioId: studioId }]);
  const place = studioId && plan.studioId !== studioId ? { studioId } : plan;
  const { stationId = place.studioId && (await findChair(tx, place.studioId, appointment)) } = appointment;
  const calendarKey = randomBytes(24).toString('base64url');
  const [entry] = await tx
    .insert(calendarEntries)
    .values({ ...appointment, ...place, kind: 'BOOKING', stationId, calendarKey })
    .returning();
  await settleCalendar(tx, personId);
  return entry;
}

/** Moves an appointment or a block, or changes its length. */
export async function moveEntry(tx: Database, id: string, to: Partial<NewEntry>): Promise<EntryRow> {
  const [entry] = await tx.update(calendarEntries).set(to).where(eq(calendarEntries.id, id)).returning();
  await settleCalendar(tx, entry.personId);
  return entry;
}

/**
 * Closes open slots that the artist no longer has time for, and the books if the calendar is full and the
 * artist wants that.
 */
export async function settleCalendar(tx: Database, personId: string): Promise<void> {
  await closeTakenSlots(tx, personId);
  await closeBooksWhenFull(tx, personId);
}
