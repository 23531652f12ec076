import { Injectable, inject, signal } from '@angular/core';
import type { RequestCounts, RequestList, RequestTab } from '../../../../contract/requests.ts';
import { AuthService } from '../../core/session/auth.ts';
import { shiftTabCounts } from './request-tabs.ts';

/** Keeps the artist's lists from one visit to the next, so that they stand there at once while fresh ones load. */
@Injectable({ providedIn: 'root' })
export class ArtistRequestsStore {
  readonly lastTab = signal<RequestTab>('nuove');
  /** What each tab held last; a tab that is missing was never loaded, or has changed since. */
  readonly pages = signal<Readonly<Partial<Record<RequestTab, RequestList>>>>({});
  readonly counts = signal<RequestCounts | null>(null);

  constructor() {
    inject(AuthService).events.subscribe(() => this.clear());
  }

  remember(tab: RequestTab, list: RequestList): void {
    this.pages.update((pages) => ({ ...pages, [tab]: list }));
    this.counts.set(list.counts);
  }

  /** After a request went from one tab to another. The counts stay until the next list brings new ones. */
  invalidate(): void {
    this.pages.set({});
  }

  /** Requests went to another tab, or off the list: they leave the list that is shown at once. */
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
