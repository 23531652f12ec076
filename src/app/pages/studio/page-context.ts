import { type Signal, computed, effect, inject, signal, untracked } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import type { Studio } from '../../../../contract/studios.ts';
import { errorText } from '../../core/http/http.ts';
import { pollWhileVisible } from '../../core/server-state/polling.ts';
import { RefetchTrigger } from '../../core/server-state/refetch-trigger.ts';
import { DEFAULT_TIME_ZONE, toDateKey, type DateKey } from '../../domain/dates/day-keys.ts';
import { StudioStore } from './studio-store.ts';

/** Data and functions that all pages of a studio share. */
export interface StudioPageContext {
  readonly store: StudioStore;
  /** Null until the studio from the page's URL has loaded. */
  readonly studio: Signal<Studio | null>;
  readonly tz: Signal<string>;
  /** The current date in the studio. It is updated after midnight, because a page can stay open for days. */
  readonly today: Signal<DateKey>;
  readonly failed: Signal<boolean>;
  /** The server's explanation of the failure, or an empty string. */
  readonly reason: Signal<string>;
  readonly retry: () => void;
}

interface ContextOptions {
  /** Reloads the studio even if it is already open. */
  readonly refresh?: boolean;
}

/** Opens the studio from the page's URL. Must be called in an injection context. */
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
  pollWhileVisible(() => now.set(Date.now()));
  const open = (force: boolean) => {
    failure.set(null);
    store.open(id(), force).catch((error: unknown) => failure.set(error));
  };
  inject(RefetchTrigger)
    .pipe(takeUntilDestroyed())
    .subscribe(() => {
      if (failed()) open(true);
      // Don't refresh during the first load: the page is waiting for that response, and a failed refresh would
      // go unnoticed.
      else if (studio()) store.refreshQuietly();
    });
  // Runs only once. It is an effect because `id` isn't available yet while the page is being created.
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

/** Path of the studio's home page, or of another of its pages. */
export function studioPath(id: string, ...segments: string[]): string {
  return ['/studio', ...[id, ...segments].map(encodeURIComponent)].join('/');
}
