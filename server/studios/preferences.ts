import { eq } from 'drizzle-orm';
import type { StudioPreferencesPatch } from '../../contract/studios.ts';
import { distinct } from '../catalog/values.ts';
import type { Database } from '../database/connect.ts';
import { studios } from '../database/schema/studios.ts';

/** Several of these run at once, each with switches of its own: only what was sent is written. */
export async function savePreferences(
  db: Database,
  studioId: string,
  { notificationsOff, ...switches }: StudioPreferencesPatch,
): Promise<void> {
  const changes = { ...switches, ...(notificationsOff && { notificationsOff: distinct(notificationsOff) }) };
  if (!Object.keys(changes).length) return;
  await db.update(studios).set(changes).where(eq(studios.id, studioId));
}
