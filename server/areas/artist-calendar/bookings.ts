import { and, eq, inArray, isNull, lte, or, sql } from 'drizzle-orm';
import type { Booking, BookingNotesBody } from '../../../contract/calendar.ts';
import type { ArtistRef } from '../../auth/person.ts';
import { minutesBetween } from '../../base/clock.ts';
import { HttpError } from '../../base/errors.ts';
import { bookedClient } from '../../calendar/client-name.ts';
import { stylesOf, zonesOf } from '../../catalog/values.ts';
import type { Database } from '../../database/connect.ts';
import { calendarEntries } from '../../database/schema/calendar.ts';
import { projects, submissions } from '../../database/schema/projects.ts';
import { isToldByDesk } from '../../submissions/appointments/desk-notices.ts';
import { dateLostAt, depositNote, isDepositAwaited, readDeposit } from '../../submissions/deposits.ts';
import { sessionToContinue } from '../../submissions/offered-dates.ts';
import { CLOSED_STATES } from '../../submissions/stages.ts';
import { lostRequests } from '../../submissions/views/former-studios.ts';
import { missedSessions } from './absences.ts';
import { comingSessions } from './agenda.ts';

/** Matches an appointment in the person's calendar, even a cancelled one, unless the person has hidden it. */
const ownBooking = (personId: string, id: string) =>
  and(
    eq(calendarEntries.id, id),
    eq(calendarEntries.personId, personId),
    eq(calendarEntries.kind, 'BOOKING'),
    isNull(calendarEntries.removedAt),
  );

/** Returns an appointment for its artist, even if it was cancelled. */
export async function readBooking(db: Database, artist: ArtistRef, id: string): Promise<Booking> {
  const { zoneSlugs, styleSlugs, title } = projects;
  const [found] = await db
    .select({
      entry: calendarEntries,
      project: { zoneSlugs, styleSlugs, title },
      requestState: submissions.state,
    })
    .from(calendarEntries)
    .leftJoin(submissions, eq(submissions.id, calendarEntries.submissionId))
    .leftJoin(projects, eq(projects.id, submissions.projectId))
    .where(ownBooking(artist.userId, id));
  if (!found) throw new HttpError('NOT_FOUND');
  const { entry, project, requestState } = found;
  const { clientName, clientEmail, clientPhone, startsAt, endsAt } = entry;
  // After a cancellation, the contact details stay visible until the request closes, as in the request itself.
  const isClosed = requestState !== null && CLOSED_STATES.includes(requestState);
  const contact =
    entry.status === 'CANCELLED' && isClosed
      ? { email: null, phone: null }
      : { email: clientEmail, phone: clientPhone };
  const ofRequest = eq(submissions.id, entry.submissionId ?? id);
  const isReadable =
    entry.submissionId !== null && !entry.clientGone && !(await lostRequests(db, ofRequest)).size;
  const zones = zonesOf(project?.zoneSlugs ?? []).map(({ name }) => name);
  const coming = await comingSessions(db, artist.userId, eq(calendarEntries.id, id));
  const [missed] = await missedSessions(db, artist, coming);
  return {
    id,
    status: entry.status,
    startsAt,
    durationMin: minutesBetween(startsAt, endsAt),
    client: { ...bookedClient(entry), ...contact },
    clientName: clientName ?? '',
    submissionId: isReadable ? entry.submissionId : null,
    hasThread: isReadable,
    notes: entry.notes,
    // If the artist keeps the date, only `rescheduleRequestedAt` is cleared, so hide the text too.
    rescheduleText: (entry.rescheduleRequestedAt && entry.rescheduleText) || undefined,
    zones,
    styles: stylesOf(project?.styleSlugs ?? []).map(({ name }) => name),
    project: project && { placement: zones[0] ?? null },
    title: entry.title ?? project?.title ?? null,
    priceCents: entry.priceCents,
    depositDueCents: isDepositAwaited(entry) ? entry.depositCents : null,
    lostAt: dateLostAt(entry),
    depositNote:
      entry.submissionId && !entry.clientGone
        ? depositNote(await readDeposit(db, entry.submissionId))
        : undefined,
    placeElsewhere: missed?.place ?? undefined,
    morePlanned: (isReadable && (await sessionToContinue(db, entry.submissionId ?? '')) === id) || undefined,
    toldByStudio: (await isToldByDesk(db, entry)) || undefined,
  };
}

/** Saves the artist's private note, which the client never sees. */
export async function setNotes(
  db: Database,
  artist: ArtistRef,
  id: string,
  { notes, from }: BookingNotesBody,
): Promise<Booking> {
  const stored = sql`coalesce(${calendarEntries.notes}, '')`;
  // Also match the new text: after a lost response, it may already be saved.
  const isAsShown = from === undefined ? undefined : inArray(stored, [from, notes ?? '']);
  const written = await db
    .update(calendarEntries)
    .set({ notes: notes || null })
    .where(and(ownBooking(artist.userId, id), isAsShown))
    .returning({ id: calendarEntries.id });
  const booking = await readBooking(db, artist, id);
  if (!written.length) throw new HttpError('STATE_CHANGED');
  return booking;
}

/** Hides a past or cancelled appointment from the artist's calendar. The client and the request keep it. */
export async function removeBooking(db: Database, personId: string, id: string): Promise<void> {
  const { status, endsAt } = calendarEntries;
  const isOver = or(inArray(status, ['CANCELLED', 'COMPLETED']), lte(endsAt, sql`now()`));
  await db
    .update(calendarEntries)
    .set({ removedAt: sql`now()` })
    .where(and(ownBooking(personId, id), isOver));
  if (await db.$count(calendarEntries, ownBooking(personId, id))) throw new HttpError('STATE_CHANGED');
}
