import { Injectable, inject, signal } from '@angular/core';
import type { RequestCounts, RequestList, RequestTab } from '../../../../contract/requests.ts';
import { AuthService } from '../../core/session/auth.ts';
import { shiftTabCounts } from './request-tabs.ts';

/** Caches the artist's request lists, so that they appear at once while fresh data is loading. */
@Injectable({ providedIn: 'root' })
export class ArtistRequestsStore {
  readonly lastTab = signal<RequestTab>('nuove');
  /** The cached list of each tab. Missing if it hasn't been loaded or is outdated. */
  readonly pages = signal<Readonly<Partial<Record<RequestTab, RequestList>>>>({});
  readonly counts = signal<RequestCounts | null>(null);

  constructor() {
    inject(AuthService).events.subscribe(() => this.clear());
  }

  remember(tab: RequestTab, list: RequestList): void {
    this.pages.update((pages) => ({ ...pages, [tab]: list }));
    this.counts.set(list.counts);
  }

  /**
   * Clears the cached lists after a request has moved to another tab. The counts stay until the next list is
   * loaded.
   */
  invalidate(): void {
    this.pages.set({});
  }

  /**
   * Removes requests from the current list after they have moved to another tab. If `to` is null, they have
   * left the list altogether.
   */
  moved(ids: readonly string[], to: RequestTab | null): void {
    const tab = this.lastTab();
    const list = this.pages()[tab];
    this.invalidate();
    if (!list) return;
    const gone = new Set(ids);
    const items = list.items.filter(({ id }) => !gone.has(id));
    const counts = shiftTabCounts(list.counts, tab, to, list.items.length - items.length);
    this.remember(tab, { items, counts });
  }

  clear(): void {
    this.lastTab.set('nuove');
    this.pages.set({});
    this.counts.set(null);
  }
}
