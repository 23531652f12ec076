import { and, eq, gt, sql, type SQLWrapper } from 'drizzle-orm';
import type { StudioInvitation, StudioMembership } from '../../contract/studios.ts';
import type { Database } from '../database/connect.ts';
import { studioGuests, studioMembers, studios } from '../database/schema/studios.ts';
import { publicImageUrl } from '../media/images.ts';
import { belongsTo, isOpenStudio } from './members.ts';
import { PERMISSIONS } from './permissions.ts';

export type MembershipRow = Omit<StudioMembership, 'permissions'>;

/**
 * Subquery for the user's studios, as a JSON array. Part of the query that identifies the caller of every request:
 * most users have no studio, so a separate query would be wasted.
 */
export const membershipsOf = (userId: SQLWrapper) => sql<MembershipRow[]>`(
  SELECT coalesce(json_agg(json_build_object(
    'id', ${studios.id}, 'name', ${studios.name}, 'slug', ${studios.slug}, 'city', ${studios.city},
    'logoUrl', ${studios.logoUrl}, 'coverUrl', ${studios.coverUrl}, 'published', ${studios.published},
    'role', ${studioMembers.role}, 'memberId', ${studioMembers.id}, 'myStay', ${nextStay}
  ) ORDER BY ${studios.name}, ${studios.id}), '[]')
  FROM ${studioMembers} JOIN ${studios} ON ${studios.id} = ${studioMembers.studioId}
  WHERE ${belongsTo(userId)}
)`;

/** The guest's current or next stay. */
const nextStay = sql`(
  SELECT json_build_object(
    'startsAt', to_char(${studioGuests.startsAt} AT TIME ZONE ${studios.timezone}, 'YYYY-MM-DD'),
    'endsAt', to_char(${studioGuests.endsAt} AT TIME ZONE ${studios.timezone}, 'YYYY-MM-DD'))
  FROM ${studioGuests}
  WHERE ${studioMembers.role} = 'GUEST' AND ${studioGuests.studioId} = ${studios.id}
    AND ${studioGuests.memberId} = ${studioMembers.id} AND ${studioGuests.endsAt} >= now()
  ORDER BY ${studioGuests.startsAt} LIMIT 1
)`;

export function studioMembership(row: MembershipRow): StudioMembership {
  return {
    ...row,
    logoUrl: publicImageUrl(row.logoUrl),
    coverUrl: publicImageUrl(row.coverUrl),
    permissions: PERMISSIONS[row.role],
  };
}

/** Returns the pending invitations for an email address. Only pass an address that the user has verified. */
export function openInvitations(db: Database, email: string): Promise<StudioInvitation[]> {
  return db
    .select({ id: studioMembers.id, studioName: studios.name, role: studioMembers.role })
    .from(studioMembers)
    .innerJoin(studios, eq(studios.id, studioMembers.studioId))
    .where(
      and(
        eq(studioMembers.email, email),
        eq(studioMembers.status, 'INVITED'),
        gt(studioMembers.inviteExpiresAt, sql`now()`),
        isOpenStudio,
      ),
    )
    .orderBy(studioMembers.invitedAt);
}
