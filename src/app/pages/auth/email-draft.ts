import { Injectable, signal } from '@angular/core';

/** The email address typed so far, shared by the sign-in pages so that the user types it only once. */
@Injectable({ providedIn: 'root' })
export class EmailDraftService {
  readonly value = signal('');
}
