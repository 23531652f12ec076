import { and, eq, getTableColumns, inArray, sql } from 'drizzle-orm';
import type { PublicStudio } from '../../../contract/directory.ts';
import type { ArtistBadge } from '../../../contract/discovery.ts';
import { artistBadge, BADGE } from '../../artists/cards.ts';
import { isPast } from '../../base/clock.ts';
import { HttpError } from '../../base/errors.ts';
import type { Database } from '../../database/connect.ts';
import { artists, artistSettings } from '../../database/schema/artists.ts';
import { stations, studioGuests, studioMembers, studios } from '../../database/schema/studios.ts';
import { publicImageUrl } from '../../media/images.ts';
import { isActiveMember, isPublicStudio, tattoosHere } from '../../workplaces/members.ts';
import { readOpeningHours } from '../studios/profile/opening-hours.ts';
import { readPhotos } from '../studios/profile/photos.ts';
import { isAnnounced } from '../studios/team/guests.ts';

export async function studioPage(db: Database, slug: string): Promise<PublicStudio> {
  const [studio] = await db
    .select()
    .from(studios)
    .where(and(eq(studios.slug, slug), isPublicStudio));
  if (!studio) throw new HttpError('NOT_FOUND');
  const { id } = studio;
  const [photos, hours, people, stationsCount] = await Promise.all([
    readPhotos(db, id),
    readOpeningHours(db, id),
    peopleOf(db, id),
    studio.stationsEnabled ? db.$count(stations, and(eq(stations.studioId, id), stations.active)) : null,
  ]);
  return {
    ...studio,
    ...people,
    photos,
    hours,
    stationsCount,
    logoUrl: publicImageUrl(studio.logoUrl),
    coverUrl: publicImageUrl(studio.coverUrl),
  };
}

/** The studio's artists, and its current and upcoming guests. */
async function peopleOf(db: Database, studioId: string): Promise<Pick<PublicStudio, 'team' | 'guests'>> {
  const members = await db
    .select({ ...getTableColumns(studioMembers), tattoos: sql<boolean>`${tattoosHere}` })
    .from(studioMembers)
    .where(and(eq(studioMembers.studioId, studioId), isActiveMember))
    .orderBy(studioMembers.joinedAt, studioMembers.name);
  const stays = await db
    .select()
    .from(studioGuests)
    .where(and(eq(studioGuests.studioId, studioId), isAnnounced))
    .orderBy(studioGuests.startsAt, studioGuests.name);
  const pages = await pagesOf(
    db,
    members.flatMap(({ userId }) => userId ?? []),
  );
  const pageOf = (memberId: string | null) => {
    const { userId = null } = members.find(({ id }) => id === memberId) ?? {};
    return userId ? pages.get(userId) : undefined;
  };

  const team = members.filter(({ role, tattoos }) => tattoos && role !== 'GUEST');
  return {
    team: team.map(({ id, name }) => {
      const page = pageOf(id);
      return {
        memberId: id,
        artistSlug: page?.slug ?? null,
        name: page?.displayName ?? name,
        photoUrl: page?.photoUrl ?? null,
        avatarUrl: null,
        styles: page?.styles ?? [],
        booksStatus: page?.booksStatus ?? null,
      };
    }),
    guests: stays.map(({ memberId, name, city, startsAt, endsAt }) => {
      const page = pageOf(memberId);
      const state = isPast(startsAt) ? 'IN_PROGRESS' : 'UPCOMING';
      return {
        artistSlug: page?.slug ?? null,
        name: page?.displayName ?? name,
        state,
        startsAt,
        endsAt,
        city: city || (page?.city ?? null),
        styles: page?.styles ?? [],
      };
    }),
  };
}

/**
 * Public pages of these accounts, keyed by user id. Null if the page is unpublished, so that none of it is
 * shown.
 */
async function pagesOf(db: Database, userIds: string[]): Promise<Map<string, ArtistBadge | null>> {
  if (!userIds.length) return new Map();
  const rows = await db
    .select({ userId: artists.userId, published: artists.published, badge: BADGE })
    .from(artists)
    .innerJoin(artistSettings, eq(artistSettings.artistId, artists.id))
    .where(inArray(artists.userId, userIds));
  return new Map(rows.map(({ userId, published, badge }) => [userId, published ? artistBadge(badge) : null]));
}
