import { type Signal, afterRenderEffect, computed, inject, signal } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { ScrollService } from './navigation/scroll.ts';

/** Fills whole rows of two and of three cards. */
const STEP = 12;
/** So near to the end of what is drawn, in pixels, more of it follows. */
const NEAR_END = 1600;

/**
 * The part of a long list that is drawn: it grows ahead of whoever scrolls down, since hundreds of cards at once keep
 * a phone busy for seconds. For cards that may be of any height; rows go into `vl-rows-in-reach`. Called while the
 * page is being created.
 */
export function drawnSoFar<T>(list: () => readonly T[]): Signal<readonly T[]> {
  const scroll = inject(ScrollService);
  const count = signal(STEP);
  const grow = (more: (drawn: number) => number) => {
    const container = scroll.container();
    if (!container || count() >= list().length) return;
    const below = container.scrollHeight - container.scrollTop - container.clientHeight;
    if (below < NEAR_END) count.update((drawn) => drawn + more(drawn));
  };
  scroll.scroll$.pipe(takeUntilDestroyed()).subscribe(() => grow(() => STEP));
  // Last, so that `keepListPlace` has gone as far as it gets with what is drawn. Twice as much each time: Angular
  // renders only ten times in a row.
  afterRenderEffect({ read: () => grow((drawn) => drawn) });
  return computed(() => list().slice(0, count()));
}
