import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { eq } from 'drizzle-orm';
import type { MediaKind } from '../../contract/shared.ts';
import { Refusal } from '../base/errors.ts';
import type { Database } from '../database/connect.ts';
import { mediaFiles } from '../database/schema/accounts.ts';
import { convertPicture } from './convert.ts';

/** Pictures that the site ships. They are answered as they are stored: every client has them at this path. */
const STOCK = /^\/img\/[a-z0-9-]+\.webp$/;

/** One address for the whole process, since every record that shows a picture needs it. */
let base = '';

export function servePicturesFrom(apiOrigin: string): void {
  base = `${apiOrigin}/api`;
}

/** The address of a stored picture, as it goes out. */
export function pictureUrl(path: string): string;
export function pictureUrl(path: string | null): string | null;
export function pictureUrl(path: string | null): string | null {
  return path?.startsWith('/media/') ? base + path : path;
}

/** Keeps a file that somebody hands in. Records name it by the path that comes back. */
export async function storePicture(
  db: Database,
  dataDir: string,
  file: string,
  origin: { kind: MediaKind; userId?: string },
): Promise<string> {
  const picture = await convertPicture(file, dataDir);
  const record = { ...picture, ...origin, contentType: 'image/webp', shownAs: picture.path };
  await db.insert(mediaFiles).values(record);
  return picture.path;
}

/** Whether the folder holds what the database names. Any picture tells: its files are there before its record. */
export async function hasPictures(db: Database, dataDir: string): Promise<boolean> {
  const [any] = await db.select({ path: mediaFiles.path }).from(mediaFiles).limit(1);
  return !any || existsSync(join(dataDir, any.path));
}

/** What to store for a picture that comes in: only one of ours will do. No picture stays no picture. */
export async function acceptPicture(db: Database, url: string): Promise<string>;
export async function acceptPicture<T extends null | undefined>(
  db: Database,
  url: string | T,
): Promise<string | T>;
export async function acceptPicture(db: Database, url?: string | null): Promise<string | null | undefined> {
  if (!url || STOCK.test(url)) return url;
  const path = url.startsWith(`${base}/media/`) ? url.slice(base.length) : '';
  const { shownAs } = mediaFiles;
  const [file] = await db.select({ shownAs }).from(mediaFiles).where(eq(mediaFiles.path, path));
  if (!file) throw new Refusal('IMAGE_UNKNOWN');
  return file.shownAs ?? path;
}

export function acceptPictures(db: Database, urls: readonly string[]): Promise<string[]> {
  return Promise.all(urls.map((url) => acceptPicture(db, url)));
}
