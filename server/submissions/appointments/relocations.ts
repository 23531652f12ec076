/**
 * Updates the places of appointments when they are moved, when their artist leaves a studio, or when a place is
 * corrected. Call the functions that take a `userId` within `changeWorkplaces`, which emails the clients.
 */
import { and, eq, inArray, isNotNull, isNull, or, sql, type SQL } from 'drizzle-orm';
import { isUpcoming, type EntryRow } from '../../calendar/entries.ts';
import { findChair, seatWaiting } from '../../calendar/seating.ts';
import { spanOf } from '../../calendar/spans.ts';
import type { Database } from '../../database/connect.ts';
import { artists } from '../../database/schema/artists.ts';
import { calendarEntries, consents } from '../../database/schema/calendar.ts';
import { studioRequests } from '../../database/schema/projects.ts';
import { studioMembers, studios } from '../../database/schema/studios.ts';
import { cancelQueued } from '../../outbox/enqueue.ts';
import { belongsTo } from '../../workplaces/members.ts';
import {
  checkPlaces,
  placeLine,
  resolvePlaces,
  workplacesOf,
  type AgreedPlace,
} from '../../workplaces/workplace.ts';
import { reclaimRequests } from '../lifecycle/studio-requests.ts';
import { consentCause } from './appointment-mails.ts';

const { id, personId, studioId, journeyId, placeLost, leftStudioId, startsAt } = calendarEntries;

/** The columns that describe the place of an appointment. */
const PLACE = ['studioId', 'journeyId', 'venue', 'city', 'placeLost'] as const;

/**
 * The fields of an appointment at a new place, including a free station, unless it has lost its place. Its consent form
 * stays with the old studio, as the appointment may return.
 */
export async function seatAt(tx: Database, entry: EntryRow, place: AgreedPlace): Promise<Partial<EntryRow>> {
  if (place.studioId !== entry.studioId) await keepUnsentForm(tx, entry);
  const { studioId, journeyId, venue, city, placeLost } = place;
  const stationId = studioId && !placeLost ? await findChair(tx, studioId, entry) : null;
  return { studioId, stationId, journeyId, venue, city, placeLost };
}

/** Drops the unsent email with the consent form, so that the form can be sent later. */
async function keepUnsentForm(tx: Database, { id, studioId }: EntryRow): Promise<void> {
  const unsent = await cancelQueued(tx, consentCause(id));
  if (!unsent.length || !studioId) return;
  const form = and(eq(consents.entryId, id), eq(consents.studioId, studioId), eq(consents.state, 'SENT'));
  await tx.update(consents).set({ state: 'TO_SEND', sentAt: null }).where(form);
}

async function relocate(tx: Database, entry: EntryRow, place: AgreedPlace, more: Partial<EntryRow> = {}) {
  const seat = await seatAt(tx, entry, place);
  await tx
    .update(calendarEntries)
    .set({ ...seat, ...more })
    .where(eq(id, entry.id));
  if (entry.stationId) await seatWaiting(tx, entry.studioId, spanOf(entry));
}

/** Matches appointments in a studio that their artist has left, or that has closed. */
export const isInFormerStudio = sql`(${studioId} IS NOT NULL AND NOT EXISTS (
  SELECT FROM ${studioMembers} JOIN ${studios} ON ${studios.id} = ${studioMembers.studioId}
  WHERE ${studios.id} = ${studioId} AND ${belongsTo(personId)}))`;

/** Clients needn't pay the deposit for a date that has to be moved. Afterwards, only the artist can release it. */
const LOST = { placeLost: true, depositRelease: false };

/**
 * Updates appointments made for a journey, or in a studio that their artist has left. They follow the artist if
 * `checkPlaces` allows it, or else lose their place.
 */
