import { DOCUMENT, Injectable, inject } from '@angular/core';
import { Subject } from 'rxjs';
import { PlatformService } from '../device/platform.ts';

/**
 * Emits when the data on screen may be outdated, so that every `ServerResource` reloads:
 *
 * - after a write that got no response, or was rejected because the record has changed or is gone
 * - when a link or a notification opens the native app
 * - when the device is back online
 */
@Injectable({ providedIn: 'root' })
export class RefetchTrigger extends Subject<void> {
  constructor() {
    super();
    if (!inject(PlatformService).isBrowser) return;
    inject(DOCUMENT).defaultView?.addEventListener('online', () => this.next());
  }
}
