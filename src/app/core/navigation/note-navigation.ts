import type { Router } from '@angular/router';

/** Marks a navigation by which a page only notes in its address what it shows: nothing scrolls, no sheet closes. */
export const NOTE_NAVIGATION = {};

/** Whether the navigation that is under way is one. */
export function isNote(router: Router): boolean {
  return router.currentNavigation()?.extras.info === NOTE_NAVIGATION;
}
