import { Location } from '@angular/common';
import { Injectable, afterRenderEffect, inject } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { NavigationStart, Router } from '@angular/router';
import { BACK_NAVIGATION } from './back-navigation.ts';
import { ScrollService } from './scroll.ts';

/** So many pixels a page may still move by itself, when something above the list comes late. */
const SETTLING = 200;

/** How far down each list was when something in it was opened, by the address of its page. */
@Injectable({ providedIn: 'root' })
class LeftPlaces extends Map<string, number> {}

/** Whether somebody returns to the page that is being created. */
export function comesBack(): boolean {
  const navigation = inject(Router).currentNavigation();
  return navigation?.trigger === 'popstate' || navigation?.extras.info === BACK_NAVIGATION;
}

/**
 * Whoever opens something in a long list and comes back goes on where they were, as soon as the `rows` reach that
 * far. Called while the list's page is being created.
 */
export function keepListPlace(rows: () => readonly unknown[]): void {
  const places = inject(LeftPlaces);
  const location = inject(Location);
  const router = inject(Router);
  const scroll = inject(ScrollService);

  router.events.pipe(takeUntilDestroyed()).subscribe((event) => {
    // The browser's own steps have changed the address already.
    if (event instanceof NavigationStart && event.navigationTrigger === 'imperative') {
      places.set(location.path(), scroll.container()?.scrollTop ?? 0);
    }
  });

  const goal = comesBack() ? (places.get(location.path()) ?? 0) : 0;
  let reached = 0;
  afterRenderEffect(() => {
    const container = scroll.container();
    if (!rows().length || !container || reached >= goal) return;
    // The visitor has gone elsewhere meanwhile. Down goes the browser too: it stays with the footer while rows come above.
    const moved = container.scrollTop - reached;
    if ((reached ? -moved : moved) > SETTLING) return;
    container.scrollTop = goal;
    reached = container.scrollTop;
  });
}
