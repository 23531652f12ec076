import { and, eq, max } from 'drizzle-orm';
import { STUDIO_PROFILE_LIMITS } from '../../../../contract/limits.ts';
import type { StudioPhoto } from '../../../../contract/studios.ts';
import { HttpError } from '../../../base/errors.ts';
import type { Database } from '../../../database/connect.ts';
import { studioPhotos } from '../../../database/schema/studios.ts';
import { acceptImage, publicImageUrl } from '../../../media/images.ts';
import { lockStudio } from '../../../workplaces/lock.ts';

const ofStudio = (studioId: string) => eq(studioPhotos.studioId, studioId);

export async function readPhotos(db: Database, studioId: string): Promise<StudioPhoto[]> {
  const photos = await db
    .select()
    .from(studioPhotos)
    .where(ofStudio(studioId))
    .orderBy(studioPhotos.position);
  return photos.map(shown);
}

/**
 * Adds a photo at the end. If the studio already has the same photo, returns that one, because the request is
 * a retry.
 */
export async function hangPhoto(db: Database, studioId: string, typed: string): Promise<StudioPhoto> {
  const url = await acceptImage(db, typed);
  return db.transaction(async (tx) => {
    await lockStudio(tx, studioId);
    const [known] = await tx
      .select()
      .from(studioPhotos)
      .where(and(ofStudio(studioId), eq(studioPhotos.url, url)));
    if (known) return shown(known);
    const count = await tx.$count(studioPhotos, ofStudio(studioId));
    if (count >= STUDIO_PROFILE_LIMITS.photosMax) throw new HttpError('STATE_CHANGED');
    const [{ last }] = await tx
      .select({ last: max(studioPhotos.position) })
      .from(studioPhotos)
      .where(ofStudio(studioId));
    const [photo] = await tx
      .insert(studioPhotos)
      .values({ studioId, url, position: (last ?? 0) + 1 })
      .returning();
    return shown(photo);
  });
}

/** Deletes a photo. Succeeds if it is already gone. */
export async function takePhotoDown(db: Database, studioId: string, id: string): Promise<void> {
  await db.delete(studioPhotos).where(and(ofStudio(studioId), eq(studioPhotos.id, id)));
}

const shown = ({ id, url, position }: typeof studioPhotos.$inferSelect): StudioPhoto => ({
  id,
  url: publicImageUrl(url),
  position,
});
