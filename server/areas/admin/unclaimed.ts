/** Pages that staff create from public information about an artist, until the artist claims them. */
import { and, asc, eq, isNull } from 'drizzle-orm';
import type { UnclaimedProfile, UnclaimedProfileBody } from '../../../contract/admin.ts';
import { typedWebLink } from '../../../src/app/domain/contacts/web-link.ts';
import { slugify } from '../../../src/app/domain/slug.ts';
import { cityColumns, searchText } from '../../artists/derived-columns.ts';
import { isoNow } from '../../base/clock.ts';
import { HttpError } from '../../base/errors.ts';
import { acceptStyles, stylesOf } from '../../catalog/values.ts';
import type { Database } from '../../database/connect.ts';
import { profileClaims, unclaimedProfiles } from '../../database/schema/artists.ts';
import { reserveSlug } from '../artist-work/new-artist.ts';

export async function listUnclaimed(db: Database): Promise<UnclaimedProfile[]> {
  const pending = and(
    eq(profileClaims.unclaimedSlug, unclaimedProfiles.slug),
    eq(profileClaims.status, 'PENDING'),
  );
  const rows = await db
    .select({ page: unclaimedProfiles, pendingClaims: db.$count(profileClaims, pending) })
    .from(unclaimedProfiles)
    .where(isNull(unclaimedProfiles.artistId))
    .orderBy(asc(unclaimedProfiles.displayName), asc(unclaimedProfiles.slug));
  return rows.map(({ page, pendingClaims }) => shown(page, pendingClaims));
}

const shown = (page: typeof unclaimedProfiles.$inferSelect, pendingClaims: number): UnclaimedProfile => ({
  ...page,
  where: page.whereText,
  styles: stylesOf(page.styleSlugs),
  hidden: page.hiddenAt !== null,
  pendingClaims,
});

/** Creates an unclaimed page. Never replaces an existing page, even a hidden one. */
export async function addUnclaimed(db: Database, body: UnclaimedProfileBody): Promise<UnclaimedProfile> {
  const { displayName, where, instagram, sourceText } = body;
  const sourceUrl = typedWebLink(body.sourceUrl);
  if (body.sourceUrl && !sourceUrl) throw new HttpError('INVALID');
  const { styleSlugs } = acceptStyles(body.styleSlugs);
  const slug = slugify(displayName);
  if (!slug) throw new HttpError('INVALID');
  const place = cityColumns(body.city);
  return db.transaction(async (tx) => {
    if (!(await reserveSlug(tx, slug))) throw new HttpError('PAGE_EXISTS');
    const [page] = await tx
      .insert(unclaimedProfiles)
      .values({
        ...{ slug, displayName, instagram, styleSlugs, sourceUrl, ...place },
        whereText: where,
        sourceText: sourceText || null,
        searchText: searchText(place.city, displayName),
      })
      .returning();
    return shown(page, 0);
  });
}

/** Hides the page permanently: nobody can see or claim it any more. */
export async function takeDown(db: Database, slug: string): Promise<void> {
  const { artistId, hiddenAt } = unclaimedProfiles;
  const hidden = await db
    .update(unclaimedProfiles)
    .set({ hiddenAt: isoNow() })
    .where(and(eq(unclaimedProfiles.slug, slug), isNull(artistId), isNull(hiddenAt)))
    .returning({ slug: unclaimedProfiles.slug });
  if (!hidden.length) throw new HttpError('NOT_FOUND');
}
