import { Injectable, inject, signal } from '@angular/core';
import { STORAGE_KEYS, StorageService } from '../../../core/device/storage.ts';

type OfferedMap = Readonly<Record<string, readonly string[]>>;

const STORAGE_KEY = STORAGE_KEYS.calendarOffered;
const OFFERED_SLOTS_KEPT = 30;

/** Remembers on this device which open slots were offered to whom. */
@Injectable()
export class SentOffers {
  private readonly storage = inject(StorageService);
  private readonly offered = signal(readOfferedMap(this.storage.getJson(STORAGE_KEY)));

  has(slotId: string, key: string): boolean {
    return this.offered()[slotId]?.includes(key) ?? false;
  }

  add(slotId: string, key: string): void {
    this.offered.update((offered) => recordOffer(offered, slotId, key));
    this.storage.setJson(STORAGE_KEY, this.offered());
  }
}

/** Reads the stored offers, and skips invalid data. */
export function readOfferedMap(stored: unknown): OfferedMap {
  if (typeof stored !== 'object' || stored === null || Array.isArray(stored)) return {};
  return Object.fromEntries(
    Object.entries(stored).flatMap(([slotId, keys]: [string, unknown]) =>
      Array.isArray(keys) ? [[slotId, keys.filter((key) => typeof key === 'string')]] : [],
    ),
  );
}

/** Adds an offer, and keeps only the slots that were offered most recently. */
export function recordOffer(offered: OfferedMap, slotId: string, key: string): OfferedMap {
  const { [slotId]: known = [], ...others } = offered;
  const keys = [...new Set([...known, key])];
  return Object.fromEntries([...Object.entries(others), [slotId, keys]].slice(-OFFERED_SLOTS_KEPT));
}
