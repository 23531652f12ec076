import { randomBytes } from 'node:crypto';
import { eq } from 'drizzle-orm';
import type { Database } from '../database/connect.ts';
import { busyTimes, calendarLinks } from '../database/schema/calendar.ts';

/** Creates a secret key. Anybody who has it can read the artist's appointments. */
export const newCalendarKey = (): string => randomBytes(32).toString('base64url');

/**
 * Removes the linked calendar, everything imported from it, and any pending attempt to link one. The caller
 * must hold the calendar's lock.
 */
export async function endCalendarLink(
  tx: Database,
  { id, userId }: { readonly id: string; readonly userId: string },
): Promise<void> {
  await tx
    .update(calendarLinks)
    .set({ accountEmail: null, refreshTokenSealed: null, linkState: null, lastSyncAt: null, lastError: null })
    .where(eq(calendarLinks.artistId, id));
  await tx.delete(busyTimes).where(eq(busyTimes.personId, userId));
}
