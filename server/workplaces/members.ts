/** SQL conditions and columns for queries about studios and their members. */
import { and, eq, inArray, isNotNull, isNull, ne, or, sql, type SQL } from 'drizzle-orm';
import { artists } from '../database/schema/artists.ts';
import { studioGuests, studioMembers, studios } from '../database/schema/studios.ts';

/** A closed studio counts as deleted. */
export const isOpenStudio = isNull(studios.closedAt);

export const isPublicStudio = and(isOpenStudio, studios.published);

/** Excludes members who have only been invited. */
export const isActiveMember = eq(studioMembers.status, 'ACTIVE');

/** The studios to which a user belongs. For queries that join `studioMembers` with `studios`. */
export const belongsTo = (userId: unknown): SQL | undefined =>
  and(sql`${studioMembers.userId} = ${userId}`, isActiveMember, isOpenStudio);

/**
 * Members who tattoo in the studio: artists, guests, and owners or managers with a finished artist profile. Some owners
 * sign up as an artist only to open a studio, and never finish theirs.
 */
export const tattoosHere = or(
  inArray(studioMembers.role, ['ARTIST', 'GUEST']),
  and(
    inArray(studioMembers.role, ['OWNER', 'MANAGER']),
    sql`EXISTS (SELECT FROM ${artists} WHERE ${artists.userId} = ${studioMembers.userId} AND ${artists.onboarded})`,
  ),
);

/**
 * Members to whom the desk can assign requests. Guests need a stay that isn't over, and an artist page, which
 * lists their requests. For queries that left-join `artists`.
 */
export const takesRequests = and(
  isActiveMember,
  tattoosHere,
  or(
    ne(studioMembers.role, 'GUEST'),
    and(
      isNotNull(artists.id),
      sql`EXISTS (SELECT FROM ${studioGuests}
        WHERE ${studioGuests.memberId} = ${studioMembers.id} AND ${studioGuests.endsAt} > now())`,
    ),
  ),
);

/** The name on the member's artist page, if any. For queries that left-join `artists`. */
export const memberName = sql<string>`coalesce(${artists.displayName}, ${studioMembers.name})`;

/** The member's styles, main ones first. For queries that left-join `artists`. */
export const memberStyles = sql<
  string[]
>`coalesce(${artists.styleSlugs} || ${artists.secondaryStyleSlugs}, '{}')`;
