import { Injectable, inject, signal } from '@angular/core';
import type { DirectoryResult } from '../../../../contract/directory.ts';
import { RefreshCoordinator } from '../../core/pull-to-refresh/refresh-coordinator.ts';
import { MAX_AGE_MS } from '../../core/server-state/polling.ts';
import { DEFAULT_DIRECTORY_FILTERS, type DirectoryFilters } from './filters.ts';

const MAX_CACHED = 8;

/**
 * The directory's filters, kept while the app runs. The first pages of recent lists are cached for some
 * minutes.
 */
@Injectable({ providedIn: 'root' })
export class DirectoryFilterStore {
  private readonly current = signal(DEFAULT_DIRECTORY_FILTERS);
  readonly filters = this.current.asReadonly();
  /** First pages by cache key, newest last. */
  private readonly pages = new Map<string, { readonly page: DirectoryResult; readonly at: number }>();

  constructor() {
    inject(RefreshCoordinator).begun.subscribe(() => this.pages.clear());
  }

  setStyle(style: string | null): void {
    this.change({ style });
  }

  setCity(city: DirectoryFilters['city']): void {
    this.change({ city });
  }

  setAvailability(availability: DirectoryFilters['availability']): void {
    this.change({ availability });
  }

  setNear(near: boolean): void {
    this.change({ near });
  }

  setFromUrl(filters: Omit<DirectoryFilters, 'near'>): void {
    this.change(filters);
  }

  /** Resets all filters except `near`, which only sorts the cities. */
  clear(): void {
    this.change({ ...DEFAULT_DIRECTORY_FILTERS, near: this.current().near });
  }

  cached(key: string): DirectoryResult | null {
    const kept = this.pages.get(key);
    return kept && Date.now() - kept.at < MAX_AGE_MS ? kept.page : null;
  }

  remember(key: string, page: DirectoryResult): void {
    this.pages.delete(key);
    this.pages.set(key, { page, at: Date.now() });
    const [oldest] = this.pages.keys();
    if (this.pages.size > MAX_CACHED) this.pages.delete(oldest);
  }

  private change(change: Partial<DirectoryFilters>): void {
    this.current.update((filters) => ({ ...filters, ...change }));
  }
}
