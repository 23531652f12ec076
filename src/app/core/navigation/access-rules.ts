import type { StudioPermissions } from '../../../../contract/studios.ts';
import { STORAGE_KEYS, type StorageService } from '../device/storage.ts';
import { projectTokens } from '../session/project-tokens.ts';
import type { StudioGate } from './route-data.ts';
import { pathOf } from './route-meta.ts';

/** Every member may pass the gate `hub`. The others have the name of the required permission, except for `consensi`. */
export function gateAllows(permissions: StudioPermissions | null | undefined, gate?: StudioGate): boolean {
  if (!gate) return true;
  if (!permissions) return false;
  return gate === 'hub' || permissions[gate === 'consensi' ? 'consents' : gate] === true;
}

/**
 * Whether this device has a project, sent or in progress. If so, visitors can open the list of projects
 * without an account.
 */
export function deviceHasProjects(storage: StorageService): boolean {
  if (projectTokens(storage).length) return true;
  const draft = storage.getJson<{ readonly empty?: boolean }>(STORAGE_KEYS.projectLocal);
  return draft !== null && draft.empty !== true;
}

/** Whether only signed-in users can open the URL. */
export function isProtectedPath(url: string): boolean {
  return /^\/(accedi\/conferma-email|app\/(appuntamenti|avvisi|account)|artista|studio)(\/|$)/.test(
    pathOf(url),
  );
}

export function isProjectsListPath(url: string): boolean {
  return /^\/app\/progetti\/?$/.test(pathOf(url));
}
