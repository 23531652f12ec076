import { Injectable, inject } from '@angular/core';
import type { PreloadingStrategy, Route } from '@angular/router';
import { catchError, EMPTY, type Observable, switchMap, timer } from 'rxjs';
import { PlatformService } from '../device/platform.ts';
import { AuthService } from '../session/auth.ts';
import { RouteMetaService } from './route-meta.ts';

/** Delay before preloading, so that the current page loads first. */
const QUIET_MS = 1500;

/**
 * Preloads the pages that the user is likely to open next, so that they open at once, and also offline. These
 * are the current route's `leadsTo` and, for signed-in users, all pages of their area.
 */
@Injectable({ providedIn: 'root' })
export class NextPages implements PreloadingStrategy {
  private readonly meta = inject(RouteMetaService).meta;
  private readonly isBrowser = inject(PlatformService).isBrowser;
  private readonly auth = inject(AuthService);

  preload({ data }: Route, load: () => Observable<unknown>): Observable<unknown> {
    const { leadsTo, shell } = this.meta();
    const isInArea = shell !== 'pub' && shell === data?.['shell'] && this.auth.isAuthenticated();
    if (!this.isBrowser || !(isInArea || leadsTo?.includes(data?.['screen']))) return EMPTY;
    // Hide errors from the router, which would stop preloading for good after the first one.
    return timer(QUIET_MS).pipe(
      switchMap(load),
      catchError(() => EMPTY),
    );
  }
}
