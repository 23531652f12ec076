import { inject, untracked } from '@angular/core';
import { StorageService } from '../../core/device/storage.ts';
import { AuthService } from '../../core/session/auth.ts';
import { projectTokens } from '../../core/session/project-tokens.ts';

/**
 * Returns a getter for the tokens of the projects on this device. The boards send them, so that the server
 * can mark what a visitor has requested without an account. Undefined for signed-in users, whose requests the
 * server knows.
 * Call it in an injection context.
 */
export function ownProjectTokens(): () => string | undefined {
  const auth = inject(AuthService);
  const storage = inject(StorageService);
  return () => (untracked(auth.isAuthenticated) ? undefined : projectTokens(storage).join(','));
}
