import { and, eq, inArray } from 'drizzle-orm';
import type { StudioNotificationKind, StudioPermissions } from '../../contract/studios.ts';
import type { Database } from '../database/connect.ts';
import type { projects } from '../database/schema/projects.ts';
import { studioMembers, studios } from '../database/schema/studios.ts';
import { isActiveMember, isOpenStudio } from '../workplaces/members.ts';
import { rolesWith } from '../workplaces/permissions.ts';
import { enqueueMail, type Mail } from './enqueue.ts';
import type { TemplateName } from './templates.ts';

/** The permission that a member needs to be notified. */
const CONCERNED: Readonly<
  Record<Exclude<StudioNotificationKind, 'ARTIST_ASSIGNED'>, keyof StudioPermissions>
> = {
  NEW_REQUEST: 'requests',
  REQUEST_UNASSIGNED_24H: 'requests',
  CALENDAR_CONFLICT: 'calendar',
  STATION_CONFLICT: 'calendar',
  GUEST_ARRIVING: 'guests',
};

/** Template data about a request at a studio's desk. */
export const forDesk = (
  studio: { readonly id: string; readonly name: string },
  {
    zoneSlugs,
    styleSlugs,
    sizeCm,
  }: Pick<typeof projects.$inferSelect, 'zoneSlugs' | 'styleSlugs' | 'sizeCm'>,
) => ({ studioId: studio.id, studio: studio.name, zoneSlugs, styleSlugs, sizeCm });

/**
 * Notifies the members of a studio who can act on the news, unless the studio has switched such notices off. Skips the
 * user `except`, who knows already.
 */
export async function tellStudio<Name extends TemplateName>(
  tx: Database,
  studioId: string,
  kind: keyof typeof CONCERNED,
  notice: Omit<Mail<Name>, 'to'>,
  except?: string,
): Promise<void> {
  if (await wantsNotice(tx, studioId, kind)) await tellMembers(tx, studioId, CONCERNED[kind], notice, except);
}

/** Notifies the members with this permission. Studios can't switch such notices off. */
export async function tellMembers<Name extends TemplateName>(
  tx: Database,
  studioId: string,
  permission: keyof StudioPermissions,
  notice: Omit<Mail<Name>, 'to'>,
  except?: string,
): Promise<void> {
  for (const userId of await membersWith(tx, studioId, permission, except)) {
    const dedupeKey = notice.dedupeKey && `${notice.dedupeKey}:${userId}`;
    await enqueueMail(tx, { ...notice, dedupeKey, to: { userId } });
  }
}

/** Returns the user ids of the members with this permission, without `except`. */
export async function membersWith(
  db: Database,
  studioId: string,
  permission: keyof StudioPermissions,
  except?: string,
): Promise<string[]> {
  const members = await db
    .select({ userId: studioMembers.userId })
    .from(studioMembers)
    .where(
      and(
        eq(studioMembers.studioId, studioId),
        isActiveMember,
        inArray(studioMembers.role, rolesWith(permission)),
      ),
    );
  return members.flatMap(({ userId }) => (userId && userId !== except ? userId : []));
}

export async function wantsNotice(
  tx: Database,
  studioId: string,
  kind: StudioNotificationKind,
): Promise<boolean> {
  const [studio] = await tx
    .select({ off: studios.notificationsOff })
    .from(studios)
    .where(and(eq(studios.id, studioId), isOpenStudio));
  return studio !== undefined && !studio.off.includes(kind);
}
