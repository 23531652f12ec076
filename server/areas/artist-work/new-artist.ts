import { slugify } from '../../../src/app/domain/slug.ts';
import { cityColumns, searchText } from '../../artists/derived-columns.ts';
import { HttpError } from '../../base/errors.ts';
import type { Database } from '../../database/connect.ts';
import { artists, artistSettings, pageSlugs } from '../../database/schema/artists.ts';
import { openAssigned } from '../../submissions/lifecycle/studio-requests.ts';

interface NewArtist {
  readonly displayName: string;
  readonly studioName?: string;
  readonly city?: string | null;
  /** A slug that is already reserved for this artist. */
  readonly slug?: string;
}

/** Slugs under `/artists/` that other pages use. */
const RESERVED = new Set(['cities']);

/** Turns the account into an artist's, with an unpublished page and default settings. Returns the artist's id. */
export async function createArtist(tx: Database, userId: string, artist: NewArtist): Promise<string> {
  const { displayName, studioName = null } = artist;
  const place = cityColumns(artist.city);
  const slug = artist.slug ?? (await takeSlug(tx, displayName));
  const [created] = await tx
    .insert(artists)
    .values({
      userId,
      slug,
      displayName,
      studioName,
      ...place,
      searchText: searchText(place.city, displayName, studioName),
    })
    .onConflictDoNothing({ target: artists.userId })
    .returning({ id: artists.id });
  if (!created) throw new HttpError('ALREADY_ARTIST');
  await tx.insert(artistSettings).values({ artistId: created.id });
  await openAssigned(tx, userId, created.id);
  return created.id;
}

/** Reserves the first free slug of "anna-neri", "anna-neri-2", "anna-neri-3" and so on. */
export async function takeSlug(tx: Database, name: string): Promise<string> {
  const wish = slugify(name) || 'artista';
  for (let turn = 1; ; turn++) {
    const slug = turn === 1 ? wish : `${wish}-${turn}`;
    if (await reserveSlug(tx, slug)) return slug;
  }
}

/** Reserves a slug for a new page. Returns false if another page has it. */
export async function reserveSlug(tx: Database, slug: string): Promise<boolean> {
  if (RESERVED.has(slug)) return false;
  const taken = await tx.insert(pageSlugs).values({ slug }).onConflictDoNothing().returning();
  return taken.length > 0;
}
