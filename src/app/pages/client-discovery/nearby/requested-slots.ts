import { STORAGE_KEYS, type StorageService } from '../../../core/device/storage.ts';

const WALKIN_ASKED_MAX = 40;

/** Ids of the open slots requested on this device without an account, newest first. */
export function askedIds(storage: StorageService): string[] {
  const stored = storage.getJson<unknown>(STORAGE_KEYS.walkinAsked);
  return Array.isArray(stored) ? stored.filter((id) => id && typeof id === 'string') : [];
}

export function rememberAsked(storage: StorageService, id: string): void {
  const others = askedIds(storage).filter((other) => other !== id);
  storage.setJson(STORAGE_KEYS.walkinAsked, [id, ...others].slice(0, WALKIN_ASKED_MAX));
}
