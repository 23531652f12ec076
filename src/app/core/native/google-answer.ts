import { inject, Injectable } from '@angular/core';
import { STORAGE_KEYS, StorageService } from '../storage.ts';

/** As long as the server, too, holds what has begun. */
const LIFETIME = 10 * 60_000;

interface Begun {
  /** Where a sign-in leads afterwards. */
  readonly ritorno?: string;
  readonly until: number;
}

/** What has begun at Google in the phone's browser, a sign-in or a link to a calendar, and may still come back. */
@Injectable({ providedIn: 'root' })
export class GoogleAnswer {
  private readonly storage = inject(StorageService);

  expect(ritorno?: string): void {
    // Android may close the app while its browser is in front.
    const begun: Begun = { ritorno, until: Date.now() + LIFETIME };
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
