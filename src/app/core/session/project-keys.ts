import { STORAGE_KEYS, type StorageService } from '../storage.ts';

/** The keys of the projects that the device remembers, newest first, or of those that belong to an account. */
export function projectKeys(
  storage: StorageService,
  list: 'projectTokens' | 'projectOwned' = 'projectTokens',
): string[] {
  const stored = storage.getJson<unknown>(STORAGE_KEYS[list]);
  return Array.isArray(stored) ? stored.filter((key) => typeof key === 'string') : [];
}

/** The addresses that were given with sent projects on this device, by the projects' keys. */
export function sentAddresses(storage: StorageService): Readonly<Record<string, string>> {
  return storage.getJson<Record<string, string>>(STORAGE_KEYS.projectSentTo) ?? {};
}

/** Keeps no more than the addresses of these projects. */
export function keepSentAddresses(
  storage: StorageService,
  keys: readonly string[],
  addresses = sentAddresses(storage),
): void {
  const kept = Object.entries(addresses).filter(([key]) => keys.includes(key));
  if (kept.length) storage.setJson(STORAGE_KEYS.projectSentTo, Object.fromEntries(kept));
  else storage.remove(STORAGE_KEYS.projectSentTo);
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
  keepSentAddresses(storage, others);
  storage.setJson(STORAGE_KEYS.projectOwned, kept);
  if (draft === null || !gone.includes(draft)) return;
  storage.remove(STORAGE_KEYS.projectActive);
  storage.remove(STORAGE_KEYS.projectLocal);
}
