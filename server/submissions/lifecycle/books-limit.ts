import { and, eq } from 'drizzle-orm';
import { booksCause, closeBooks } from '../../calendar/closing-books.ts';
import type { Database } from '../../database/connect.ts';
import { artistSettings } from '../../database/schema/artists.ts';
import { submissions } from '../../database/schema/projects.ts';
import { enqueueMail } from '../../outbox/enqueue.ts';
import type { Owner } from '../locked-submission.ts';
import { isOpenRequest } from '../stages.ts';

/** Closes the artist's books if the limit of open requests is reached. */
export async function closeBooksAtLimit(tx: Database, artistId: string): Promise<void> {
  const books = await countAgainstLimit(tx, artistId);
  if (books?.closes && books.open >= books.limit) await closeBooks(tx, artistId, 'LIMIT');
}

/** Closes the artist's books if a new request reaches the limit, or notifies artists who keep them open. */
export async function countNewRequest(tx: Database, artist: Owner): Promise<void> {
  const books = await countAgainstLimit(tx, artist.id);
  if (!books) return;
  const { open, limit, closes } = books;
  if (closes && open >= limit) await closeBooks(tx, artist.id, 'LIMIT');
  else if (open === limit) {
    const [to, cause] = [{ userId: artist.userId }, booksCause(artist.id)];
    await enqueueMail(tx, { template: 'books-limit', to, cause, data: { limit } });
  }
}

/** Counts the open requests. Null if the artist has no limit or the books are already closed. */
async function countAgainstLimit(tx: Database, artistId: string) {
  const [books] = await tx
    .select({ limit: artistSettings.requestLimit, closes: artistSettings.closeAtLimit })
    .from(artistSettings)
    .where(and(eq(artistSettings.artistId, artistId), eq(artistSettings.booksOpen, true)))
    // Lock the row, so that concurrent requests are counted one after the other.
    .for('update');
  if (!books?.limit) return null;
  const open = and(eq(submissions.artistId, artistId), isOpenRequest);
  return { limit: books.limit, closes: books.closes, open: await tx.$count(submissions, open) };
}
