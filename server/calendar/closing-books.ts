import { and, eq, sql } from 'drizzle-orm';
import type { Database } from '../database/connect.ts';
import { artists, artistSettings } from '../database/schema/artists.ts';
import { enqueueMail } from '../outbox/enqueue.ts';
import { isCalendarFull } from './availability.ts';

/** The `cause` of emails to drop once the artist opens or closes their books by hand. */
export const booksCause = (artistId: string) => `books ${artistId}`;

/** Closes an artist's open books, and emails the artist the reason. */
export async function closeBooks(tx: Database, artistId: string, reason: 'LIMIT' | 'FULL'): Promise<void> {
  const { booksClosedAt, booksOpenedAt } = artistSettings;
  // If followers haven't been notified of the last opening yet, keep the previous closing time. Otherwise,
  // reopening the books at once would count as correcting a mistake, and followers would never be notified.
  const closedAt = sql`CASE WHEN coalesce(${booksOpenedAt}, '-infinity') < ${booksClosedAt}
    THEN ${booksClosedAt} ELSE now() END`;
  const [closed] = await tx
    .update(artistSettings)
    .set({ booksOpen: false, booksClosedAt: closedAt, booksClosedBy: reason })
    .from(artists)
    .where(
      and(
        eq(artistSettings.artistId, artistId),
        eq(artistSettings.booksOpen, true),
        eq(artists.id, artistId),
      ),
    )
    .returning({ userId: artists.userId });
  const cause = booksCause(artistId);
  if (closed) await enqueueMail(tx, { template: 'books-closed', to: closed, cause, data: { reason } });
}

const closesWhenFull = and(artistSettings.booksOpen, artistSettings.autoCloseWhenFull);

/** Closes an artist's books if the calendar is full and the artist wants that. */
export async function closeBooksWhenFull(tx: Database, personId: string): Promise<void> {
  const [artist] = await tx
    .select({ id: artists.id, days: artistSettings.autoCloseHorizonDays })
    .from(artistSettings)
    .innerJoin(artists, eq(artists.id, artistSettings.artistId))
    .where(and(eq(artists.userId, personId), closesWhenFull));
  if (artist && (await isCalendarFull(tx, personId, artist.days))) await closeBooks(tx, artist.id, 'FULL');
}

/** Runs `closeBooksWhenFull` for all artists who want that, because calendars also fill up as the days go by. */
export async function closeAllFullBooks(db: Database): Promise<void> {
  const wanted = await db
    .select({ userId: artists.userId })
    .from(artistSettings)
    .innerJoin(artists, eq(artists.id, artistSettings.artistId))
    .where(closesWhenFull);
  for (const { userId } of wanted) await db.transaction((tx) => closeBooksWhenFull(tx, userId));
}
