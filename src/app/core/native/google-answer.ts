import { inject, Injectable } from '@angular/core';
import { STORAGE_KEYS, StorageService } from '../storage.ts';

/** As long as the server, too, holds what has begun. */
const LIFETIME = 10 * 60_000;

interface SignIn {
  /** Where it leads afterwards. */
  readonly ritorno?: string;
  /** Never in an address: what comes back through one is worth nothing without it. */
  readonly secret: string;
}

interface Begun extends Partial<SignIn> {
  readonly until: number;
}

/** What has begun at Google in the phone's browser, a sign-in or a link to a calendar, and may still come back. */
@Injectable({ providedIn: 'root' })
export class GoogleAnswer {
  private readonly storage = inject(StorageService);

  expect(signIn?: SignIn): void {
    // Android may close the app while its browser is in front.
    const begun: Begun = { ...signIn, until: Date.now() + LIFETIME };
    this.storage.setJson(STORAGE_KEYS.googleSignIn, begun);
  }

  /** Null when nobody here waits for one. */
  expected(): Begun | null {
    const begun = this.storage.getJson<Begun>(STORAGE_KEYS.googleSignIn);
    return begun && Date.now() < begun.until ? begun : null;
  }

  forget(): void {
    this.storage.remove(STORAGE_KEYS.googleSignIn);
  }
}
