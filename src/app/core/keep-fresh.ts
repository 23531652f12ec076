import { DOCUMENT, inject } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { fromEvent, interval, merge } from 'rxjs';
import { PlatformService } from './platform.ts';

export const FRESH_MS = 5 * 60_000;

/**
 * For a page that people leave open for hours: asks again for what others change, every few minutes or as often as
 * given while it is in sight, and at once when somebody comes back to it later. Called while the page is being created.
 */
export function keepFresh(ask: () => void, everyMs = FRESH_MS): void {
  if (!inject(PlatformService).isBrowser) return;
  const document = inject(DOCUMENT);
  let askedAt = Date.now();
  // Looked at more often than asked: a timer that comes a moment early would else wait for a whole round more.
  merge(interval(everyMs / 10), fromEvent(document, 'visibilitychange'))
    .pipe(takeUntilDestroyed())
    .subscribe(() => {
      if (document.visibilityState !== 'visible' || Date.now() - askedAt < everyMs) return;
      askedAt = Date.now();
      ask();
    });
}
