import { and, eq } from 'drizzle-orm';
import type { FlashStatus } from '../../contract/discovery.ts';
import { DAY, fromNow } from '../clock.ts';
import type { Database } from '../database/connect.ts';
import { flashDesigns } from '../database/schema/artists.ts';
import { Refusal } from '../errors.ts';
import { designStatus } from './designs.ts';

/** Where an artist can put a design by hand. */
const MOVES: Readonly<Record<FlashStatus, readonly FlashStatus[]>> = {
  AVAILABLE: ['AVAILABLE', 'RESERVED', 'SOLD'],
  RESERVED: ['AVAILABLE', 'RESERVED', 'SOLD'],
  SOLD: ['AVAILABLE', 'RESERVED', 'SOLD', 'ARCHIVED'],
  ARCHIVED: ['SOLD', 'ARCHIVED'],
};

/** A client who held the design keeps the request, but no longer the design. */
export async function moveDesign(db: Database, artistId: string, id: string, to: FlashStatus): Promise<void> {
  await db.transaction(async (tx) => {
    const [design] = await tx
      .select({ status: designStatus })
      .from(flashDesigns)
      .where(and(eq(flashDesigns.id, id), eq(flashDesigns.artistId, artistId)))
      .for('update');
    if (!design) throw new Refusal('NOT_FOUND');
    if (design.status === to) return;
    if (!MOVES[design.status].includes(to)) throw new Refusal('STATE_CHANGED');
    await tx
      .update(flashDesigns)
      .set({
        status: to,
        heldBy: null,
        reservedUntil: to === 'RESERVED' ? fromNow(DAY) : null,
        archivedAt: to === 'ARCHIVED' ? fromNow() : null,
      })
      .where(eq(flashDesigns.id, id));
  });
}
