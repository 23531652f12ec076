import { and, eq, isNull, ne } from 'drizzle-orm';
import { alias } from 'drizzle-orm/pg-core';
import type { Database } from '../database/connect.ts';
import { artists } from '../database/schema/artists.ts';
import { studioMembers, studios } from '../database/schema/studios.ts';

interface ColleagueRow {
  readonly artistId: string;
  readonly userId: string;
  readonly name: string;
}

/** The other artists of the studios that somebody works in, by their names. */
export function colleaguesOf(db: Database, userId: string): Promise<ColleagueRow[]> {
  const own = alias(studioMembers, 'own');
  return db
    .selectDistinct({ artistId: artists.id, userId: artists.userId, name: artists.displayName })
    .from(own)
    .innerJoin(studios, and(eq(studios.id, own.studioId), isNull(studios.closedAt)))
    .innerJoin(studioMembers, and(eq(studioMembers.studioId, studios.id), eq(studioMembers.status, 'ACTIVE')))
    .innerJoin(artists, eq(artists.userId, studioMembers.userId))
    .where(and(eq(own.userId, userId), eq(own.status, 'ACTIVE'), ne(artists.userId, userId)))
    .orderBy(artists.displayName, artists.id);
}
