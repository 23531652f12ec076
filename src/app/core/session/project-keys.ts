import { STORAGE_KEYS, type StorageService } from '../storage.ts';

/** The keys of the projects that the device remembers, newest first, or of those that belong to an account. */
export function projectKeys(
  storage: StorageService,
  list: 'projectTokens' | 'projectOwned' = 'projectTokens',
): string[] {
  const stored = storage.getJson<unknown>(STORAGE_KEYS[list]);
  return Array.isArray(stored) ? stored.filter((key) => typeof key === 'string') : [];
}

/**
 * Whoever opens the device next must not find the projects of an account that has left it. Somebody whose session
 * ended while they were writing keeps the draft.
 */
export function forgetOwnedProjects(storage: StorageService, { keepsDraft = false } = {}): void {
  const draft = storage.get(STORAGE_KEYS.projectActive);
  const owned = projectKeys(storage, 'projectOwned');
  const kept = owned.filter((key) => keepsDraft && key === draft);
  const gone = owned.filter((key) => !kept.includes(key));
  if (!gone.length) return;
  const others = projectKeys(storage).filter((key) => !gone.includes(key));
  storage.setJson(STORAGE_KEYS.projectTokens, others);
  storage.setJson(STORAGE_KEYS.projectOwned, kept);
  if (draft === null || !gone.includes(draft)) return;
  storage.remove(STORAGE_KEYS.projectActive);
  storage.remove(STORAGE_KEYS.projectLocal);
}
