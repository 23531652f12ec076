import { type Injector, type Signal, runInInjectionContext } from '@angular/core';
import type { ClaimedArtist } from '../../../../contract/directory.ts';
import { STORAGE_KEYS, StorageService } from '../../core/device/storage.ts';
import type { BriefFit } from './brief-fit.ts';

export function hasBegunBrief(storage: StorageService): boolean {
  return [STORAGE_KEYS.projectLocal, STORAGE_KEYS.projectActive].some((key) => storage.get(key) !== null);
}

/**
 * Compares the artist with the brief begun on this device. The code for briefs is loaded only if there is
 * one.
 */
export async function fitOfBegunBrief(
  artist: Signal<ClaimedArtist | null>,
  injector: Injector,
): Promise<BriefFit | null> {
  const storage = injector.get(StorageService);
  await storage.init();
  if (!hasBegunBrief(storage)) return null;
  try {
    const module = await import('./brief-fit.ts');
    const fit = runInInjectionContext(injector, () => new module.BriefFit(artist));
    await fit.restore();
    return fit;
  } catch {
    // The device is offline, or the page has been left. The comparison is optional.
    return null;
  }
}
