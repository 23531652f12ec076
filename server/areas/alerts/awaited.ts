/** Finds alerts about one artist that are due: a design is available, the books are open, or the page was claimed. */
import { and, eq, gt, isNotNull, lte, notExists, sql } from 'drizzle-orm';
import { UNDO_TIME } from '../../../contract/limits.ts';
import { areBooksOpen } from '../../artists/books.ts';
import { canBeAskedFor } from '../../artists/designs.ts';
import { DAY, isoNow } from '../../base/clock.ts';
import type { Database } from '../../database/connect.ts';
import { alertRules } from '../../database/schema/alerts.ts';
import { artists, artistSettings, flashDesigns, unclaimedProfiles } from '../../database/schema/artists.ts';
import { projects, submissions } from '../../database/schema/projects.ts';
import { ARTIST, BATCH_SIZE, isUnheard, type DueAlert } from './fulfilled.ts';

const isWaitingFor = (kind: typeof alertRules.$inferSelect.kind) =>
  and(eq(alertRules.kind, kind), alertRules.active, artists.published);

export async function freedDesigns(db: Database): Promise<DueAlert[]> {
  const now = isoNow();
  // Skips designs whose request has just been closed, because that can still be undone.
  const justClosed = db
    .select({ id: submissions.id })
    .from(submissions)
    .innerJoin(projects, eq(projects.id, submissions.projectId))
    .where(and(eq(projects.sourceFlashId, flashDesigns.id), gt(submissions.closedAt, isoNow(-UNDO_TIME))));
  const rows = await db
    .select({ rule: alertRules, design: flashDesigns, artist: ARTIST })
    .from(alertRules)
    .innerJoin(flashDesigns, eq(flashDesigns.id, alertRules.flashId))
    .innerJoin(artists, eq(artists.id, flashDesigns.artistId))
    .innerJoin(artistSettings, eq(artistSettings.artistId, artists.id))
    .where(and(isWaitingFor('FLASH_AVAILABLE'), canBeAskedFor, notExists(justClosed)))
    .limit(BATCH_SIZE);
  return rows.map(({ rule, design, artist }) => ({
    rule,
    cause: `flash:${design.id}:${now}`,
    event: { artistId: artist.id, targetKind: 'FLASH' },
    mail: { kind: 'FLASH_AVAILABLE', artist: artist.name, title: design.title, designId: design.id },
  }));
}

/** Records when books have closed on their end date or reopened, so that each opening is announced once. */
async function noteOpenings(db: Database): Promise<void> {
  const { booksOpen, booksUntil, booksOpenedAt, booksClosedAt } = artistSettings;
  await db
    .update(artistSettings)
    .set({ booksClosedAt: sql`${booksUntil}` })
    .where(
      and(booksOpen, lte(booksUntil, sql`now()`), sql`coalesce(${booksClosedAt} < ${booksUntil}, true)`),
    );
  await db
    .update(artistSettings)
    .set({ booksOpenedAt: sql`now()` })
    .where(
      and(areBooksOpen, isNotNull(booksClosedAt), sql`coalesce(${booksOpenedAt} < ${booksClosedAt}, true)`),
    );
}

export async function openedBooks(db: Database): Promise<DueAlert[]> {
  await noteOpenings(db);
  const { booksOpenedAt, booksUntil, smartRulesOff } = artistSettings;
  const opening = sql`(extract(epoch FROM ${booksOpenedAt}) * 1000)::bigint`;
  const cause = sql<string>`'books:' || ${artists.id} || ':' || ${opening}`;
  const rows = await db
    .select({ rule: alertRules, artist: ARTIST, until: booksUntil, cause })
    .from(artistSettings)
    .innerJoin(artists, eq(artists.id, artistSettings.artistId))
    .innerJoin(alertRules, eq(alertRules.artistId, artists.id))
    .where(
      and(
        isWaitingFor('ARTIST_BOOKS'),
        gt(booksOpenedAt, isoNow(-DAY)),
        areBooksOpen,
        lte(alertRules.activeSince, booksOpenedAt),
        sql`'BOOKS_OPENING' <> ALL (${smartRulesOff})`,
        isUnheard(db, cause),
      ),
    )
    .limit(BATCH_SIZE);
  return rows.map(({ rule, artist, until, cause }) => ({
    rule,
    cause,
    event: { artistId: artist.id, data: until ? { until } : null },
    mail: { kind: 'BOOKS_OPENED', artist: artist.name, slug: artist.slug, until },
  }));
}

export async function claimedPages(db: Database): Promise<DueAlert[]> {
  const rows = await db
    .select({ rule: alertRules, artist: ARTIST })
    .from(alertRules)
    .innerJoin(unclaimedProfiles, eq(unclaimedProfiles.slug, alertRules.unclaimedSlug))
    .innerJoin(artists, eq(artists.id, unclaimedProfiles.artistId))
    .where(isWaitingFor('ARTIST_CLAIMED'))
    .limit(BATCH_SIZE);
  return rows.map(({ rule, artist }) => ({
    rule,
    cause: `claimed:${artist.id}`,
    event: { artistId: artist.id },
    mail: { kind: 'ARTIST_CLAIMED', artist: artist.name, slug: artist.slug },
  }));
}
