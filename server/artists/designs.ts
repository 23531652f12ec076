import { sql } from 'drizzle-orm';
import type { FlashStatus } from '../../contract/discovery.ts';
import { artistSettings, flashDesigns } from '../database/schema/artists.ts';
import { areBooksOpen, BOOKS, booksStatus, type Books } from './books.ts';

const { status, availableUntil, heldBy, reservedUntil } = flashDesigns;

/**
 * One that a client's request holds is on offer again when the hold runs out; one that the artist reserved by
 * hand stays reserved.
 */
export const isOnOffer = sql`(${status} = 'AVAILABLE'
  OR (${status} = 'RESERVED' AND ${heldBy} IS NOT NULL AND ${reservedUntil} <= now()))`;
const isInTime = sql`coalesce(${availableUntil} > now(), true)`;

/** Whether a client can ask for the design. */
export const isDesignFree = sql<boolean>`(${isOnOffer} AND ${isInTime})`;

/** The status as clients read it: what is no longer offered is off the wall. */
export const designStatus = sql<FlashStatus>`(CASE
  WHEN NOT ${isOnOffer} THEN ${status} WHEN ${isInTime} THEN 'AVAILABLE' ELSE 'ARCHIVED' END)`;

/** The status as the artist reads it, who decides what becomes of a design after its last day. */
export const ownDesignStatus = sql<FlashStatus>`(CASE WHEN ${isOnOffer} THEN 'AVAILABLE' ELSE ${status} END)`;

/** The columns that say whether an artist takes requests for ready designs. */
export const FLASH_TERMS = {
  ...BOOKS,
  acceptsFlash: artistSettings.acceptsFlash,
  flashWhenBooksClosed: artistSettings.flashWhenBooksClosed,
};

interface FlashTerms extends Books {
  readonly acceptsFlash: boolean;
  readonly flashWhenBooksClosed: boolean;
}

/** The same for a free design, in a query that joins the settings. */
export const canBeAskedFor = sql`(${isDesignFree} AND ${artistSettings.acceptsFlash}
  AND (${artistSettings.flashWhenBooksClosed} OR ${areBooksOpen}))`;

export function takesFlash({ acceptsFlash, flashWhenBooksClosed, ...books }: FlashTerms): boolean {
  return acceptsFlash && (flashWhenBooksClosed || booksStatus(books) === 'OPEN');
}
