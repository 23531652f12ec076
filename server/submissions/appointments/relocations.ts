/**
 * Updates the places of appointments when they are moved, when their artist leaves a studio, or when a place is
 * corrected. Call the functions that take a `userId` within `changeWorkplaces`, which emails the clients.
 */
import { and, eq, inArray, isNotNull, isNull, notExists, or, sql, type SQL } from 'drizzle-orm';
import { lockCalendar, lockPerson } from '../../calendar/calendar-writes.ts';
import { isUpcoming, type EntryRow } from '../../calendar/entries.ts';
import { findChair, seatWaiting } from '../../calendar/seating.ts';
import { spanOf } from '../../calendar/spans.ts';
import type { Database } from '../../database/connect.ts';
import { calendarEntries, consents } from '../../database/schema/calendar.ts';
import { studioRequests } from '../../database/schema/projects.ts';
import { studioMembers, studios } from '../../database/schema/studios.ts';
import { cancelQueued } from '../../outbox/enqueue.ts';
import { belongsTo } from '../../workplaces/members.ts';
import {
  agreeOnPlaces,
  isSameCity,
  placeLine,
  workplacesOf,
  type AgreedPlace,
} from '../../workplaces/workplace.ts';
import { takeUpAgain } from '../lifecycle/studio-requests.ts';
import { consentCause } from './appointment-mails.ts';
import { changeWorkplaces } from './workplace-changes.ts';

const { id, personId, studioId, startsAt } = calendarEntries;

/**
 * The fields of an appointment at a new place, including a free station. Its consent form stays with the old studio, as
 * the appointment may return.
 */
export async function seatAt(tx: Database, entry: EntryRow, place: AgreedPlace): Promise<Partial<EntryRow>> {
  if (place.studioId !== entry.studioId) await keepUnsentForm(tx, entry);
  const stationId = place.studioId && (await findChair(tx, place.studioId, entry));
  const { studioId, journeyId, venue, city, placeLost } = place;
  return { studioId, stationId, journeyId, venue, city, placeLost };
}

/** Drops the unsent email with the consent form, so that the form can be sent later. */
async function keepUnsentForm(tx: Database, { id, studioId }: EntryRow): Promise<void> {
  const unsent = await cancelQueued(tx, consentCause(id));
  if (!unsent.length || !studioId) return;
  const form = and(eq(consents.entryId, id), eq(consents.studioId, studioId), eq(consents.state, 'SENT'));
  await tx.update(consents).set({ state: 'TO_SEND', sentAt: null }).where(form);
}

/**
 * Moves an artist's appointments to where the artist is now going to be. `choose` can return another place, or null to
 * leave the appointment where it is.
 */
async function placeAnew(
  tx: Database,
  where: SQL | undefined,
  choose: (plan: AgreedPlace, entry: EntryRow) => AgreedPlace | null,
): Promise<void> {
  const coming = await tx.select().from(calendarEntries).where(and(where, isUpcoming)).orderBy(startsAt);
  const plans = await agreeOnPlaces(tx, coming);
  for (const [index, entry] of coming.entries()) {
    const place = choose(plans[index], entry);
    if (!place) continue;
    const seat = await seatAt(tx, entry, place);
    await tx.update(calendarEntries).set(seat).where(eq(id, entry.id));
    if (entry.stationId) await seatWaiting(tx, entry.studioId, spanOf(entry));
  }
}

/**
 * Moves the appointments of an artist who has left a studio to their next workplace. If a guest's stay has ended
 * and the next workplace may be in another city, its appointments lose their place instead, and `changeWorkplaces`
 * notifies the clients. Returns the ids of the upcoming appointments.
 */
