import { inject, untracked } from '@angular/core';
import { AuthService } from '../../core/session/auth.ts';
import { projectKeys } from '../../core/session/project-keys.ts';
import { StorageService } from '../../core/storage.ts';

/**
 * Tells a board what somebody without an account has sent from this device; of accounts the server knows it.
 * Called while its page is being created.
 */
export function deviceTokens(): () => string | undefined {
  const auth = inject(AuthService);
  const storage = inject(StorageService);
  return () => (untracked(auth.isAuthenticated) ? undefined : projectKeys(storage).join(','));
}
