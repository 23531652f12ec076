import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { eq } from 'drizzle-orm';
import type { MediaKind } from '../../contract/shared.ts';
import { HttpError } from '../base/errors.ts';
import type { Database } from '../database/connect.ts';
import { mediaFiles } from '../database/schema/accounts.ts';
import { convertImage } from './convert.ts';

/**
 * Images that are part of the site. Every client has them at the same path, so responses contain the path as
 * stored.
 */
const STOCK = /^\/img\/[a-z0-9-]+\.webp$/;

/** Base URL of images. Global, because every record with an image needs it. */
let base = '';

export function serveImagesFrom(apiOrigin: string): void {
  base = `${apiOrigin}/api`;
}

/** The public URL of a stored image. */
export function publicImageUrl(path: string): string;
export function publicImageUrl(path: string | null): string | null;
export function publicImageUrl(path: string | null): string | null {
  return path?.startsWith('/media/') ? base + path : path;
}

/** Converts and stores an uploaded image. Returns the path by which records refer to it. */
export async function storeImage(
  db: Database,
  dataDir: string,
  file: string,
  origin: { kind: MediaKind; userId?: string },
): Promise<string> {
  const image = await convertImage(file, dataDir);
  const record = { ...image, ...origin, contentType: 'image/webp', shownAs: image.path };
  await db.insert(mediaFiles).values(record);
  return image.path;
}

/**
 * Whether the data folder belongs to this database. Checking any one image is enough, because its files are
 * written before its record.
 */
export async function hasImages(db: Database, dataDir: string): Promise<boolean> {
  const [any] = await db.select({ path: mediaFiles.path }).from(mediaFiles).limit(1);
  return !any || existsSync(join(dataDir, any.path));
}

/**
 * Returns the path to store for the URL of an image. Throws unless the image is one of ours. Returns null and
 * undefined unchanged.
 */
export async function acceptImage(db: Database, url: string): Promise<string>;
export async function acceptImage<T extends null | undefined>(
  db: Database,
  url: string | T,
): Promise<string | T>;
export async function acceptImage(db: Database, url?: string | null): Promise<string | null | undefined> {
  if (!url || STOCK.test(url)) return url;
  const path = url.startsWith(`${base}/media/`) ? url.slice(base.length) : '';
  const { shownAs } = mediaFiles;
  const [file] = await db.select({ shownAs }).from(mediaFiles).where(eq(mediaFiles.path, path));
  if (!file) throw new HttpError('IMAGE_UNKNOWN');
  return file.shownAs ?? path;
}

export function acceptImages(db: Database, urls: readonly string[]): Promise<string[]> {
  return Promise.all(urls.map((url) => acceptImage(db, url)));
}
