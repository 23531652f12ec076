/** Open slots, which artists publish on the walk-in board. They don't block the calendar. */
import { and, count, eq, gt, gte, inArray, lt, notExists, or, sql, type SQL } from 'drizzle-orm';
import { joinWithCommas } from '../../src/app/domain/short-texts.ts';
import { instantOf } from '../base/clock.ts';
import type { Database } from '../database/connect.ts';
import { users } from '../database/schema/accounts.ts';
import { artists } from '../database/schema/artists.ts';
import { calendarEntries, openSlotClaims, openSlots, workWindows } from '../database/schema/calendar.ts';
import { enqueueMail } from '../outbox/enqueue.ts';
import { EARLIEST_START, stillFree } from './availability.ts';
import { isNotCancelled } from './entries.ts';
import type { Span } from './spans.ts';

const { kind, status, startsAt, endsAt } = openSlots;

/** Matches slots that are still open: a session as long as it can be booked, a walk-in day until it ends. */
export const isOpenSlot = and(
  eq(status, 'OPEN'),
  or(gte(startsAt, EARLIEST_START), and(eq(kind, 'HOURS'), gt(endsAt, sql`now()`))),
);

/** Closes the open slots that the artist no longer has time for. */
export async function closeTakenSlots(tx: Database, personId: string): Promise<void> {
  const offered = await tx
    .select({ id: openSlots.id, personId: artists.userId, startsAt, endsAt })
    .from(openSlots)
    .innerJoin(artists, eq(artists.id, openSlots.artistId))
    .where(and(eq(artists.userId, personId), eq(kind, 'SLOT'), isOpenSlot));
  const free = await stillFree(tx, offered);
  await takeOffBoard(
    tx,
    offered.filter((slot) => !free.has(slot)),
  );
}

/** Closes these sessions, and notifies everybody who asked for them. */
export async function takeOffBoard(tx: Database, slots: readonly { readonly id: string }[]): Promise<void> {
  if (!slots.length) return;
  const these = inArray(
    openSlots.id,
    slots.map(({ id }) => id),
  );
  await tellWhoWantedThem(tx, these);
  await tx.update(openSlots).set({ status: 'CLOSED' }).where(these);
}

/**
 * Notifies everybody who asked for these open slots that they are gone, except clients who have an appointment
 * with the artist at that time. Call this before closing or deleting the slots.
 */
export async function tellWhoWantedThem(tx: Database, where: SQL | undefined): Promise<void> {
  const { openSlotId, userId, email, locale } = openSlotClaims;
  const { personId, clientUserId, clientEmail } = calendarEntries;
  const ownAppointment = tx
    .select({ id: calendarEntries.id })
    .from(calendarEntries)
    .where(
      and(
        eq(personId, artists.userId),
        isNotCancelled,
        lt(calendarEntries.startsAt, endsAt),
        gt(calendarEntries.endsAt, startsAt),
        or(eq(clientUserId, userId), eq(clientEmail, email)),
      ),
    );
  const claims = await tx
    .select({
      ...{ id: openSlots.id, userId, email, locale, artist: artists.displayName, startsAt },
      // Only walk-in days have a convention.
      venue: sql<string | null>`coalesce(${workWindows.venue}, ${workWindows.title})`,
      city: workWindows.city,
      // `isPlain` removes links from the email. It depends on the artist's account, because the current user
      // isn't always the artist.
      isPlain: sql<boolean>`${users.emailProvenAt} IS NULL`,
    })
    .from(openSlotClaims)
    .innerJoin(openSlots, eq(openSlots.id, openSlotId))
    .innerJoin(artists, eq(artists.id, openSlots.artistId))
    .innerJoin(users, eq(users.id, artists.userId))
    .leftJoin(workWindows, eq(workWindows.id, openSlots.windowId))
    .where(and(where, isOpenSlot, notExists(ownAppointment)));
  for (const { userId, email, locale, venue, city, ...data } of claims) {
    await enqueueMail(tx, {
      template: 'slot-gone',
      to: userId ? { userId, email } : { email, locale },
      data: { ...data, place: joinWithCommas(venue, city) },
      dedupeKey: `slot-gone:${data.id}:${email}`,
    });
  }
}

/** The open slots of these artists that clients have asked for, with the number of claims, soonest first. */
export function claimedSlots(db: Database, where: SQL) {
  return db
    .select({ id: openSlots.id, personId: artists.userId, kind, startsAt, claims: count() })
    .from(openSlots)
    .innerJoin(openSlotClaims, eq(openSlotClaims.openSlotId, openSlots.id))
    .innerJoin(artists, eq(artists.id, openSlots.artistId))
    .where(and(where, isOpenSlot))
    .groupBy(openSlots.id, artists.userId)
    .orderBy(startsAt);
}

/** Sessions that are on the board in this span, including past ones. */
export function publishedSlots(db: Database, artistId: string, { start, end }: Span) {
  return db
    .select({ id: openSlots.id, startsAt, endsAt })
    .from(openSlots)
    .where(
      and(
        eq(openSlots.artistId, artistId),
        eq(kind, 'SLOT'),
        eq(status, 'OPEN'),
        gte(startsAt, instantOf(start)),
        lt(startsAt, instantOf(end)),
      ),
    )
    .orderBy(startsAt);
}
