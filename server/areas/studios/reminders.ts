import { and, eq, gt, isNull, lt, lte, or, sql } from 'drizzle-orm';
import { DAY, isoNow } from '../../base/clock.ts';
import type { Database } from '../../database/connect.ts';
import { isAnyOf } from '../../database/is-any-of.ts';
import { studioRequests } from '../../database/schema/projects.ts';
import { stations, studioGuests, studios } from '../../database/schema/studios.ts';
import { forDesk, tellStudio } from '../../outbox/studio-notices.ts';
import { WAITS_SINCE } from '../../submissions/waiting-clients.ts';
import { readUnanswered, readUnassigned } from './requests/waiting-requests.ts';
import { arrivalCause, GUEST_NOTICE_DAYS, HAS_ACCEPTED, isAboutToCome } from './team/guests.ts';

/**
 * Reminds desks of requests that have had no artist for a day: unassigned ones, and those that their artist
 * has declined. Skips those older than two days, so that no late reminders go out after the server was down.
 */
export async function remindOfUnassigned(db: Database): Promise<void> {
  const { unassignedSince, remindedAt } = studioRequests;
  const waiting = await readUnassigned(
    db,
    and(isNull(remindedAt), lte(unassignedSince, isoNow(-DAY)), gt(unassignedSince, isoNow(-2 * DAY))),
  );
  for (const { id, unassignedSince, declinedAt, project, studio, returned } of waiting) {
    const deskRequestId = declinedAt ? id : undefined;
    await tellStudio(db, studio.id, 'REQUEST_UNASSIGNED_24H', {
      template: 'studio-unassigned',
      data: { ...forDesk(studio, project), deskRequestId, returned },
      dedupeKey: `unassigned:${id}:${unassignedSince}`,
    });
    await db.update(studioRequests).set({ remindedAt: isoNow() }).where(eq(studioRequests.id, id));
  }
}

/** Reminds desks of assigned requests that have become overdue, with one email for each artist. */
export async function remindOfUnanswered(db: Database): Promise<void> {
  const { id, remindedAt } = studioRequests;
  const unanswered = await readUnanswered(db, or(isNull(remindedAt), lt(remindedAt, WAITS_SINCE)));
  const ofArtists = Map.groupBy(unanswered, ({ studio, artist }) => `${studio.id} ${artist.id}`);
  for (const requests of ofArtists.values()) {
    const [{ id: deskRequestId, since, project, artist, studio }, ...rest] = requests;
    const others = rest.map((request) => ({ ...request.project, since: request.since }));
    const notice = {
      template: 'studio-unanswered',
      data: { ...forDesk(studio, project), deskRequestId, artist: artist.name, since, others },
      dedupeKey: `unanswered:${deskRequestId}:${since}`,
    } as const;
    await tellStudio(db, studio.id, 'REQUEST_UNASSIGNED_24H', notice, artist.userId);
    const ids = requests.map((request) => request.id);
    await db.update(studioRequests).set({ remindedAt: isoNow() }).where(isAnyOf(id, ids));
  }
}

/**
 * Notifies studios some days before a guest arrives, and again if the guest's first day changes or the guest accepts
 * the stay later. Skips guests who were added at such short notice that the studio knows about them.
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
        accepted: HAS_ACCEPTED,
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
      dedupeKey: `guest:${id}:${notice.startsAt}${notice.accepted ? '' : ':asked'}`,
    });
  }
}
