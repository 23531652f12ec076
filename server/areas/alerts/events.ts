import { and, desc, eq, lt } from 'drizzle-orm';
import type { AlertEvent, AlertEventPage, AlertEventsQuery } from '../../../contract/discovery.ts';
import type { Database } from '../../database/connect.ts';
import { alertEvents } from '../../database/schema/alerts.ts';
import { artists } from '../../database/schema/artists.ts';

/** The account's past alerts, newest first. */
export async function listEvents(
  db: Database,
  userId: string,
  { limit = 30, before }: AlertEventsQuery,
): Promise<AlertEventPage> {
  const rows = await db
    .select({ event: alertEvents, artist: { slug: artists.slug, displayName: artists.displayName } })
    .from(alertEvents)
    .leftJoin(artists, eq(artists.id, alertEvents.artistId))
    .where(and(eq(alertEvents.userId, userId), before ? lt(alertEvents.occurredAt, before) : undefined))
    .orderBy(desc(alertEvents.occurredAt))
    .limit(limit + 1);
  const items = rows.slice(0, limit).map(({ event, artist }): AlertEvent => {
    const { id, kind, occurredAt, targetKind, targetSlug, data } = event;
    const target = targetKind ? { kind: targetKind, slug: targetSlug } : null;
    return { id, kind, occurredAt, artist, target, data };
  });
  return { items, hasMore: rows.length > limit };
}
