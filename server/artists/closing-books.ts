import { and, eq, inArray } from 'drizzle-orm';
import { firstFree } from '../calendar/availability.ts';
import { DAY, fromNow } from '../clock.ts';
import type { Database } from '../database/connect.ts';
import { artists, artistSettings } from '../database/schema/artists.ts';
import { submissions } from '../database/schema/projects.ts';
import { enqueueMail } from '../outbox/enqueue.ts';

/** The requests that still wait for a date: these fill an artist's books. */
const OPEN = ['NEW', 'INFO_REQUESTED', 'QUOTED'] as const;

/** Closes open books for the artist, who is told why. */
async function closeBooks(tx: Database, artistId: string, reason: 'LIMIT' | 'FULL'): Promise<void> {
  const [closed] = await tx
    .update(artistSettings)
    .set({ booksOpen: false, booksClosedAt: fromNow(), booksClosedBy: reason })
    .from(artists)
    .where(
      and(
        eq(artistSettings.artistId, artistId),
        eq(artistSettings.booksOpen, true),
        eq(artists.id, artistId),
      ),
    )
    .returning({ userId: artists.userId });
  if (closed) await enqueueMail(tx, { template: 'books-closed', to: closed, data: { reason } });
}

/** Closes the books that have as many open requests as the artist wants. */
export async function closeBooksAtLimit(tx: Database, artistId: string): Promise<void> {
  const [books] = await tx
    .select({ limit: artistSettings.requestLimit })
    .from(artistSettings)
    .where(
      and(
        eq(artistSettings.artistId, artistId),
        eq(artistSettings.closeAtLimit, true),
        eq(artistSettings.booksOpen, true),
      ),
    )
    // Two requests that arrive at once are counted one after the other.
    .for('update');
  if (!books?.limit) return;
  const open = and(eq(submissions.artistId, artistId), inArray(submissions.state, [...OPEN]));
  if ((await tx.$count(submissions, open)) >= books.limit) await closeBooks(tx, artistId, 'LIMIT');
}

/** Whether no hour is left in the artist's calendar within so many days. */
export async function isCalendarFull(db: Database, userId: string, days: number): Promise<boolean> {
  const next = (await firstFree(db, [userId], 60)).get(userId);
  return !next || next > fromNow(days * DAY);
}

/** Closes the books of an artist who wants that once the calendar is full. */
export async function closeBooksWhenFull(tx: Database, artistId: string): Promise<void> {
  const [artist] = await tx
    .select({ userId: artists.userId, days: artistSettings.autoCloseHorizonDays })
    .from(artistSettings)
    .innerJoin(artists, eq(artists.id, artistSettings.artistId))
    .where(
      and(
        eq(artistSettings.artistId, artistId),
        eq(artistSettings.booksOpen, true),
        eq(artistSettings.autoCloseWhenFull, true),
      ),
    );
  if (artist && (await isCalendarFull(tx, artist.userId, artist.days)))
    await closeBooks(tx, artistId, 'FULL');
}

/** The same for everybody: calendars also fill up by themselves, as the days go by. */
export async function closeAllFullBooks(db: Database): Promise<void> {
  const wanted = await db
    .select({ id: artistSettings.artistId })
    .from(artistSettings)
    .where(and(eq(artistSettings.booksOpen, true), eq(artistSettings.autoCloseWhenFull, true)));
  for (const { id } of wanted) await db.transaction((tx) => closeBooksWhenFull(tx, id));
}
