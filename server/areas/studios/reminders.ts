import { and, eq, gt, isNull, lte, sql } from 'drizzle-orm';
import { DAY, fromNow } from '../../base/clock.ts';
import type { Database } from '../../database/connect.ts';
import { projects, studioRequests } from '../../database/schema/projects.ts';
import { stations, studioGuests, studios } from '../../database/schema/studios.ts';
import { tellStudio } from '../../outbox/studio-notices.ts';
import { IS_BACK } from './desk.ts';
import { arrivalCause, GUEST_NOTICE_DAYS, isAboutToCome } from './guests.ts';

/** Tells the desk of what has lain there for a day. After another one a server that stood still lets it rest. */
export async function remindOfUnassigned(db: Database): Promise<void> {
  const { id, state, unassignedSince, remindedAt } = studioRequests;
  const waiting = await db
    .select({
      id,
      unassignedSince,
      project: projects,
      studio: { id: studios.id, name: studios.name },
      returned: IS_BACK,
    })
    .from(studioRequests)
    .innerJoin(projects, eq(projects.id, studioRequests.projectId))
    .innerJoin(studios, eq(studios.id, studioRequests.studioId))
    .where(
      and(
        eq(state, 'UNASSIGNED'),
        isNull(remindedAt),
        lte(unassignedSince, fromNow(-DAY)),
        gt(unassignedSince, fromNow(-2 * DAY)),
      ),
    );
  for (const { id, unassignedSince, project, studio, returned } of waiting) {
    const { zoneSlugs, styleSlugs, sizeCm } = project;
    await tellStudio(db, studio.id, 'REQUEST_UNASSIGNED_24H', {
      template: 'studio-unassigned',
      data: { studioId: studio.id, studio: studio.name, zoneSlugs, styleSlugs, sizeCm, returned },
      dedupeKey: `unassigned:${id}:${unassignedSince}`,
    });
    await db.update(studioRequests).set({ remindedAt: fromNow() }).where(eq(studioRequests.id, id));
  }
}

/**
 * Tells a studio some days before a guest comes, and again when the guest comes on another day instead. Whom it has
 * written down later than that it knows of.
 */
export async function remindOfGuests(db: Database): Promise<void> {
  const { id, name, startsAt, endsAt, stationId, createdAt } = studioGuests;
  const coming = await db
    .select({
      id,
      notice: {
        studioId: studios.id,
        studio: studios.name,
        guest: name,
        startsAt,
        endsAt,
        zone: studios.timezone,
        station: stations.name,
      },
    })
    .from(studioGuests)
    .innerJoin(studios, eq(studios.id, studioGuests.studioId))
    .leftJoin(stations, eq(stations.id, stationId))
    .where(
      and(
        studios.guestManagement,
        isAboutToCome(),
        sql`${startsAt} > ${createdAt} + make_interval(days => ${GUEST_NOTICE_DAYS})`,
      ),
    );
  for (const { id, notice } of coming) {
    await tellStudio(db, notice.studioId, 'GUEST_ARRIVING', {
      template: 'guest-arriving',
      data: notice,
      cause: arrivalCause(id),
      dedupeKey: `guest:${id}:${notice.startsAt}`,
    });
  }
}
