import { and, eq, inArray, or, sql, type SQL } from 'drizzle-orm';
import { isDesignFree } from '../artists/designs.ts';
import type { Database } from '../database/connect.ts';
import { flashDesigns } from '../database/schema/artists.ts';
import type { Exchange } from './exchange.ts';

/** Holds a design for one request. False when somebody else has it: of several at once one wins. */
export async function holdDesign(
  tx: Database,
  designId: string,
  submissionId: string,
  until: string,
): Promise<boolean> {
  const held = await tx
    .update(flashDesigns)
    .set({ status: 'RESERVED', reservedUntil: until, heldBy: submissionId })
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
  const { sourceFlashId, targetArtistId } = project;
  return sourceFlashId && targetArtistId === artist.id
    ? or(isHeld, and(eq(id, sourceFlashId), isDesignFree))
    : isHeld;
}

/** Holds the request's design at least until then. */
export async function keepDesign(tx: Database, exchange: Exchange, until: string): Promise<void> {
  const reservedUntil = sql`greatest(${flashDesigns.reservedUntil}, ${until}::timestamptz)`;
  await tx
    .update(flashDesigns)
    .set({ status: 'RESERVED', reservedUntil, heldBy: exchange.submission.id })
    .where(designWithinReach(exchange));
}

export async function sellDesign(tx: Database, exchange: Exchange): Promise<void> {
  await tx
    .update(flashDesigns)
    .set({ status: 'SOLD', reservedUntil: null, heldBy: exchange.submission.id })
    .where(designWithinReach(exchange));
}

/** Puts the designs of these requests back on the wall, held or sold. */
export async function freeDesigns(tx: Database, ...submissionIds: string[]): Promise<void> {
  await tx
    .update(flashDesigns)
    .set({ status: 'AVAILABLE', reservedUntil: null, heldBy: null })
    .where(inArray(flashDesigns.heldBy, submissionIds));
}
