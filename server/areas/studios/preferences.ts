import { eq } from 'drizzle-orm';
import type { StudioPreferencesPatch } from '../../../contract/studios.ts';
import { changedList } from '../../base/changes.ts';
import { seatWaiting } from '../../calendar/seating.ts';
import { distinct } from '../../catalog/values.ts';
import type { Database } from '../../database/connect.ts';
import { studios } from '../../database/schema/studios.ts';
import { lockStudio } from '../../workplaces/lock.ts';

/** Saves only the preferences that were sent, because several requests may run at once, each for different ones. */
export async function savePreferences(
  db: Database,
  studioId: string,
  { notificationsOff: off, from, ...switches }: StudioPreferencesPatch,
): Promise<void> {
  await db.transaction(async (tx) => {
    const stored = await lockStudio(tx, studioId);
    const notificationsOff = off && changedList(stored.notificationsOff, off, from?.notificationsOff);
    const changes = {
      ...switches,
      ...(notificationsOff && { notificationsOff: distinct(notificationsOff) }),
    };
    if (Object.keys(changes).length) await tx.update(studios).set(changes).where(eq(studios.id, studioId));
  });
  if (switches.stationsEnabled) await seatWaiting(db, studioId);
}
