import { and, eq, getTableColumns, type SQL } from 'drizzle-orm';
import type { TeamMember } from '../../../../contract/studio-team.ts';
import { BOOKS, booksStatus } from '../../../artists/books.ts';
import { isPast } from '../../../base/clock.ts';
import { stylesOf } from '../../../catalog/values.ts';
import type { Database } from '../../../database/connect.ts';
import { artists, artistSettings } from '../../../database/schema/artists.ts';
import { studioMembers } from '../../../database/schema/studios.ts';
import { publicImageUrl } from '../../../media/images.ts';

/** The studio's only active owner, who can't leave or lose the role. Null if there are several. */
export function lastOwnerOf<Person extends Pick<TeamMember, 'role' | 'status'>>(
  team: readonly Person[],
): Person | null {
  const owners = team.filter(({ role, status }) => role === 'OWNER' && status === 'ACTIVE');
  return owners.length === 1 ? owners[0] : null;
}

/** Whether this person is the studio's only active member. */
export const isAlone = <Person extends Pick<TeamMember, 'status'>>(person: Person, team: readonly Person[]) =>
  team.every((other) => (other.status === 'ACTIVE') === (other === person));

/** Returns the studio's members in the order in which they joined, including invited people. */
export async function readTeam(db: Database, studioId: string, where?: SQL): Promise<TeamMember[]> {
  const rows = await db
    .select({ member: getTableColumns(studioMembers), artist: getTableColumns(artists), books: BOOKS })
    .from(studioMembers)
    .leftJoin(artists, eq(artists.userId, studioMembers.userId))
    .leftJoin(artistSettings, eq(artistSettings.artistId, artists.id))
    .where(and(eq(studioMembers.studioId, studioId), where))
    .orderBy(studioMembers.joinedAt, studioMembers.invitedAt, studioMembers.name);
  return rows.map(({ member: { id, name, role, status, inviteExpiresAt, email, title }, artist, books }) => ({
    id,
    role,
    status,
    inviteExpired: status === 'INVITED' && (!inviteExpiresAt || isPast(inviteExpiresAt)),
    email,
    title,
    name: artist?.displayName ?? name,
    styles: artist ? stylesOf([...artist.styleSlugs, ...artist.secondaryStyleSlugs]) : [],
    city: artist?.city ?? null,
    photoUrl: publicImageUrl(artist?.logoUrl ?? null),
    avatarUrl: null,
    // Don't link to an unpublished page.
    artistSlug: artist?.published ? artist.slug : null,
    booksStatus: books && booksStatus(books),
  }));
}
