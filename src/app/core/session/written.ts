import { keptPictures } from '../kept-pictures.ts';
import { STORAGE_KEYS, type StorageService } from '../storage.ts';

/** What somebody has written on this device and nobody has received yet. */
export interface Written {
  /** The account of whoever wrote it; null for a visitor. */
  readonly owner: string | null;
}

const LISTS = [STORAGE_KEYS.words, STORAGE_KEYS.messages] as const;

export function writtenHere<T extends Written>(
  storage: StorageService,
  list: (typeof LISTS)[number],
): T[] | null {
  const stored = storage.getJson<unknown>(list);
  return Array.isArray(stored) ? stored : null;
}

/**
 * Whoever signs out takes their words along, and whoever signs in finds nobody else's. Those of a session that ended
 * elsewhere wait for the same person.
 */
export function forgetWritten(storage: StorageService, keptFor?: string): void {
  for (const list of LISTS) {
    if (keptFor === undefined) {
      storage.remove(list);
      continue;
    }
    const written = writtenHere(storage, list) ?? [];
    const kept = written.filter(({ owner }) => owner === null || owner === keptFor);
    if (kept.length < written.length) storage.setJson(list, kept);
  }
  const left = writtenHere<Written & { readonly id: string }>(storage, STORAGE_KEYS.messages) ?? [];
  void keptPictures.keepOnly(left.map(({ id }) => id));
}
