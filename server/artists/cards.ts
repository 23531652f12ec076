import { and, eq, sql, type SQL } from 'drizzle-orm';
import type { ArtistBadge } from '../../contract/discovery.ts';
import type { ArtistCard } from '../../contract/projects.ts';
import type { BooksStatus } from '../../contract/shared.ts';
import { stylesOf } from '../catalog/values.ts';
import { artists } from '../database/schema/artists.ts';
import { publicImageUrl } from '../media/images.ts';
import { BOOKS, booksStatus, type Books } from './books.ts';

/** Matches the artist whose public page has this slug. Hidden pages never match. */
export const pageAt = (slug: string): SQL | undefined => and(eq(artists.slug, slug), artists.published);

/**
 * An artist's main and secondary styles. Must match the expression of the index, or searches scan all
 * artists.
 */
export const ALL_STYLES = sql`(${artists.styleSlugs} || ${artists.secondaryStyleSlugs})`;

/** Columns of an artist's card, for queries that join `artists` with their settings. */
export const CARD = {
  id: artists.id,
  slug: artists.slug,
  displayName: artists.displayName,
  photoUrl: artists.logoUrl,
  ...BOOKS,
};

type CardRow = Omit<ArtistCard, 'booksStatus'> & Books;

export function artistCard(row: CardRow): ArtistCard & { booksStatus: BooksStatus } {
  const { id, slug, displayName, photoUrl, ...books } = row;
  return { id, slug, displayName, photoUrl: publicImageUrl(photoUrl), booksStatus: booksStatus(books) };
}

/** The columns of `CARD` with the artist's city and styles, for boards and lists. */
export const BADGE = {
  ...CARD,
  city: artists.city,
  styleSlugs: sql<string[]>`${ALL_STYLES}`,
};

type BadgeRow = CardRow & { readonly city: string | null; readonly styleSlugs: string[] };

export function artistBadge({ city, styleSlugs, ...card }: BadgeRow): ArtistBadge {
  return { ...artistCard(card), city, styles: stylesOf(styleSlugs) };
}
