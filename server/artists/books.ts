import { sql } from 'drizzle-orm';
import type { BooksStatus } from '../../contract/shared.ts';
import { DAY, isPast } from '../base/clock.ts';
import { artistSettings } from '../database/schema/artists.ts';

/** The columns that say whether an artist takes new work. */
export const BOOKS = {
  booksOpen: artistSettings.booksOpen,
  booksUntil: artistSettings.booksUntil,
  nextOpeningAt: artistSettings.nextOpeningAt,
};

export interface Books {
  readonly booksOpen: boolean;
  readonly booksUntil: string | null;
  readonly nextOpeningAt: string | null;
}

/**
 * Books close by themselves at their end, but open only when the artist says so. The day that was announced, stored as its
 * midnight where the artist lives, counts to its end.
 */
export function booksStatus({ booksOpen, booksUntil, nextOpeningAt }: Books): BooksStatus {
  if (booksOpen && !(booksUntil && isPast(booksUntil))) return 'OPEN';
  return nextOpeningAt && !isPast(nextOpeningAt, DAY) ? 'SOON' : 'CLOSED';
}

/** The same question for a query that joins the settings. */
export const areBooksOpen = sql`(${artistSettings.booksOpen}
  AND coalesce(${artistSettings.booksUntil} > now(), true))`;
