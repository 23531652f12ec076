import type { Flash, FlashStatus } from '../../../../../contract/discovery.ts';
import type { FlashAction } from '../../../domain/artists/flash-status.ts';
import { HOUR_MS } from '../../../domain/dates/day-keys.ts';

/** How long a design stays reserved when its artist reserves it. */
const FLASH_HOLD_HOURS = 24;

/** Status of a design after each of the artist's actions. */
const STATUS_AFTER: Partial<Record<FlashAction, FlashStatus>> = {
  RESERVE: 'RESERVED',
  SELL: 'SOLD',
  ARCHIVE: 'ARCHIVED',
  RESTORE: 'SOLD',
};

export function flashVerbStatus(verb: FlashAction): FlashStatus | null {
  return STATUS_AFTER[verb] ?? null;
}

/** Only sold designs can be archived, and archived designs can only become sold again. */
export function flashMoveAllowed(from: FlashStatus, to: FlashStatus): boolean {
  if (from === to) return true;
  return to === 'ARCHIVED' ? from === 'SOLD' : from !== 'ARCHIVED' || to === 'SOLD';
}

/** Returns the design as the server will return it, for the optimistic update. */
export function withFlashStatus(flash: Flash, status: FlashStatus, now = Date.now()): Flash {
  const instant = (time: number) => new Date(time).toISOString();
  return {
    ...flash,
    status,
    reservedUntil: status === 'RESERVED' ? instant(now + FLASH_HOLD_HOURS * HOUR_MS) : null,
    archivedAt: status === 'ARCHIVED' ? instant(now) : null,
  };
}

export function replaceById<T extends { readonly id: string }>(list: readonly T[], item: T): T[] {
  return list.map((other) => (other.id === item.id ? item : other));
}

/** Moves or adds an item to the given index. An index past the end puts it last. */
export function insertAtIndex<T extends { readonly id: string }>(
  list: readonly T[],
  item: T,
  index: number,
): T[] {
  const others = list.filter(({ id }) => id !== item.id);
  return others.toSpliced(Math.max(0, index), 0, item);
}
