import { slugify } from '../../../src/app/domain/slug.ts';
import { cityColumns, searchText } from '../../artists/derived-columns.ts';
import { Refusal } from '../../base/errors.ts';
import type { Database } from '../../database/connect.ts';
import { artists, artistSettings, pageSlugs } from '../../database/schema/artists.ts';
import { openAssigned } from '../../exchange/desk-requests.ts';

interface NewArtist {
  readonly displayName: string;
  readonly studioName?: string;
  readonly city?: string | null;
  /** An address that is already theirs. */
  readonly slug?: string;
}

/** An address under `/artists/` that is no artist's page. */
const RESERVED = new Set(['cities']);

/**
 * Makes the account an artist: a hidden page with its own address and the settings that everybody starts with.
 * Answers the artist's id.
 */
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
  if (!created) throw new Refusal('ALREADY_ARTIST');
  await tx.insert(artistSettings).values({ artistId: created.id });
  await openAssigned(tx, userId, created.id);
  return created.id;
}

/** The first free one of "anna-neri", "anna-neri-2", "anna-neri-3" and so on. */
export async function takeSlug(tx: Database, name: string): Promise<string> {
  const wish = slugify(name) || 'artista';
  for (let turn = 1; ; turn++) {
    const slug = turn === 1 ? wish : `${wish}-${turn}`;
    if (await reserveSlug(tx, slug)) return slug;
  }
}

/** Takes an address for a new page. False when another page has it. */
export async function reserveSlug(tx: Database, slug: string): Promise<boolean> {
  if (RESERVED.has(slug)) return false;
  const taken = await tx.insert(pageSlugs).values({ slug }).onConflictDoNothing().returning();
  return taken.length > 0;
}
