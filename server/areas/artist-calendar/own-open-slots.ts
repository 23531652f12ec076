/** Open slots that the artist publishes on the walk-in board. */
import { and, asc, eq, ne } from 'drizzle-orm';
import type { OpenSlot, OpenSlotBody, OpenSlotClaim } from '../../../contract/calendar.ts';
import { addMinutes, instantOf, minutesBetween } from '../../base/clock.ts';
import { HttpError } from '../../base/errors.ts';
import { hasBegun } from '../../calendar/availability.ts';
import { lockCalendar, refuseClash } from '../../calendar/calendar-writes.ts';
import { tellWhoWantedThem } from '../../calendar/open-slots.ts';
import type { Database } from '../../database/connect.ts';
import { openSlotClaims, openSlots } from '../../database/schema/calendar.ts';
import type { Owner } from '../../submissions/locked-submission.ts';

type SlotRow = typeof openSlots.$inferSelect;

const ownSlot = (artistId: string, id: string) => and(eq(openSlots.id, id), eq(openSlots.artistId, artistId));

const slotRecord = ({ id, status, startsAt, endsAt, note }: SlotRow): OpenSlot => ({
  id,
  status,
  startsAt,
  durationMin: minutesBetween(startsAt, endsAt),
  note,
});

/** Publishes an open slot, or returns the existing one if it is already published. */
export function publishSlot(
  db: Database,
  artist: Owner,
  { startsAt, durationMin, note }: OpenSlotBody,
): Promise<OpenSlot> {
  if (hasBegun(startsAt)) throw new HttpError('IN_THE_PAST');
  const time = { startsAt: instantOf(startsAt), endsAt: addMinutes(startsAt, durationMin) };
  return db.transaction(async (tx) => {
    await lockCalendar(tx, artist.userId);
    await refuseClash(tx, { personId: artist.userId, ...time });
    const slot = { ...time, artistId: artist.id };
    const [published] = await tx
      .insert(openSlots)
      .values({ ...slot, note: note || null })
      .onConflictDoNothing()
      .returning();
    if (published) return slotRecord(published);
    const [known] = await tx
      .select()
      .from(openSlots)
      .where(
        and(
          eq(openSlots.artistId, slot.artistId),
          eq(openSlots.startsAt, slot.startsAt),
          eq(openSlots.endsAt, slot.endsAt),
          eq(openSlots.kind, 'SLOT'),
          eq(openSlots.status, 'OPEN'),
        ),
      );
    return slotRecord(known);
  });
}

export async function readSlot(db: Database, artistId: string, id: string): Promise<OpenSlot> {
  const [slot] = await db.select().from(openSlots).where(ownSlot(artistId, id));
  if (!slot) throw new HttpError('NOT_FOUND');
  return slotRecord(slot);
}

/** Returns the clients who asked for the slot, earliest first. */
export async function claimsOf(db: Database, artistId: string, id: string): Promise<OpenSlotClaim[]> {
  await readSlot(db, artistId, id);
  return db
    .select()
    .from(openSlotClaims)
    .where(eq(openSlotClaims.openSlotId, id))
    .orderBy(asc(openSlotClaims.createdAt));
}

/** Marks the slot as filled, even if the artist's own booking has already taken it off the board. */
export async function fillSlot(db: Database, artistId: string, id: string): Promise<void> {
  const filled = await db
    .update(openSlots)
    .set({ status: 'FILLED' })
    .where(ownSlot(artistId, id))
    .returning({ id: openSlots.id });
  if (!filled.length) throw new HttpError('NOT_FOUND');
}

/** Deletes the slot and notifies the clients who asked for it. Succeeds if the slot is already gone. */
export async function withdrawSlot(db: Database, artistId: string, id: string): Promise<void> {
  await db.transaction(async (tx) => {
    await tellWhoWantedThem(tx, ownSlot(artistId, id));
    await tx.delete(openSlots).where(and(ownSlot(artistId, id), ne(openSlots.status, 'FILLED')));
  });
}
