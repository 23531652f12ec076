import { join } from 'node:path';
import { and, eq, isNull } from 'drizzle-orm';
import { isoNow, SECOND } from '../base/clock.ts';
import type { Database } from '../database/connect.ts';
import { mediaFiles } from '../database/schema/accounts.ts';
import { lacksBackground } from './convert.ts';
import { hasImages, storeImage } from './images.ts';
import { renameImage } from './unused-images.ts';

const BATCH_SIZE = 500;
/** Maximum duration of a run, because a server that shuts down waits for it. */
const LONGEST_RUN = 10 * SECOND;

/**
 * Adds a background to transparent drawings that an older version stored without one. Checks each image only
 * once. Browsers cache images for a year, so the new image gets another path.
 */
export async function addMissingBackgrounds(db: Database, dataDir: string): Promise<void> {
  const end = Date.now() + LONGEST_RUN;
  const due = await db.select().from(mediaFiles).where(isNull(mediaFiles.shownAs)).limit(BATCH_SIZE);
  // If the media folder were missing, every image would be unreadable and so be marked as done.
  if (!due.length || !(await hasImages(db, dataDir))) return;
  for (const image of due) {
    if (Date.now() > end) return;
    await lookAt(db, dataDir, image);
  }
}

async function lookAt(
  db: Database,
  dataDir: string,
  { path, kind, userId }: typeof mediaFiles.$inferSelect,
): Promise<void> {
  const file = join(dataDir, path);
  const isUnseen = and(eq(mediaFiles.path, path), isNull(mediaFiles.shownAs));
  // An unreadable image can't be repaired, so it counts as done.
  if (!(await lacksBackground(file).catch(() => false))) {
    await db.update(mediaFiles).set({ shownAs: path }).where(isUnseen);
    return;
  }
  // If another server was quicker, or this one stops here, the new image is later deleted as unused.
  const shownAs = await storeImage(db, dataDir, file, { kind, userId: userId ?? undefined });
  await db.transaction(async (tx) => {
    const change = { shownAs, checkedAt: isoNow() };
    const [changed] = await tx.update(mediaFiles).set(change).where(isUnseen).returning();
    if (changed) await renameImage(tx, path, shownAs);
  });
}
