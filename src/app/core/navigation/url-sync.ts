import type { Router } from '@angular/router';

/**
 * Pass it as `info` to a navigation that only updates the URL to match the page, such as its filters. The
 * page isn't scrolled, and its sheets stay open.
 */
export const URL_SYNC_NAVIGATION = {};

/** Whether the current navigation was marked with `URL_SYNC_NAVIGATION`. */
export function isUrlSync(router: Router): boolean {
  return router.currentNavigation()?.extras.info === URL_SYNC_NAVIGATION;
}