export async function followArtists(tx: Database, isTheirs: SQL | undefined): Promise<void> {
  const mayMove = or(isNotNull(journeyId), placeLost, isInFormerStudio);
  const coming = await tx
    // Artists without a calendar don't see their appointments. So these stay in the studio's agenda.
    .select({ entry: calendarEntries, isGone: sql<boolean>`${isInFormerStudio} AND ${artists.onboarded}` })
    .from(calendarEntries)
    .leftJoin(artists, eq(artists.userId, personId))
    .where(and(isTheirs, isUpcoming, mayMove))
    .orderBy(startsAt)
    .for('update', { of: calendarEntries });
  const places = await checkPlaces(
    tx,
    coming.map(({ entry }) => entry),
  );
  for (const [index, { entry, isGone }] of coming.entries()) {
    const { agreed, plan, canFollow } = places[index];
    const { venue, city } = agreed;
    // Once the artist has left the studio, it no longer sees the appointment.
    const place = canFollow
      ? plan
      : { ...entry, ...(isGone && { studioId: null, venue, city }), placeLost: true };
    if (PLACE.every((field) => place[field] === entry[field])) continue;
    const left = entry.studioId !== place.studioId && entry.studioId;
    await relocate(tx, entry, place, {
      leftStudioId: left || entry.leftStudioId,
      ...(!canFollow && LOST),
    });
  }
}

/**
 * Updates the appointments of an artist who has left a studio. Returns how many are affected, where they now take
 * place, and how many have to be moved. `changeWorkplaces` would update them too, but only after the caller has emailed
 * the artist. The caller must hold the lock on the artist's calendar.
 */
export async function relocateAfterLeaving(tx: Database, userId: string, formerStudioId: string) {
  await followArtists(tx, eq(personId, userId));
  // Appointments agreed before the artist joined the studio may also have lost their place. Those of members without an
  // artist page stay with the studio.
  const isElsewhere = or(eq(leftStudioId, formerStudioId), and(placeLost, isNull(studioId)));
  const isAffected = and(eq(personId, userId), isElsewhere, isUpcoming);
  const coming = await tx.select().from(calendarEntries).where(isAffected).orderBy(startsAt);
  const places = (await workplacesOf(tx, coming)).flatMap((place) => placeLine(place) ?? []);
  const toMove = coming.filter(({ placeLost }) => placeLost).length;
  return { appointments: coming.length, places: [...new Set(places)], toMove };
}

/**
 * Gives returning members their former work in the studio: requests assigned by the desk, and appointments that they
 * had there when they left. Their role and guest stays must allow it.
 */
export async function relocateAfterReturning(tx: Database, userId: string, studio: string): Promise<void> {
  await reclaimRequests(tx, userId, studio);
  const given = tx
    .select({ id: studioRequests.submissionId })
    .from(studioRequests)
    .where(eq(studioRequests.studioId, studio));
  const isElsewhere = sql`${studioId} IS DISTINCT FROM ${studio}`;
  const wasThere = or(inArray(calendarEntries.submissionId, given), eq(leftStudioId, studio));
  const isTheirs = and(eq(personId, userId), isElsewhere, wasThere, isUpcoming);
  const coming = await tx.select().from(calendarEntries).where(isTheirs).orderBy(startsAt);
  const plans = await resolvePlaces(tx, coming);
  for (const [index, entry] of coming.entries()) {
    if (plans[index].studioId === studio) await relocate(tx, entry, plans[index]);
  }
}

/**
 * Updates appointments at the artist's own workplace when its name or city changes. If the name is only removed,
 * clients keep the one they know. With `from`, only the workplace of that name is affected, and if the artist has left
 * it, its appointments lose their place.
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
    isNull(journeyId),
    eq(placeLost, false),
    from ? eq(calendarEntries.venue, from) : undefined,
    from || venue ? undefined : sql`${calendarEntries.city} IS DISTINCT FROM ${city}`,
  );
  await tx
    .update(calendarEntries)
    .set(from && !venue ? LOST : { venue, city })
    .where(isAtHome);
}
