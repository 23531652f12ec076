import { Injectable } from '@angular/core';
import { Subject } from 'rxjs';

/** Shorter than this, a refresh looks like a flicker. */
export const REFRESH_MIN_MS = 450;
/** Longer than this, nobody waits for one. */
export const REFRESH_CAP_MS = 10_000;

/** Runs one refresh of the page at a time; what refreshing means, the frame says. */
@Injectable({ providedIn: 'root' })
export class RefreshCoordinator {
  private fallback: (() => Promise<void>) | null = null;
  private running: Promise<void> | null = null;

  /** For whoever keeps answers that the page would else take for new. */
  readonly begun = new Subject<void>();

  /** The answer takes the function back, unless another one has replaced it. */
  setFallback(refresh: () => Promise<void>): () => void {
    this.fallback = refresh;
    return () => {
      if (this.fallback === refresh) this.fallback = null;
    };
  }

  /** Starts a refresh or joins the one that is going on. Never fails. */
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

/** Waits until the work has ended, well or badly, or its time is up. */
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
