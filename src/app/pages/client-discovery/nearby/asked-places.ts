import { STORAGE_KEYS, type StorageService } from '../../../core/storage.ts';

const WALKIN_ASKED_MAX = 40;

/** The free places that somebody without an account has asked for on this device, newest first. */
export function askedIds(storage: StorageService): string[] {
  const stored = storage.getJson<unknown>(STORAGE_KEYS.walkinAsked);
  return Array.isArray(stored) ? stored.filter((id) => id && typeof id === 'string') : [];
}

export function rememberAsked(storage: StorageService, id: string): void {
  const others = askedIds(storage).filter((other) => other !== id);
  storage.setJson(STORAGE_KEYS.walkinAsked, [id, ...others].slice(0, WALKIN_ASKED_MAX));
}
