import { and, desc, eq } from 'drizzle-orm';
import type { NewPortfolioItemBody, PortfolioItem, PortfolioPatch } from '../../../contract/artist-work.ts';
import { HttpError } from '../../base/errors.ts';
import { acceptZones, knownStyle, stylesOf, zonesOf } from '../../catalog/values.ts';
import type { Database } from '../../database/connect.ts';
import { isExactly } from '../../database/is-exactly.ts';
import { portfolioItems } from '../../database/schema/artists.ts';
import { acceptImage, publicImageUrl } from '../../media/images.ts';

export async function readPortfolio(db: Database, artistId: string): Promise<PortfolioItem[]> {
  const rows = await db
    .select()
    .from(portfolioItems)
    .where(eq(portfolioItems.artistId, artistId))
    .orderBy(portfolioItems.position, desc(portfolioItems.createdAt));
  return rows.map(itemOf);
}

/** More photos than any artist shows. The limit keeps an account from filling the disk. */
const MOST_PHOTOS = 2000;

export async function addPhoto(
  db: Database,
  artistId: string,
  { imageUrl, ...photo }: NewPortfolioItemBody,
): Promise<PortfolioItem> {
  const stored = { artistId, imageUrl: await acceptImage(db, imageUrl) };
  const [known] = await db.select().from(portfolioItems).where(isExactly(portfolioItems, stored));
  if (known) return itemOf(known);
  if ((await db.$count(portfolioItems, eq(portfolioItems.artistId, artistId))) >= MOST_PHOTOS) {
    throw new HttpError('PORTFOLIO_FULL');
  }
  const [row] = await db
    .insert(portfolioItems)
    .values({ ...photo, ...stored })
    .returning();
  return itemOf(row);
}

export async function describePhoto(
  db: Database,
  artistId: string,
  id: string,
  patch: PortfolioPatch,
): Promise<PortfolioItem> {
  const { styleSlug, zoneSlug } = patch;
  const changes = {
    ...patch,
    ...(styleSlug && { styleSlug: knownStyle(styleSlug) }),
    ...(zoneSlug && { zoneSlug: acceptZones([zoneSlug])[0] }),
  };
  const own = ownPhoto(artistId, id);
  if (Object.keys(changes).length) await db.update(portfolioItems).set(changes).where(own);
  const [row] = await db.select().from(portfolioItems).where(own);
  if (!row) throw new HttpError('NOT_FOUND');
  return itemOf(row);
}

export async function removePhoto(db: Database, artistId: string, id: string): Promise<void> {
  await db.delete(portfolioItems).where(ownPhoto(artistId, id));
}

const ownPhoto = (artistId: string, id: string) =>
  and(eq(portfolioItems.id, id), eq(portfolioItems.artistId, artistId));

function itemOf(row: typeof portfolioItems.$inferSelect): PortfolioItem {
  const { id, imageUrl, alt, healed, styleSlug, zoneSlug, sizeCm, hours, position } = row;
  const style = stylesOf([styleSlug ?? ''])[0] ?? null;
  const zone = zonesOf([zoneSlug ?? ''])[0] ?? null;
  return { id, imageUrl: publicImageUrl(imageUrl), alt, healed, style, zone, sizeCm, hours, position };
}
