import { STORAGE_KEYS, type StorageService } from '../device/storage.ts';

/**
 * Returns the tokens of the projects on this device, newest first. With `projectOwned`, only of those that
 * belong to an account.
 */
export function projectTokens(
  storage: StorageService,
  list: 'projectTokens' | 'projectOwned' = 'projectTokens',
): string[] {
  const stored = storage.getJson<unknown>(STORAGE_KEYS[list]);
  return Array.isArray(stored) ? stored.filter((key) => typeof key === 'string') : [];
}

/** Returns the email addresses that were entered for the projects sent from this device, by project token. */
export function sentAddresses(storage: StorageService): Readonly<Record<string, string>> {
  return storage.getJson<Record<string, string>>(STORAGE_KEYS.projectSentTo) ?? {};
}

/** Stores the email addresses of these projects, and deletes those of all others. */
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
 * Removes the projects of an account from the device, so that the next user doesn't find them. With
 * `keepsDraft`, the project in progress stays, because the session may have expired while the user was
 * writing.
 */
export function forgetOwnedProjects(storage: StorageService, { keepsDraft = false } = {}): void {
  const draft = storage.get(STORAGE_KEYS.projectActive);
  const owned = projectTokens(storage, 'projectOwned');
  const kept = owned.filter((key) => keepsDraft && key === draft);
  const gone = owned.filter((key) => !kept.includes(key));
  if (!gone.length) return;
  const others = projectTokens(storage).filter((key) => !gone.includes(key));
  storage.setJson(STORAGE_KEYS.projectTokens, others);
  keepSentAddresses(storage, others);
  storage.setJson(STORAGE_KEYS.projectOwned, kept);
  if (draft === null || !gone.includes(draft)) return;
  storage.remove(STORAGE_KEYS.projectActive);
  storage.remove(STORAGE_KEYS.projectLocal);
}
