import { DOCUMENT, inject } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { type Observable, filter, fromEvent, interval, merge, of, switchMap, take, timer } from 'rxjs';
import { PlatformService } from '../device/platform.ts';

export const MAX_AGE_MS = 5 * 60_000;
const INITIAL_BACKOFF_MS = 3000;

/**
 * Polling for pages that stay open for hours. Calls `ask` every `everyMs` while the page is visible. If it
 * was hidden for longer, calls it as soon as the page is visible again. Needs an injection context.
 */
export function pollWhileVisible(ask: () => void, everyMs = MAX_AGE_MS): void {
  if (!inject(PlatformService).isBrowser) return;
  const document = inject(DOCUMENT);
  let askedAt = Date.now();
  // Checks more often than `everyMs`: if a tick came slightly early, the refresh would otherwise be delayed
  // by a whole interval.
  merge(interval(everyMs / 10), fromEvent(document, 'visibilitychange'))
    .pipe(takeUntilDestroyed())
    .subscribe(() => {
      if (document.visibilityState !== 'visible' || Date.now() - askedAt < everyMs) return;
      askedAt = Date.now();
      ask();
    });
}

/**
 * Emits when it is time to retry a request that got no response. Uses exponential backoff with jitter, where
 * `repeats` is the number of retries so far. Waits until the page is visible. Emits nothing while offline,
 * because `RefetchTrigger` reloads everything once the device is back online.
 */
export function retryBackoff(repeats: number): Observable<unknown> {
  const isSeen = () => (document.hidden ? fromEvent(document, 'visibilitychange').pipe(take(1)) : of(null));
  const longest = Math.min(INITIAL_BACKOFF_MS * 2 ** repeats, MAX_AGE_MS);
  return timer(longest * (1 - Math.random() / 3)).pipe(
    switchMap(isSeen),
    filter(() => navigator.onLine),
  );
}
