import { DOCUMENT, Injectable, inject } from '@angular/core';
import { Subject } from 'rxjs';
import { PlatformService } from './platform.ts';

/**
 * Told when the server refuses something because the record has changed, when a phone opens a link or a notification, and
 * when the device is online again: whatever is shown is then read again, and whatever couldn't be.
 */
@Injectable({ providedIn: 'root' })
export class Outdated extends Subject<void> {
  constructor() {
    super();
    if (!inject(PlatformService).isBrowser) return;
    inject(DOCUMENT).defaultView?.addEventListener('online', () => this.next());
  }
}
