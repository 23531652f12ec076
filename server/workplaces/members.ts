/** Which studios and members count, and for what. */
import { and, eq, inArray, isNull, or, sql, type SQL } from 'drizzle-orm';
import { artists } from '../database/schema/artists.ts';
import { studioMembers, studios } from '../database/schema/studios.ts';

/** A studio that was closed is gone for everybody. */
export const isOpenStudio = isNull(studios.closedAt);

/** It has a page that everybody sees. */
export const isPublicStudio = and(isOpenStudio, studios.published);

/** Has come, and wasn't only invited. */
export const isActiveMember = eq(studioMembers.status, 'ACTIVE');

/** For queries that join the members with their studios: where somebody belongs. */
export const belongsTo = (userId: unknown): SQL | undefined =>
  and(sql`${studioMembers.userId} = ${userId}`, isActiveMember, isOpenStudio);

/** For queries that join artists: those who are in this studio's team. */
export const isInTeam = (studioId: string) => sql`EXISTS (SELECT FROM ${studioMembers}
  WHERE ${studioMembers.studioId} = ${studioId} AND ${studioMembers.userId} = ${artists.userId})`;

/** Owners and managers may tattoo, too; whoever is at the desk does nothing else here. */
export const tattoosHere = or(
  inArray(studioMembers.role, ['ARTIST', 'GUEST']),
  and(
    inArray(studioMembers.role, ['OWNER', 'MANAGER']),
    sql`EXISTS (SELECT FROM ${artists} WHERE ${artists.userId} = ${studioMembers.userId})`,
  ),
);

/** For queries that join the members with their artists, from the left: who has a page is called as there. */
export const memberName = sql<string>`coalesce(${artists.displayName}, ${studioMembers.name})`;

/** For the same queries: what they tattoo, first what they are known for. */
export const memberStyles = sql<
  string[]
>`coalesce(${artists.styleSlugs} || ${artists.secondaryStyleSlugs}, '{}')`;
