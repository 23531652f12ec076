import { and, eq, inArray, sql } from 'drizzle-orm';
import { isDesignFree } from '../artists/designs.ts';
import type { Database } from '../database/connect.ts';
import { flashDesigns } from '../database/schema/artists.ts';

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

/** Holds the request's design longer, as far as the request still has one. */
export async function keepDesign(tx: Database, submissionId: string, until: string): Promise<void> {
  await tx
    .update(flashDesigns)
    .set({ reservedUntil: sql`greatest(${flashDesigns.reservedUntil}, ${until}::timestamptz)` })
    .where(and(eq(flashDesigns.heldBy, submissionId), eq(flashDesigns.status, 'RESERVED')));
}

export async function sellDesign(tx: Database, submissionId: string): Promise<void> {
  await tx
    .update(flashDesigns)
    .set({ status: 'SOLD', reservedUntil: null })
    .where(and(eq(flashDesigns.heldBy, submissionId), eq(flashDesigns.status, 'RESERVED')));
}

/** Puts the designs of these requests back on the wall, held or sold. */
export async function freeDesigns(tx: Database, ...submissionIds: string[]): Promise<void> {
  await tx
    .update(flashDesigns)
    .set({ status: 'AVAILABLE', reservedUntil: null, heldBy: null })
    .where(inArray(flashDesigns.heldBy, submissionIds));
}
