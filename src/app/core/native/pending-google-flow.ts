import { inject, Injectable } from '@angular/core';
import { STORAGE_KEYS, StorageService } from '../device/storage.ts';

/** How long the app waits for the callback. The same as on the server. */
const LIFETIME = 10 * 60_000;

interface SignIn {
  /** Return path after the sign-in. */
  readonly ritorno?: string;
  /**
   * Proves that the app has started this sign-in. It never appears in a URL. So if the callback URL is
   * intercepted, its code is useless.
   */
  readonly secret: string;
}

interface Begun extends Partial<SignIn> {
  readonly until: number;
}

/**
 * Remembers that a Google sign-in or the linking of a calendar has started in the phone's browser, until the
 * callback arrives.
 */
@Injectable({ providedIn: 'root' })
export class PendingGoogleFlow {
  private readonly storage = inject(StorageService);

  expect(signIn?: SignIn): void {
    // Stored on the device, because Android may end the app while its browser is in front.
    const begun: Begun = { ...signIn, until: Date.now() + LIFETIME };
    this.storage.setJson(STORAGE_KEYS.googleSignIn, begun);
  }

  /** Returns what was started, or null if the app isn't waiting for a callback. */
  expected(): Begun | null {
    const begun = this.storage.getJson<Begun>(STORAGE_KEYS.googleSignIn);
    return begun && Date.now() < begun.until ? begun : null;
  }

  forget(): void {
    this.storage.remove(STORAGE_KEYS.googleSignIn);
  }
}
