import { and, eq, gt, inArray, is, lt, sql, type SQL } from 'drizzle-orm';
import { PgArray, type PgColumn } from 'drizzle-orm/pg-core';
import { DAY, isoNow } from '../base/clock.ts';
import { yieldToEventLoop, type Database } from '../database/connect.ts';
import { mediaFiles } from '../database/schema/accounts.ts';
import { artists, conventions, flashDesigns, portfolioItems } from '../database/schema/artists.ts';
import { keptReplies, projectReferences, submissions, threadItems } from '../database/schema/projects.ts';
import { studioPhotos, studios } from '../database/schema/studios.ts';
import { removeImage } from './convert.ts';

/** Every column that refers to images. If a column is missing here, its images are deleted. */
export const IMAGE_COLUMNS: readonly PgColumn[] = [
  artists.logoUrl,
  artists.coverUrl,
  portfolioItems.imageUrl,
  flashDesigns.imageUrl,
  conventions.coverUrl,
  studios.logoUrl,
  studios.coverUrl,
  studioPhotos.url,
  projectReferences.url,
  submissions.answerAttachments,
  threadItems.attachments,
  keptReplies.attachments,
];

const BATCH_SIZE = 1000;

/** Deletes the images that no record refers to any more. Copies of a record share their images. */
export async function deleteUnusedImages(db: Database, dataDir: string): Promise<void> {
  for (let last = ''; ; await yieldToEventLoop()) {
    const due = await db
      .select({ path: mediaFiles.path, shownAs: mediaFiles.shownAs })
      .from(mediaFiles)
      .where(and(gt(mediaFiles.path, last), lt(mediaFiles.checkedAt, isoNow(-DAY))))
      .orderBy(mediaFiles.path)
      .limit(BATCH_SIZE);
    if (!due.length) return;
    last = due[due.length - 1].path;
    // A record may have been copied while its image was being replaced, and still refer to the old one.
    for (const { path, shownAs } of due) {
      if (shownAs && shownAs !== path) await renameImage(db, path, shownAs);
    }
    const paths = due.map(({ path }) => path);
    const unused = await db
      .delete(mediaFiles)
      .where(and(inArray(mediaFiles.path, paths), sql`${mediaFiles.path} NOT IN (${namedAmong(paths)})`))
      .returning({ path: mediaFiles.path });
    await Promise.all(unused.map(({ path }) => removeImage(path, dataDir)));
  }
}

/** Replaces an image with another one in every record. */
export async function renameImage(db: Database, from: string, to: string): Promise<void> {
  for (const column of IMAGE_COLUMNS) {
    const isList = is(column, PgArray);
    await db
      .update(column.table)
      .set({ [column.name]: isList ? sql`array_replace(${column}, ${from}, ${to})` : to })
      .where(isList ? sql`${column} <> '{}' AND ${column} @> ARRAY[${from}]` : eq(column, from));
  }
}

/** Selects those of the images that some record refers to. */
export function namedAmong(paths: readonly string[]): SQL {
  const wanted = sql`${sql.param(`{${paths.join()}}`)}::text[]`;
  // The indexes are partial (`<> '{}'`): PostgreSQL uses them only if the query repeats that condition.
  const places = IMAGE_COLUMNS.map((column) =>
    is(column, PgArray)
      ? sql`SELECT path FROM unnest(${wanted}) AS path
          WHERE EXISTS (SELECT FROM ${column.table} WHERE ${column} <> '{}' AND ${column} @> ARRAY[path])`
      : sql`SELECT ${column} FROM ${column.table} WHERE ${column} = ANY(${wanted})`,
  );
  return sql.join(places, sql` UNION ALL `);
}
