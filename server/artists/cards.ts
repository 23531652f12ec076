import { and, eq, sql, type SQL } from 'drizzle-orm';
import type { ArtistBadge } from '../../contract/discovery.ts';
import type { ArtistCard } from '../../contract/projects.ts';
import type { BooksStatus } from '../../contract/shared.ts';
import { stylesOf } from '../catalog/values.ts';
import { artists } from '../database/schema/artists.ts';
import { pictureUrl } from '../media/pictures.ts';
import { BOOKS, booksStatus, type Books } from './books.ts';

/** The artist whose public page has this address. A hidden page is nobody's. */
export const pageAt = (slug: string): SQL | undefined => and(eq(artists.slug, slug), artists.published);

/** An artist's main and second styles, as an index has them: written otherwise, a search reads every artist. */
export const ALL_STYLES = sql`(${artists.styleSlugs} || ${artists.secondaryStyleSlugs})`;

/** What an artist's card shows, for queries that join `artists` with their settings. */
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
  return { id, slug, displayName, photoUrl: pictureUrl(photoUrl), booksStatus: booksStatus(books) };
}

/** The same with the artist's work and home, for boards and lists. */
export const BADGE = {
  ...CARD,
  city: artists.city,
  styleSlugs: artists.styleSlugs,
  secondaryStyleSlugs: artists.secondaryStyleSlugs,
};

type BadgeRow = CardRow & {
  readonly city: string | null;
  readonly styleSlugs: string[];
  readonly secondaryStyleSlugs: string[];
};

export function artistBadge({ city, styleSlugs, secondaryStyleSlugs, ...card }: BadgeRow): ArtistBadge {
  return { ...artistCard(card), city, styles: stylesOf([...styleSlugs, ...secondaryStyleSlugs]) };
}
