import { STORAGE_KEYS, type StorageService } from '../../../core/device/storage.ts';

const MAX_REMEMBERED_SLOTS = 40;

/** Ids of the open slots requested on this device without an account, newest first. */
export function requestedSlotIds(storage: StorageService): string[] {
  const stored = storage.getJson<unknown>(STORAGE_KEYS.walkinAsked);
  return Array.isArray(stored) ? stored.filter((id) => id && typeof id === 'string') : [];
}

export function rememberRequestedSlot(storage: StorageService, id: string): void {
  const others = requestedSlotIds(storage).filter((other) => other !== id);
  storage.setJson(STORAGE_KEYS.walkinAsked, [id, ...others].slice(0, MAX_REMEMBERED_SLOTS));
}
