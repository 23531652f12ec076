import { type Signal, computed, effect, inject, signal, untracked } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import type { Studio } from '../../../../contract/studios.ts';
import { errorText } from '../../core/http.ts';
import { keepFresh } from '../../core/keep-fresh.ts';
import { Outdated } from '../../core/outdated.ts';
import { DEFAULT_TIME_ZONE, toDateKey, type DateKey } from '../../domain/day-keys.ts';
import { StudioStore } from './studio-store.ts';

/** What every page of a studio stands on. */
export interface StudioPageContext {
  readonly store: StudioStore;
  /** Null until the record of the page's own studio is there. */
  readonly studio: Signal<Studio | null>;
  readonly tz: Signal<string>;
  /** Goes on past midnight: at the counter a page stays open for days. */
  readonly today: Signal<DateKey>;
  readonly failed: Signal<boolean>;
  /** What the server says to that, if anything. */
  readonly reason: Signal<string>;
  readonly retry: () => void;
}

interface ContextOptions {
  /** Reads the studio anew, also when it is open already. */
  readonly refresh?: boolean;
}

/** Opens the studio of the page's address. For a page being created. */
export function studioPageContext(
  id: Signal<string>,
  { refresh = false }: ContextOptions = {},
): StudioPageContext {
  const store = inject(StudioStore);
  const failure = signal<unknown>(null);
  const failed = computed(() => failure() !== null);
  const studio = computed(() => {
    const open = store.studio();
    return open?.id === id() ? open : null;
  });
  const tz = computed(() => studio()?.timezone || DEFAULT_TIME_ZONE);
  const now = signal(Date.now());
  keepFresh(() => now.set(Date.now()));
  const open = (force: boolean) => {
    failure.set(null);
    store.open(id(), force).catch((error: unknown) => failure.set(error));
  };
  inject(Outdated)
    .pipe(takeUntilDestroyed())
    .subscribe(() => {
      if (failed()) open(true);
      // While it is first being read, the page waits for that answer: nobody would hear of another one that fails.
      else if (studio()) store.refreshQuietly();
    });
  // Once: while the page is being created, nobody knows its address yet.
  effect(() => untracked(() => open(refresh)));
  return {
    store,
    studio,
    tz,
    today: computed(() => toDateKey(tz(), now())),
    failed,
    reason: computed(() => errorText(failure(), '')),
    retry: () => open(true),
  };
}

/** The address of a studio's day, or of another of its pages. */
export function studioPath(id: string, ...segments: string[]): string {
  return ['/studio', ...[id, ...segments].map(encodeURIComponent)].join('/');
}
