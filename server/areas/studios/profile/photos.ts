import { and, eq } from 'drizzle-orm';
import { STUDIO_PROFILE_LIMITS } from '../../../../contract/limits.ts';
import type { StudioPhoto } from '../../../../contract/studios.ts';
import { HttpError } from '../../../base/errors.ts';
import type { Database } from '../../../database/connect.ts';
import { studioPhotos } from '../../../database/schema/studios.ts';
import { acceptImage, publicImageUrl } from '../../../media/images.ts';
import { lockStudio } from '../../../workplaces/lock.ts';

const storedPhotos = (db: Database, studioId: string) =>
  db.select().from(studioPhotos).where(eq(studioPhotos.studioId, studioId)).orderBy(studioPhotos.position);

export async function readPhotos(db: Database, studioId: string): Promise<StudioPhoto[]> {
  return (await storedPhotos(db, studioId)).map(shown);
}

/**
 * Adds a photo at the end. If the studio already has the same photo, returns that one, because the request is
 * a retry.
 */
export async function hangPhoto(db: Database, studioId: string, typed: string): Promise<StudioPhoto> {
  const url = await acceptImage(db, typed);
  return db.transaction(async (tx) => {
    await lockStudio(tx, studioId);
    const photos = await storedPhotos(tx, studioId);
    const known = photos.find((each) => each.url === url);
    if (known) return shown(known);
    if (photos.length >= STUDIO_PROFILE_LIMITS.photosMax) throw new HttpError('STATE_CHANGED');
    const position = (photos.at(-1)?.position ?? 0) + 1;
    const [photo] = await tx.insert(studioPhotos).values({ studioId, url, position }).returning();
    return shown(photo);
  });
}

/** Deletes a photo. Succeeds if it is already gone. */
export async function takePhotoDown(db: Database, studioId: string, id: string): Promise<void> {
  await db.delete(studioPhotos).where(and(eq(studioPhotos.studioId, studioId), eq(studioPhotos.id, id)));
}

const shown = (photo: typeof studioPhotos.$inferSelect) => ({ ...photo, url: publicImageUrl(photo.url) });
