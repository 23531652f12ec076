import { sql } from 'drizzle-orm';
import type { BooksStatus } from '../../contract/shared.ts';
import { DAY, isPast } from '../base/clock.ts';
import { artistSettings } from '../database/schema/artists.ts';

/** Columns that decide whether an artist accepts new work. */
export const BOOKS = {
  booksOpen: artistSettings.booksOpen,
  booksUntil: artistSettings.booksUntil,
  nextOpeningAt: artistSettings.nextOpeningAt,
};

export type Books = Pick<typeof artistSettings.$inferSelect, keyof typeof BOOKS>;

/**
 * Returns the status of an artist's books. They close automatically at `booksUntil`, but only the artist can
 * open them. The announced opening day is stored as midnight in the artist's time zone. The status stays
 * `SOON` until that day has ended.
 */
export function booksStatus({ booksOpen, booksUntil, nextOpeningAt }: Books): BooksStatus {
  if (booksOpen && !(booksUntil && isPast(booksUntil))) return 'OPEN';
  return nextOpeningAt && !isPast(nextOpeningAt, DAY) ? 'SOON' : 'CLOSED';
}

/** SQL condition for open books. The query must join the artist's settings. */
export const areBooksOpen = sql`(${artistSettings.booksOpen}
  AND coalesce(${artistSettings.booksUntil} > now(), true))`;
