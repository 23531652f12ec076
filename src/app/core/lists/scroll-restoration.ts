import { Location } from '@angular/common';
import { Injectable, afterRenderEffect, inject } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { NavigationStart, Router } from '@angular/router';
import { BACK_NAVIGATION } from '../navigation/back-navigation.ts';
import { ScrollService } from '../navigation/scroll.ts';

/**
 * How far the page may move by itself, in pixels, when content above the list loads late. If it has moved
 * further, the user has scrolled.
 */
const SETTLING = 200;

/** Scroll position of each list when the user left it, by the URL of its page. */
@Injectable({ providedIn: 'root' })
class ScrollPositions extends Map<string, number> {}

/** Whether the user is returning to the page that is being created, instead of opening it anew. */
export function isReturning(): boolean {
  const navigation = inject(Router).currentNavigation();
  return navigation?.trigger === 'popstate' || navigation?.extras.info === BACK_NAVIGATION;
}

/**
 * Restores the scroll position when the user returns to a long list, as soon as the list is long enough. Pass
 * the rendered `rows`. Needs an injection context.
 */
export function restoreScroll(rows: () => readonly unknown[]): void {
  const positions = inject(ScrollPositions);
  const location = inject(Location);
  const router = inject(Router);
  const scroll = inject(ScrollService);

  router.events.pipe(takeUntilDestroyed()).subscribe((event) => {
    // On "back" and "forward", the URL has already changed to the next page's.
    if (event instanceof NavigationStart && event.navigationTrigger === 'imperative') {
      positions.set(location.path(), scroll.container()?.scrollTop ?? 0);
    }
  });

  const goal = isReturning() ? (positions.get(location.path()) ?? 0) : 0;
  let reached = 0;
  afterRenderEffect(() => {
    const container = scroll.container();
    if (!rows().length || !container || reached >= goal) return;
    // Stop if the user has scrolled in the meantime. After the first step only scrolling up counts: the
    // browser itself scrolls down when rows are added above the footer.
    const moved = container.scrollTop - reached;
    if ((reached ? -moved : moved) > SETTLING) return;
    container.scrollTop = goal;
    reached = container.scrollTop;
  });
}
