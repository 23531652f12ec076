import { sql } from 'drizzle-orm';
import type { FlashStatus } from '../../contract/discovery.ts';
import { artistSettings, flashDesigns } from '../database/schema/artists.ts';
import { areBooksOpen, BOOKS, booksStatus } from './books.ts';

const { status, availableUntil, heldBy, reservedUntil } = flashDesigns;

/**
 * Matches designs that are neither reserved nor sold. A hold by a client's request expires; a reservation by
 * the artist doesn't.
 */
export const isOnOffer = sql`(${status} = 'AVAILABLE'
  OR (${status} = 'RESERVED' AND ${heldBy} IS NOT NULL AND ${reservedUntil} <= now()))`;
const isInTime = sql`coalesce(${availableUntil} > now(), true)`;

/** Whether a client can request the design. */
export const isDesignFree = sql<boolean>`(${isOnOffer} AND ${isInTime})`;

/** The status that clients see. A design past its last day counts as archived. */
export const designStatus = sql<FlashStatus>`(CASE
  WHEN NOT ${isOnOffer} THEN ${status} WHEN ${isInTime} THEN 'AVAILABLE' ELSE 'ARCHIVED' END)`;

/**
 * The status that the artist sees. It ignores the last day, after which the artist decides what happens to
 * the design.
 */
export const ownDesignStatus = sql<FlashStatus>`(CASE WHEN ${isOnOffer} THEN 'AVAILABLE' ELSE ${status} END)`;

/** Columns that decide whether an artist accepts requests for flash designs. */
export const FLASH_TERMS = {
  ...BOOKS,
  acceptsFlash: artistSettings.acceptsFlash,
  flashWhenBooksClosed: artistSettings.flashWhenBooksClosed,
};

type FlashTerms = Pick<typeof artistSettings.$inferSelect, keyof typeof FLASH_TERMS>;

/**
 * Whether a design is free and its artist accepts requests for flash designs. The query must join the
 * artist's settings.
 */
export const canBeAskedFor = sql`(${isDesignFree} AND ${artistSettings.acceptsFlash}
  AND (${artistSettings.flashWhenBooksClosed} OR ${areBooksOpen}))`;

export function takesFlash({ acceptsFlash, flashWhenBooksClosed, ...books }: FlashTerms): boolean {
  return acceptsFlash && (flashWhenBooksClosed || booksStatus(books) === 'OPEN');
}
