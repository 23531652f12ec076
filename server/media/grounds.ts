import { join } from 'node:path';
import { and, eq, isNull } from 'drizzle-orm';
import { fromNow, SECOND } from '../base/clock.ts';
import type { Database } from '../database/connect.ts';
import { mediaFiles } from '../database/schema/accounts.ts';
import { lacksGround } from './convert.ts';
import { hasPictures, storePicture } from './pictures.ts';
import { renamePicture } from './unused-pictures.ts';

const AT_ONCE = 500;
/** A server that stops waits for it. */
const LONGEST_RUN = 10 * SECOND;

/**
 * Looks once at each picture that was stored before drawings got their ground, and gives it to them. Browsers keep a
 * picture for a year, so it comes back under another path.
 */
export async function groundStoredDrawings(db: Database, dataDir: string): Promise<void> {
  const end = Date.now() + LONGEST_RUN;
  const due = await db.select().from(mediaFiles).where(isNull(mediaFiles.shownAs)).limit(AT_ONCE);
  // Without their folder nobody can tell.
  if (!due.length || !(await hasPictures(db, dataDir))) return;
  for (const picture of due) {
    if (Date.now() > end) return;
    await lookAt(db, dataDir, picture);
  }
}

async function lookAt(
  db: Database,
  dataDir: string,
  { path, kind, userId }: typeof mediaFiles.$inferSelect,
): Promise<void> {
  const file = join(dataDir, path);
  const isUnseen = and(eq(mediaFiles.path, path), isNull(mediaFiles.shownAs));
  // What can't be read can't be mended either.
  if (!(await lacksGround(file).catch(() => false))) {
    await db.update(mediaFiles).set({ shownAs: path }).where(isUnseen);
    return;
  }
  // Should nothing come to name it, because another server was quicker or this one ends here, it goes as unused.
  const shownAs = await storePicture(db, dataDir, file, { kind, userId: userId ?? undefined });
  await db.transaction(async (tx) => {
    const change = { shownAs, checkedAt: fromNow() };
    const [changed] = await tx.update(mediaFiles).set(change).where(isUnseen).returning();
    if (changed) await renamePicture(tx, path, shownAs);
  });
}
