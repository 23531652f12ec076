import { and, desc, eq, notInArray, or, sql, type SQL } from 'drizzle-orm';
import type { Flash, FlashQuery, FlashStatus } from '../../../contract/discovery.ts';
import { artistBadge, BADGE } from '../../artists/cards.ts';
import { designStatus, FLASH_TERMS, isDesignFree, takesFlash } from '../../artists/designs.ts';
import { knownStyle, stylesOf } from '../../catalog/values.ts';
import type { Database } from '../../database/connect.ts';
import { alertRules } from '../../database/schema/alerts.ts';
import { artists, artistSettings, flashDesigns } from '../../database/schema/artists.ts';
import { projects, submissions } from '../../database/schema/projects.ts';
import { publicImageUrl } from '../../media/images.ts';
import { CLOSED_STATES } from '../../submissions/stages.ts';
import { NOBODY, sentProjectTokens, type Viewer } from '../projects/mine.ts';

/** Query limit: more than anybody scrolls through. */
const MOST_DESIGNS = 500;

/** Designs by all artists who accept flash requests, newest first. */
export function flashBoard(
  db: Database,
  { style, includeSold, onlyAvailable }: FlashQuery,
  viewer: Viewer,
): Promise<Flash[]> {
  const hidden = ['ARCHIVED', ...(includeSold ? [] : ['SOLD'])];
  const onBoard = and(
    artists.published,
    artistSettings.acceptsFlash,
    // Implied by the next condition, but matches an index.
    sql`${flashDesigns.status} <> 'ARCHIVED'`,
    notInArray(designStatus, hidden),
    onlyAvailable ? isDesignFree : undefined,
    style ? eq(flashDesigns.styleSlug, knownStyle(style)) : undefined,
  );
  return readDesigns(db, onBoard, viewer);
}

/** Loads designs. Without a viewer, the fields about their own requests and alerts stay empty. */
export async function readDesigns(
  db: Database,
  where: SQL | undefined,
  viewer: Viewer = NOBODY,
  status: SQL<FlashStatus> = designStatus,
): Promise<Flash[]> {
  const rows = await db
    .select({ design: flashDesigns, status, terms: FLASH_TERMS, artist: BADGE })
    .from(flashDesigns)
    .innerJoin(artists, eq(artists.id, flashDesigns.artistId))
    .innerJoin(artistSettings, eq(artistSettings.artistId, artists.id))
    .where(where)
    .orderBy(desc(flashDesigns.createdAt), flashDesigns.id)
    .limit(MOST_DESIGNS);
  const ids = rows.map(({ design }) => design.id);
  const tokens = await sentProjectTokens(db, viewer, 'sourceFlashId', ids, isLive);
  const watched = await watchedBy(db, viewer);

  return rows.map(({ design, status, terms, artist }) => {
    const { id } = design;
    const requestable = takesFlash(terms);
    const waitsForBooks = status === 'AVAILABLE' && !requestable;
    return {
      ...design,
      imageUrl: publicImageUrl(design.imageUrl),
      status,
      style: stylesOf(design.styleSlug ? [design.styleSlug] : [])[0] ?? null,
      reservedUntil: status === 'RESERVED' ? design.reservedUntil : null,
      archivedAt: status === 'ARCHIVED' ? (design.archivedAt ?? design.availableUntil) : null,
      requestable,
      artist: artistBadge(artist),
      myRequestToken: tokens.get(id) ?? null,
      watchedByMe: watched.has(waitsForBooks ? design.artistId : id),
    };
  });
}

/** Whether the design's artist still has the project and hasn't declined it. */
const isLive = sql`EXISTS (
  SELECT FROM ${submissions}
  WHERE ${submissions.projectId} = ${projects.id} AND ${submissions.artistId} = ${projects.targetArtistId}
    AND ${notInArray(submissions.state, CLOSED_STATES)})`;

/** Ids of the designs and artists that the viewer has active alerts for. */
async function watchedBy(db: Database, { caller }: Viewer): Promise<Set<string>> {
  if (!caller) return new Set();
  const { userId, kind, active, target } = alertRules;
  const rows = await db
    .select({ target })
    .from(alertRules)
    .where(and(eq(userId, caller.id), active, or(eq(kind, 'FLASH_AVAILABLE'), eq(kind, 'ARTIST_BOOKS'))));
  return new Set(rows.map((row) => row.target));
}
