import { eq } from 'drizzle-orm';
import {
  ClientNotificationKind,
  type NotificationSettings,
  type NotificationSettingsBody,
} from '../../../contract/account.ts';
import { changedList } from '../../base/changes.ts';
import type { Database } from '../../database/connect.ts';
import { users } from '../../database/schema/accounts.ts';

export async function notificationSettings(db: Database, userId: string): Promise<NotificationSettings> {
  const [{ off }] = await db.select({ off: users.notificationsOff }).from(users).where(eq(users.id, userId));
  return settingsWithout(off);
}

/**
 * Stores which kinds of notification are off. With `from`, applies only the difference between the two lists, so that
 * changes from other devices are kept.
 */
export async function saveSwitchedOff(
  db: Database,
  userId: string,
  { off: wanted, from }: NotificationSettingsBody,
): Promise<NotificationSettings> {
  return db.transaction(async (tx) => {
    const person = eq(users.id, userId);
    const [stored] = await tx
      .select({ off: users.notificationsOff })
      .from(users)
      .where(person)
      .for('no key update');
    const kinds = changedList(stored.off, wanted, from?.off);
    const off = ClientNotificationKind.enum.filter((kind) => kinds.includes(kind));
    await tx.update(users).set({ notificationsOff: off }).where(person);
    return settingsWithout(off);
  });
}

function settingsWithout(off: readonly ClientNotificationKind[]): NotificationSettings {
  const items = ClientNotificationKind.enum.map((key) => ({ key, on: !off.includes(key) }));
  return { items, on: items.filter(({ on }) => on).length, total: items.length };
}
