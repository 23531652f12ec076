import { Injectable } from '@angular/core';
import { Subject } from 'rxjs';

/** Minimum duration of a refresh. A shorter one looks like a flicker. */
export const REFRESH_MIN_MS = 450;
export const REFRESH_CAP_MS = 10_000;

/**
 * Refreshes the page, for example after a pull. Only one refresh runs at a time. The app frame provides the
 * function that does the work.
 */
@Injectable({ providedIn: 'root' })
export class RefreshCoordinator {
  private fallback: (() => Promise<void>) | null = null;
  private running: Promise<void> | null = null;

  /** Emits when a refresh starts, so that caches can be cleared first. */
  readonly begun = new Subject<void>();

  /**
   * Sets the function that refreshes the page. Returns a function that removes it, unless it has been
   * replaced.
   */
  setFallback(refresh: () => Promise<void>): () => void {
    this.fallback = refresh;
    return () => {
      if (this.fallback === refresh) this.fallback = null;
    };
  }

  /** Starts a refresh, or joins the one in progress. Never rejects. */
  run(): Promise<void> {
    return (this.running ??= this.refresh().finally(() => (this.running = null)));
  }

  private async refresh(): Promise<void> {
    this.begun.next();
    const shortest = new Promise((resolve) => setTimeout(resolve, REFRESH_MIN_MS));
    await settledWithin(REFRESH_CAP_MS, async () => this.fallback?.());
    await shortest;
  }
}

/** Resolves when the work has succeeded or failed, or after `ms`. */
export function settledWithin(ms: number, work: () => Promise<unknown>): Promise<void> {
  return new Promise((resolve) => {
    const timer = setTimeout(resolve, ms);
    const settle = () => {
      clearTimeout(timer);
      resolve();
    };
    work().then(settle, settle);
  });
}
