import { DestroyRef, Injectable, inject, signal } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { NavigationStart, Router } from '@angular/router';
import { HAPTIC_TAP } from '../../ui/haptic-tap.ts';
import { PlatformService } from '../device/platform.ts';
import {
  IDLE_PULL,
  type PullState,
  type TouchPoint,
  cancelPull,
  endPull,
  finishPull,
  movePull,
  pullProgress,
  startPull,
} from './pull-gesture.ts';
import { screenAllowsPull, touchAllowsPull } from './pull-start.ts';
import { RefreshCoordinator } from './refresh-coordinator.ts';
import { RouteMetaService } from '../navigation/route-meta.ts';
import { SheetRegistry } from '../navigation/sheet-registry.ts';

/** How long the indicator takes to disappear. */
export const PULL_LEAVE_MS = 200;

export interface PullView {
  readonly mode: 'pull' | 'refresh' | 'leave';
  readonly offset: number;
  readonly progress: number;
}

/** Detects pull-to-refresh and runs the refresh. `PullIndicator` provides it and shows its progress. */
@Injectable()
export class PullToRefreshController {
  private readonly coordinator = inject(RefreshCoordinator);
  private readonly platform = inject(PlatformService);
  private readonly sheets = inject(SheetRegistry);
  private readonly screen = inject(RouteMetaService).screen;
  private readonly hapticTap = inject(HAPTIC_TAP);

  private readonly shown = signal<PullView | null>(null);
  /** Null while there is nothing to show. */
  readonly view = this.shown.asReadonly();

  private state: PullState = IDLE_PULL;
  private leaving: ReturnType<typeof setTimeout> | undefined;

  constructor() {
    inject(Router)
      .events.pipe(takeUntilDestroyed())
      .subscribe((event) => {
        if (event instanceof NavigationStart) this.enter(IDLE_PULL);
      });
    inject(DestroyRef).onDestroy(() => clearTimeout(this.leaving));
  }

  /**
   * Starts listening to touches, and returns a function that stops it. Listens on the window, so that
   * elements of the page can claim a touch first with `preventDefault`.
   */
  attach(container: HTMLElement): () => void {
    const window = container.ownerDocument.defaultView;
    if (!window || !this.platform.isBrowser || !this.platform.isTouchPrimary()) return () => undefined;

    const listening = new AbortController();
    const { signal } = listening;
    window.addEventListener('touchstart', (event) => this.start(event, container), { passive: true, signal });
    window.addEventListener('touchmove', (event) => this.move(event), { passive: false, signal });
    window.addEventListener('touchend', () => void this.end(), { passive: true, signal });
    window.addEventListener('touchcancel', () => this.enter(cancelPull(this.state)), {
      passive: true,
      signal,
    });
    return () => listening.abort();
  }

  private start(event: TouchEvent, container: HTMLElement): void {
    const point = onlyTouch(event);
    if (!point) return this.enter(cancelPull(this.state));
    const eligible =
      screenAllowsPull(this.screen()) && !this.sheets.isOpen() && touchAllowsPull(event.target, container);
    this.enter(startPull(this.state, point, eligible));
  }

  private move(event: TouchEvent): void {
    if (this.state.phase !== 'pending' && this.state.phase !== 'pulling') return;
    const point = onlyTouch(event);
    if (!point || event.defaultPrevented) return this.enter(cancelPull(this.state));
    this.enter(movePull(this.state, point));
    // Keep the page from scrolling or bouncing during a pull.
    if (this.state.phase === 'pulling' && event.cancelable) event.preventDefault();
  }

  private async end(): Promise<void> {
    const wasRefreshing = this.state.phase === 'refreshing';
    this.enter(endPull(this.state));
    if (wasRefreshing || this.state.phase !== 'refreshing') return;
    await this.coordinator.run();
    this.enter(finishPull(this.state));
  }

  private enter(next: PullState): void {
    const armsNow = next.phase === 'pulling' && next.armed && !this.state.armed;
    this.state = next;
    if (armsNow) this.hapticTap();

    if (next.phase === 'pulling' || next.phase === 'refreshing') {
      clearTimeout(this.leaving);
      const refreshing = next.phase === 'refreshing';
      this.shown.set({
        mode: refreshing ? 'refresh' : 'pull',
        offset: next.offset,
        progress: refreshing ? 1 : pullProgress(next.offset),
      });
    } else {
      this.leave();
    }
  }

  private leave(): void {
    const view = this.shown();
    if (!view || view.mode === 'leave') return;
    this.shown.set({ mode: 'leave', offset: 0, progress: view.progress });
    this.leaving = setTimeout(() => this.shown.set(null), PULL_LEAVE_MS);
  }
}

/** Returns the position of the finger, or null if there are several. */
function onlyTouch({ touches }: TouchEvent): TouchPoint | null {
  return touches.length === 1 ? { x: touches[0].clientX, y: touches[0].clientY } : null;
}
