import { Injectable, signal } from '@angular/core';

/** The address that somebody has begun to type, so that no sign-in page asks for it twice. */
@Injectable({ providedIn: 'root' })
export class EmailDraftService {
  readonly value = signal('');
}
