import { and, eq, ne, or, sql } from 'drizzle-orm';
import type { Instant } from '../../contract/shared.ts';
import type { Database } from '../database/connect.ts';
import { studioGuests, studioMembers, studios } from '../database/schema/studios.ts';
import { belongsTo, tattoosHere } from './members.ts';

/** The studio in which somebody tattoos that day. Null when it is none, or one of several. */
export async function studioOn(db: Database, userId: string, startsAt: Instant): Promise<string | null> {
  const isStaying = sql`EXISTS (
    SELECT FROM ${studioGuests}
    WHERE ${studioGuests.memberId} = ${studioMembers.id}
      AND ${startsAt} BETWEEN ${studioGuests.startsAt} AND ${studioGuests.endsAt})`;
  const found = await db
    .select({ id: studios.id })
    .from(studioMembers)
    .innerJoin(studios, eq(studios.id, studioMembers.studioId))
    .where(and(belongsTo(userId), tattoosHere, or(ne(studioMembers.role, 'GUEST'), isStaying)));
  return found.length === 1 ? found[0].id : null;
}
