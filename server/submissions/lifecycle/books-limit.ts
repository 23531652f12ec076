import { and, eq } from 'drizzle-orm';
import { booksCause, closeBooks } from '../../calendar/closing-books.ts';
import type { Database } from '../../database/connect.ts';
import { artistSettings } from '../../database/schema/artists.ts';
import { submissions } from '../../database/schema/projects.ts';
import { enqueueMail } from '../../outbox/enqueue.ts';
import type { Owner } from '../locked-submission.ts';
import { isOpenRequest } from '../stages.ts';

/**
 * Closes the artist's books if the limit of open requests is reached and the artist wants that. Returns the number of
 * open requests and the limit. Null if the artist has no limit or the books are already closed.
 */
export async function closeBooksAtLimit(tx: Database, artistId: string) {
  const [books] = await tx
    .select({ limit: artistSettings.requestLimit, closes: artistSettings.closeAtLimit })
    .from(artistSettings)
    .where(and(eq(artistSettings.artistId, artistId), eq(artistSettings.booksOpen, true)))
    // Lock the row, so that concurrent requests are counted one after the other.
    .for('update');
  if (!books?.limit) return null;
  const { limit, closes } = books;
  const open = await tx.$count(submissions, and(eq(submissions.artistId, artistId), isOpenRequest));
  if (closes && open >= limit) await closeBooks(tx, artistId, 'LIMIT');
  return { open, limit, closes };
}

/** Closes the artist's books if a new request reaches the limit, or notifies artists who keep them open. */
export async function countNewRequest(tx: Database, artist: Owner): Promise<void> {
  const books = await closeBooksAtLimit(tx, artist.id);
  if (!books || books.closes || books.open !== books.limit) return;
  const [to, cause] = [{ userId: artist.userId }, booksCause(artist.id)];
  await enqueueMail(tx, { template: 'books-limit', to, cause, data: { limit: books.limit } });
}
