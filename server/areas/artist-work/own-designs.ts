import { and, eq, ne } from 'drizzle-orm';
import type { FlashStatusBody, NewFlashBody } from '../../../contract/artist-work.ts';
import type { Flash, FlashStatus } from '../../../contract/discovery.ts';
import { ownDesignStatus } from '../../artists/designs.ts';
import { DAY, isPast, isoNow } from '../../base/clock.ts';
import { HttpError } from '../../base/errors.ts';
import { knownStyle } from '../../catalog/values.ts';
import type { Database } from '../../database/connect.ts';
import { isExactly } from '../../database/is-exactly.ts';
import { flashDesigns } from '../../database/schema/artists.ts';
import { acceptImage } from '../../media/images.ts';
import { readDesigns } from '../boards/flash.ts';
import { NOBODY } from '../projects/mine.ts';

const { id, artistId, status } = flashDesigns;

export async function readWall(
  db: Database,
  owner: string,
  { archivedToo }: { archivedToo: boolean },
): Promise<{ designs: Flash[]; archived: number }> {
  const own = eq(artistId, owner);
  const shown = archivedToo ? own : and(own, ne(status, 'ARCHIVED'));
  return {
    designs: await readDesigns(db, shown, NOBODY, ownDesignStatus),
    archived: await db.$count(flashDesigns, and(own, eq(status, 'ARCHIVED'))),
  };
}

async function readDesign(db: Database, designId: string): Promise<Flash> {
  const [design] = await readDesigns(db, eq(id, designId), NOBODY, ownDesignStatus);
  return design;
}

export async function hangDesign(
  db: Database,
  owner: string,
  { imageUrl, styleSlug, ...design }: NewFlashBody,
): Promise<Flash> {
  const hung = {
    ...design,
    artistId: owner,
    imageUrl: await acceptImage(db, imageUrl),
    styleSlug: styleSlug && knownStyle(styleSlug),
    // Compare with available designs only. Once a design is sold, the artist can add the same one again.
    status: 'AVAILABLE' as const,
  };
  const [known] = await db.select({ id }).from(flashDesigns).where(isExactly(flashDesigns, hung));
  const [stored] = known ? [known] : await db.insert(flashDesigns).values(hung).returning({ id });
  return readDesign(db, stored.id);
}

/** The statuses to which an artist can change a design by hand. */
const MOVES: Readonly<Record<FlashStatus, readonly FlashStatus[]>> = {
  AVAILABLE: ['AVAILABLE', 'RESERVED', 'SOLD'],
  RESERVED: ['AVAILABLE', 'RESERVED', 'SOLD'],
  SOLD: ['AVAILABLE', 'RESERVED', 'SOLD', 'ARCHIVED'],
  ARCHIVED: ['SOLD', 'ARCHIVED'],
};

/** Changes a design's status. A client who was holding the design keeps the request, but loses the hold. */
export async function moveDesign(
  db: Database,
  owner: string,
  designId: string,
  { status: to, from }: FlashStatusBody,
): Promise<Flash> {
  await db.transaction(async (tx) => {
    const [design] = await tx
      .select({ status: ownDesignStatus, stored: status, availableUntil: flashDesigns.availableUntil })
      .from(flashDesigns)
      .where(and(eq(id, designId), eq(artistId, owner)))
      .for('update');
    if (!design) throw new HttpError('NOT_FOUND');
    // Making a design available again removes an end date that has passed.
    const isOver = to === 'AVAILABLE' && design.availableUntil !== null && isPast(design.availableUntil);
    if (design.status === to && !isOver) return;
    // The design may have become available because a client's hold expired. That isn't a conflicting change.
    const hasMoved = from !== undefined && ![design.status, design.stored].includes(from);
    if (hasMoved || !MOVES[design.status].includes(to)) throw new HttpError('STATE_CHANGED');
    await tx
      .update(flashDesigns)
      .set({
        status: to,
        heldBy: null,
        reservedUntil: to === 'RESERVED' ? isoNow(DAY) : null,
        archivedAt: to === 'ARCHIVED' ? isoNow() : null,
        ...(isOver && { availableUntil: null }),
      })
      .where(eq(id, designId));
  });
  return readDesign(db, designId);
}
