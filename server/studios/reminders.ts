import { and, eq, gt, isNull, lte, sql } from 'drizzle-orm';
import { DAY, fromNow, HOUR } from '../clock.ts';
import type { Database } from '../database/connect.ts';
import { projects, studioRequests } from '../database/schema/projects.ts';
import { stations, studioGuests, studios } from '../database/schema/studios.ts';
import { WAS_TAKEN } from './desk.ts';
import { tellStudio } from './notices.ts';

/** Tells the desk of what has lain there for a day. After another one a server that stood still lets it rest. */
export async function remindOfUnassigned(db: Database): Promise<void> {
  const { id, state, receivedAt, remindedAt } = studioRequests;
  const waiting = await db
    .select({ id, project: projects, studio: { id: studios.id, name: studios.name }, returned: WAS_TAKEN })
    .from(studioRequests)
    .innerJoin(projects, eq(projects.id, studioRequests.projectId))
    .innerJoin(studios, eq(studios.id, studioRequests.studioId))
    .where(
      and(
        eq(state, 'UNASSIGNED'),
        isNull(remindedAt),
        lte(receivedAt, fromNow(-DAY)),
        gt(receivedAt, fromNow(-2 * DAY)),
      ),
    );
  for (const { id, project, studio, returned } of waiting) {
    const { zoneSlugs, styleSlugs, sizeCm } = project;
    await tellStudio(db, studio.id, 'REQUEST_UNASSIGNED_24H', {
      template: 'studio-unassigned',
      data: { studioId: studio.id, studio: studio.name, zoneSlugs, styleSlugs, sizeCm, returned },
      dedupeKey: `unassigned:${id}`,
    });
    await db.update(studioRequests).set({ remindedAt: fromNow() }).where(eq(studioRequests.id, id));
  }
}

/** A stay begins at midnight, when nobody wants to read of it: the studio hears of it at nine in the morning. */
const GUEST_NOTICE = 3 * DAY - 9 * HOUR;

/** Tells a studio three days before a guest comes, and again when the guest comes on another day instead. */
export async function remindOfGuests(db: Database): Promise<void> {
  const { id, name, startsAt, endsAt, stationId } = studioGuests;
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
    .where(and(studios.guestManagement, gt(startsAt, sql`now()`), lte(startsAt, fromNow(GUEST_NOTICE))));
  for (const { id, notice } of coming) {
    await tellStudio(db, notice.studioId, 'GUEST_ARRIVING', {
      template: 'guest-arriving',
      data: notice,
      dedupeKey: `guest:${id}:${notice.startsAt}`,
    });
  }
}
