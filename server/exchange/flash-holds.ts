import { and, eq, or, sql, type SQL } from 'drizzle-orm';
import { isDesignFree } from '../artists/designs.ts';
import { DAY, fromNow } from '../clock.ts';
import type { Database } from '../database/connect.ts';
import { flashDesigns } from '../database/schema/artists.ts';
import type { ProjectRow } from '../projects/access.ts';
import type { Exchange } from './exchange.ts';

/** What a project asks for with one artist. A design is its artist's alone: with a colleague there is none. */
const designAt = ({ sourceFlashId, targetArtistId }: ProjectRow, artistId: string): string | null =>
  targetArtistId === artistId ? sourceFlashId : null;

/**
 * Holds the design that the project asks for, if any, for the day that the artist has to answer. False when
 * somebody else has it: of several at once one wins.
 */
export async function holdDesign(
  tx: Database,
  project: ProjectRow,
  request: { id: string; artistId: string },
): Promise<boolean> {
  const designId = designAt(project, request.artistId);
  if (!designId) return true;
  const held = await tx
    .update(flashDesigns)
    .set({ status: 'RESERVED', reservedUntil: fromNow(DAY), heldBy: request.id })
    .where(and(eq(flashDesigns.id, designId), isDesignFree))
    .returning({ id: flashDesigns.id });
  return held.length > 0;
}

/**
 * The design that a request asks for, while the request holds it or nobody does: a cancelled appointment has put
 * it back on the wall, but the client can still take another date.
 */
function designWithinReach({ submission, project, artist }: Exchange): SQL | undefined {
  const { id, heldBy, status } = flashDesigns;
  const isHeld = and(eq(heldBy, submission.id), eq(status, 'RESERVED'));
  const designId = designAt(project, artist.id);
  return designId ? or(isHeld, and(eq(id, designId), isDesignFree)) : isHeld;
}

/** Holds the request's design at least until then. */
export async function keepDesign(tx: Database, exchange: Exchange, until: string): Promise<void> {
  const reservedUntil = sql`greatest(${flashDesigns.reservedUntil}, ${until}::timestamptz)`;
  await tx
    .update(flashDesigns)
    .set({ status: 'RESERVED', reservedUntil, heldBy: exchange.submission.id })
    .where(designWithinReach(exchange));
}

/** A date that kept the design is no longer on offer: the hold ends with the last one that is, or in a day. */
export async function shortenHold(
  tx: Database,
  submissionId: string,
  lastDate = fromNow(DAY),
): Promise<void> {
  const { heldBy, status } = flashDesigns;
  await tx
    .update(flashDesigns)
    .set({ reservedUntil: lastDate })
    .where(and(eq(heldBy, submissionId), eq(status, 'RESERVED')));
}

export async function sellDesign(tx: Database, exchange: Exchange): Promise<void> {
  await tx
    .update(flashDesigns)
    .set({ status: 'SOLD', reservedUntil: null, heldBy: exchange.submission.id })
    .where(designWithinReach(exchange));
}

/** Puts the request's design back on the wall, held or sold. */
export async function releaseDesigns(tx: Database, submissionId: string): Promise<void> {
  await tx
    .update(flashDesigns)
    .set({ status: 'AVAILABLE', reservedUntil: null, heldBy: null })
    .where(eq(flashDesigns.heldBy, submissionId));
}
