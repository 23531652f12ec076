import { Location } from '@angular/common';
import { DestroyRef, inject } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { NavigationStart, Router } from '@angular/router';
import { PlatformService } from '../device/platform.ts';
import { pathOf } from './route-meta.ts';
import { STEP_COUNT_KEY, stepCount } from './step-count.ts';

const STEP_KEY = 'vlStep';

type HistoryState = Readonly<Record<string, unknown>>;

/**
 * Stores the steps within a page as entries of the browser's history, so that its back button and a reload
 * respect them. Create it in an injection context. Pages with sheets use `InPageHistory` instead.
 */
export class StepHistory {
  private readonly location = inject(Location);
  private readonly isBrowser = inject(PlatformService).isBrowser;
  private pageUrl = this.location.path(true);

  /** `moved` is called after every move between the page's entries. The step is null on the first one. */
  constructor(moved: (step: string | null, state: HistoryState) => void) {
    if (!this.isBrowser) return;
    const subscription = this.location.subscribe(({ url, state }) => {
      if (url && url !== this.pageUrl) return;
      const entry = (state ?? {}) as HistoryState;
      moved(stepOf(entry), entry);
    });
    inject(DestroyRef).onDestroy(() => subscription.unsubscribe());
    // "Back" skips all entries of the page by their count. Keep the count when the page replaces its URL, for
    // example to store a filter.
    const router = inject(Router);
    router.events.pipe(takeUntilDestroyed()).subscribe((event) => {
      if (!(event instanceof NavigationStart) || pathOf(event.url) !== pathOf(router.url)) return;
      const extras = router.currentNavigation()?.extras;
      if (extras?.replaceUrl) extras.state ??= this.state();
    });
  }

  /** Returns the step to restore after a reload, or when the user returns to the page. */
  initial(): { step: string; data: HistoryState } | null {
    if (!this.isBrowser || this.location.path(true) !== this.pageUrl) return null;
    const data = this.state();
    const step = stepOf(data);
    return step === null ? null : { step, data };
  }

  push(step: string, data: HistoryState = {}): void {
    if (!this.isBrowser) return;
    this.pageUrl = this.location.path(true);
    const count = stepCount(this.location) + 1;
    this.location.go(this.pageUrl, '', {
      ...this.state(),
      ...data,
      [STEP_KEY]: step,
      [STEP_COUNT_KEY]: count,
    });
  }

  /** Goes back one step. Returns false on the page's first entry. */
  pop(): boolean {
    if (!this.isBrowser || stepOf(this.state()) === null) return false;
    this.location.back();
    return true;
  }

  private state(): HistoryState {
    return (this.location.getState() ?? {}) as HistoryState;
  }
}

function stepOf(state: HistoryState): string | null {
  const step = state[STEP_KEY];
  return typeof step === 'string' ? step : null;
}
