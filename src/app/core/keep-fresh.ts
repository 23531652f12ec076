import { DOCUMENT, inject } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { type Observable, filter, fromEvent, interval, merge, of, switchMap, take, timer } from 'rxjs';
import { PlatformService } from './platform.ts';

export const FRESH_MS = 5 * 60_000;
const FIRST_PAUSE_MS = 3000;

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

/**
 * Tells when to ask again for what nobody has answered, after so many `repeats` in vain: later each time, for the server
 * may be down, and not at one moment with all others whom it has left alone. Only for somebody who looks, and never
 * without a network: once it is back, all that is shown is read anew.
 */
export function timeToAskAgain(repeats: number): Observable<unknown> {
  const isSeen = () => (document.hidden ? fromEvent(document, 'visibilitychange').pipe(take(1)) : of(null));
  const longest = Math.min(FIRST_PAUSE_MS * 2 ** repeats, FRESH_MS);
  return timer(longest * (1 - Math.random() / 3)).pipe(
    switchMap(isSeen),
    filter(() => navigator.onLine),
  );
}