export async function relocateAfterLeaving(
  tx: Database,
  userId: string,
  formerStudioId: string,
): Promise<string[]> {
  await lockCalendar(tx, userId);
  const isThere = and(eq(personId, userId), eq(studioId, formerStudioId));
  const coming = await tx
    .update(calendarEntries)
    .set({ leftStudioId: formerStudioId })
    .where(and(isThere, isUpcoming))
    .returning({ id });
  const [former] = await tx
    .select({ venue: studios.name, city: studios.city })
    .from(studios)
    .where(eq(studios.id, formerStudioId));
  await placeAnew(tx, isThere, (plan, { journeyId }) =>
    journeyId && plan.journeyId !== journeyId && !isSameCity(plan.city, former.city)
      ? { ...former, studioId: null, journeyId, placeLost: true }
      : plan,
  );
  return coming.map((entry) => entry.id);
}

/** Returns the places of these appointments, without duplicates. */
export async function placesOf(tx: Database, ids: string[]): Promise<string[]> {
  const entries = await tx.select().from(calendarEntries).where(inArray(id, ids)).orderBy(startsAt);
  return [...new Set((await workplacesOf(tx, entries)).flatMap((place) => placeLine(place) ?? []))];
}

/**
 * Gives returning members their former work in the studio: requests assigned by the desk, and appointments that they
 * had there when they left. Their role and guest stays must allow it.
 */
export async function relocateAfterReturning(tx: Database, userId: string, studio: string): Promise<void> {
  await takeUpAgain(tx, userId, studio);
  await lockCalendar(tx, userId);
  const given = tx
    .select({ id: studioRequests.submissionId })
    .from(studioRequests)
    .where(eq(studioRequests.studioId, studio));
  const isElsewhere = sql`${studioId} IS DISTINCT FROM ${studio}`;
  const wasThere = or(inArray(calendarEntries.submissionId, given), eq(calendarEntries.leftStudioId, studio));
  const isTheirs = and(eq(personId, userId), isElsewhere, wasThere);
  await placeAnew(tx, isTheirs, (plan) => (plan.studioId === studio ? plan : null));
}

/** Runs `relocateAfterLeaving` for artists who left a studio without it, for example under an older version. */
export async function relocateStranded(db: Database): Promise<void> {
  const stillThere = db
    .select()
    .from(studioMembers)
    .innerJoin(studios, eq(studios.id, studioMembers.studioId))
    .where(and(eq(studios.id, studioId), belongsTo(personId)));
  const stranded = await db
    .selectDistinct({ userId: personId, studio: studioId })
    .from(calendarEntries)
    .where(and(isUpcoming, isNotNull(studioId), notExists(stillThere)));
  for (const { userId, studio } of stranded) {
    if (!studio) continue;
    await changeWorkplaces(db, { userId }, async (tx) => {
      if (await lockPerson(tx, userId)) await relocateAfterLeaving(tx, userId, studio);
    });
  }
}

/**
 * Moves appointments when their guest spot or convention gets another city or venue. Leaves out:
 * - those on days that it no longer covers, because `changeWorkplaces` notifies their clients
 * - those booked by a studio's desk, because their clients come to the studio
 */
export async function relocateJourney(tx: Database, userId: string, journey: string): Promise<void> {
  const { journeyId, deskStudioId } = calendarEntries;
  const isForIt = and(eq(personId, userId), eq(journeyId, journey), isNull(deskStudioId));
  await placeAnew(tx, isForIt, (plan) => (plan.journeyId === journey ? plan : null));
}

/**
 * Updates appointments at the artist's own workplace when its name or city changes. If the name is only removed,
 * clients keep the one they know. With `from`, only the workplace of that name is affected.
 */
export async function relocateHome(
  tx: Database,
  userId: string,
  { studioName: venue, city, from }: { studioName: string | null; city: string | null; from?: string | null },
): Promise<void> {
  const isAtHome = and(
    isUpcoming,
    eq(personId, userId),
    isNull(studioId),
    isNull(calendarEntries.journeyId),
    from ? eq(calendarEntries.venue, from) : undefined,
    from || venue ? undefined : sql`${calendarEntries.city} IS DISTINCT FROM ${city}`,
  );
  await tx.update(calendarEntries).set({ venue, city }).where(isAtHome);
}
