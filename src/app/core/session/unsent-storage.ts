import { STORAGE_KEYS, type StorageService } from '../device/storage.ts';
import { unsentImages } from '../device/unsent-images.ts';

/** Text or a message typed on this device that hasn't been sent yet. */
export interface UnsentRecord {
  /** Id of the author's account. Null for a visitor. */
  readonly owner: string | null;
}

const LISTS = [STORAGE_KEYS.words, STORAGE_KEYS.messages] as const;

export function readUnsent<T extends UnsentRecord>(
  storage: StorageService,
  list: (typeof LISTS)[number],
): T[] | null {
  const stored = storage.getJson<unknown>(list);
  return Array.isArray(stored) ? stored : null;
}

/**
 * Deletes unsent texts and messages from the device: all of them on sign-out, and those of other accounts
 * when `keptFor` signs in. After a session has expired they stay, so that the same user finds them again.
 */
export function clearUnsent(storage: StorageService, keptFor?: string): void {
  for (const list of LISTS) {
    if (keptFor === undefined) {
      storage.remove(list);
      continue;
    }
    const written = readUnsent(storage, list) ?? [];
    const kept = written.filter(({ owner }) => owner === null || owner === keptFor);
    if (kept.length < written.length) storage.setJson(list, kept);
  }
  const left = readUnsent<UnsentRecord & { readonly id: string }>(storage, STORAGE_KEYS.messages) ?? [];
  void unsentImages.keepOnly(left.map(({ id }) => id));
}
