import { and, eq, notInArray } from 'drizzle-orm';
import type { Database } from '../database/connect.ts';
import { users } from '../database/schema/accounts.ts';
import { profileClaims, waitlistEntries } from '../database/schema/artists.ts';
import { calendarEntries, openSlotClaims } from '../database/schema/calendar.ts';
import { projects } from '../database/schema/projects.ts';
import { studioMembers } from '../database/schema/studios.ts';

/** Where an address stands once in each place. */
const ONCE_EACH = [
  { table: waitlistEntries, place: waitlistEntries.artistId },
  { table: openSlotClaims, place: openSlotClaims.openSlotId },
  { table: profileClaims, place: profileClaims.unclaimedSlug },
  { table: studioMembers, place: studioMembers.studioId },
];

/**
 * Takes along what the account has left with its address, before it moves to another one. What only names the old
 * address stays there: it may be somebody else's by now.
 */
export async function takeAlong(tx: Database, userId: string, newEmail: string): Promise<void> {
  const [{ email }] = await tx.select({ email: users.email }).from(users).where(eq(users.id, userId));
  await tx
    .update(projects)
    .set({ contactEmail: newEmail })
    .where(and(eq(projects.ownerId, userId), eq(projects.contactEmail, email)));
  await tx
    .update(calendarEntries)
    .set({ clientEmail: newEmail })
    .where(and(eq(calendarEntries.clientUserId, userId), eq(calendarEntries.clientEmail, email)));
  for (const { table, place } of ONCE_EACH) {
    // What already waits there with the new address keeps its place.
    const taken = tx.select({ place }).from(table).where(eq(table.email, newEmail));
    await tx
      .update(table)
      .set({ email: newEmail })
      .where(and(eq(table.userId, userId), eq(table.email, email), notInArray(place, taken)));
  }
}
