/** Free places on the walk-in board. They hold no time. */
import { and, count, eq, gt, gte, inArray, lt, notExists, or, sql, type SQL } from 'drizzle-orm';
import { instantOf } from '../base/clock.ts';
import type { Database } from '../database/connect.ts';
import { users } from '../database/schema/accounts.ts';
import { artists } from '../database/schema/artists.ts';
import { calendarEntries, openSlotClaims, openSlots } from '../database/schema/calendar.ts';
import { enqueueMail } from '../outbox/enqueue.ts';
import { isOtherCity, workplacesOf } from '../workplaces/workplace.ts';
import { stillFree } from './availability.ts';
import { isKept } from './entries.ts';
import type { Span } from './spans.ts';

const { kind, status, startsAt, endsAt } = openSlots;

/** Somebody can still come: before a freed session begins, and as long as a day of walk-ins lasts. */
export const isOpenSlot = and(
  eq(status, 'OPEN'),
  or(gt(startsAt, sql`now()`), and(eq(kind, 'HOURS'), gt(endsAt, sql`now()`))),
);

/** Takes the sessions off the board whose time the artist no longer has. */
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

/** Closes these sessions, and tells those who asked for them. */
export async function takeOffBoard(tx: Database, slots: readonly { readonly id: string }[]): Promise<void> {
  if (!slots.length) return;
  const these = inArray(
    openSlots.id,
    slots.map(({ id }) => id),
  );
  await tellWhoWantedThem(tx, these);
  await tx.update(openSlots).set({ status: 'CLOSED' }).where(these);
}

/** Tells those who asked for these sessions, and don't sit there then, that they are gone. Called before they are. */
export async function tellWhoWantedThem(tx: Database, which: SQL | undefined): Promise<void> {
  const { openSlotId, userId, email, locale } = openSlotClaims;
  const { personId, clientUserId, clientEmail } = calendarEntries;
  const ownAppointment = tx
    .select({ id: calendarEntries.id })
    .from(calendarEntries)
    .where(
      and(
        eq(personId, artists.userId),
        isKept,
        lt(calendarEntries.startsAt, endsAt),
        gt(calendarEntries.endsAt, startsAt),
        or(eq(clientUserId, userId), eq(clientEmail, email)),
      ),
    );
  const claims = await tx
    .select({
      ...{ id: openSlots.id, userId, email, locale, artist: artists.displayName, startsAt },
      // Others than the artist may be the cause, too.
      isPlain: sql<boolean>`${users.emailProvenAt} IS NULL`,
    })
    .from(openSlotClaims)
    .innerJoin(openSlots, eq(openSlots.id, openSlotId))
    .innerJoin(artists, eq(artists.id, openSlots.artistId))
    .innerJoin(users, eq(users.id, artists.userId))
    .where(and(which, eq(kind, 'SLOT'), isOpenSlot, notExists(ownAppointment)));
  for (const { userId, email, locale, ...data } of claims) {
    await enqueueMail(tx, {
      template: 'slot-gone',
      to: userId ? { userId, email } : { email, locale },
      data,
      dedupeKey: `slot-gone:${data.id}:${email}`,
    });
  }
}

/** The open slots of these artists that somebody wants, with how many people do, soonest first. */
export function claimedSlots(db: Database, which: SQL) {
  return db
    .select({ id: openSlots.id, personId: artists.userId, kind, startsAt, claims: count() })
    .from(openSlots)
    .innerJoin(openSlotClaims, eq(openSlotClaims.openSlotId, openSlots.id))
    .innerJoin(artists, eq(artists.id, openSlots.artistId))
    .where(and(which, isOpenSlot))
    .groupBy(openSlots.id, artists.userId)
    .orderBy(startsAt);
}

/**
 * Does what may take these artists to another city. Whoever has asked for a free place has meant the one where it was: in
 * another one it is no longer what they were offered. One that only gets its name now is the same.
 */
export function changeJourneys<Result>(
  db: Database,
  which: SQL,
  change: (tx: Database) => Promise<Result>,
): Promise<Result> {
  return db.transaction(async (tx) => {
    const wanted = (await claimedSlots(tx, which)).filter(({ kind }) => kind === 'SLOT');
    const before = await workplacesOf(tx, wanted);
    const result = await change(tx);
    const after = await workplacesOf(tx, wanted);
    await takeOffBoard(
      tx,
      wanted.filter((_, index) => isOtherCity(before[index].city, after[index].city)),
    );
    return result;
  });
}

/** The sessions that the artist has on the board, or left there. */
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
