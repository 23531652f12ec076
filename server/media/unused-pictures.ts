import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import { and, is, lt, sql, type Column } from 'drizzle-orm';
import { PgArray } from 'drizzle-orm/pg-core';
import { pictureSizes } from '../../src/app/domain/picture-sizes.ts';
import { DAY, fromNow } from '../clock.ts';
import type { Database } from '../database/connect.ts';
import { mediaFiles } from '../database/schema/accounts.ts';
import { artists, conventions, flashDesigns, portfolioItems } from '../database/schema/artists.ts';
import { keptReplies, projectReferences, submissions, threadItems } from '../database/schema/projects.ts';
import { studioPhotos, studios } from '../database/schema/studios.ts';

/** Every column that names pictures. One that is missing here loses its files. */
export const PICTURE_COLUMNS: readonly Column[] = [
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

const named = sql.join(
  PICTURE_COLUMNS.map(
    (column) =>
      sql`SELECT ${is(column, PgArray) ? sql`unnest(${column})` : column} AS path FROM ${column.table}`,
  ),
  sql` UNION ALL `,
);

/** Copies of a record share a picture, so a file goes only when nothing names it any more. */
export async function deleteUnusedPictures(db: Database, dataDir: string): Promise<void> {
  const unused = await db
    .delete(mediaFiles)
    .where(
      and(
        lt(mediaFiles.createdAt, fromNow(-DAY)),
        sql`NOT EXISTS (SELECT FROM (${named}) AS named WHERE named.path = ${mediaFiles.path})`,
      ),
    )
    .returning({ path: mediaFiles.path });
  const files = unused.flatMap(({ path }) => [path, ...pictureSizes(path).map(({ url }) => url)]);
  await Promise.all(files.map((file) => rm(join(dataDir, file), { force: true })));
}
