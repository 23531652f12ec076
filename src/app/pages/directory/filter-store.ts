import { Injectable, inject, signal } from '@angular/core';
import type { DirectoryResult } from '../../../../contract/directory.ts';
import { RefreshCoordinator } from '../../core/refresh-coordinator.ts';
import { DEFAULT_DIRECTORY_FILTERS, type DirectoryFilters } from './filters.ts';

const MAX_CACHED = 8;

/** The directory's filters and the first pages of its last lists, for as long as the application runs. */
@Injectable({ providedIn: 'root' })
export class DirectoryFilterStore {
  private readonly current = signal(DEFAULT_DIRECTORY_FILTERS);
  readonly filters = this.current.asReadonly();
  /** By filters, the newest last. */
  private readonly pages = new Map<string, DirectoryResult>();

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

  /** How cities are sorted is no filter, and stays. */
  clear(): void {
    this.change({ ...DEFAULT_DIRECTORY_FILTERS, near: this.current().near });
  }

  cached(key: string): DirectoryResult | null {
    return this.pages.get(key) ?? null;
  }

  remember(key: string, page: DirectoryResult): void {
    this.pages.delete(key);
    this.pages.set(key, page);
    const [oldest] = this.pages.keys();
    if (this.pages.size > MAX_CACHED) this.pages.delete(oldest);
  }

  private change(change: Partial<DirectoryFilters>): void {
    this.current.update((filters) => ({ ...filters, ...change }));
  }
}
