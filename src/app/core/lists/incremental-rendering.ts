import { type Signal, afterRenderEffect, computed, inject, signal } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { ScrollService } from '../navigation/scroll.ts';

/** Number of cards added at a time. A multiple of 2 and 3, to fill rows of either length. */
const RENDER_BATCH_SIZE = 12;
/** Distance from the end of the rendered cards, in pixels, at which more are added. */
const LOAD_AHEAD_PX = 1600;

/**
 * Returns the part of a long list to render, which grows while the user scrolls down. Rendering hundreds of
 * cards at once would freeze a phone for seconds. Use it for cards of varying height, and `vl-virtual-rows`
 * for rows. Needs an injection context.
 */
export function renderIncrementally<T>(list: () => readonly T[]): Signal<readonly T[]> {
  const scroll = inject(ScrollService);
  const count = signal(RENDER_BATCH_SIZE);
  const grow = (more: (drawn: number) => number) => {
    const container = scroll.container();
    if (!container || count() >= list().length) return;
    const below = container.scrollHeight - container.scrollTop - container.clientHeight;
    if (below < LOAD_AHEAD_PX) count.update((drawn) => drawn + more(drawn));
  };
  scroll.scroll$.pipe(takeUntilDestroyed()).subscribe(() => grow(() => RENDER_BATCH_SIZE));
  // Runs in the last render phase, after `restoreScroll` has scrolled as far as it can. Doubles the number of
  // cards, because Angular stops after ten renders in a row.
  afterRenderEffect({ read: () => grow((drawn) => drawn) });
  return computed(() => list().slice(0, count()));
}
