import { eq } from 'drizzle-orm';
import type { ClientNotificationKind, NotificationSettings } from '../../contract/account.ts';
import { CLIENT_NOTIFICATION_KINDS } from '../../src/app/domain/notification-kinds.ts';
import type { Database } from '../database/connect.ts';
import { users } from '../database/schema/accounts.ts';

export async function notificationSettings(db: Database, userId: string): Promise<NotificationSettings> {
  const [{ off }] = await db.select({ off: users.notificationsOff }).from(users).where(eq(users.id, userId));
  return settingsWithout(off);
}

/** Switches exactly these kinds off and all others on. */
export async function switchOff(
  db: Database,
  userId: string,
  kinds: readonly ClientNotificationKind[],
): Promise<NotificationSettings> {
  const off = CLIENT_NOTIFICATION_KINDS.filter((kind) => kinds.includes(kind));
  await db.update(users).set({ notificationsOff: off }).where(eq(users.id, userId));
  return settingsWithout(off);
}

function settingsWithout(off: readonly ClientNotificationKind[]): NotificationSettings {
  const items = CLIENT_NOTIFICATION_KINDS.map((key) => ({ key, on: !off.includes(key) }));
  return { items, on: items.filter(({ on }) => on).length, total: items.length };
}
