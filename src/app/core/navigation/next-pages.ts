import { Injectable, inject } from '@angular/core';
import type { PreloadingStrategy, Route } from '@angular/router';
import { catchError, EMPTY, type Observable, switchMap, timer } from 'rxjs';
import { PlatformService } from '../platform.ts';
import { RouteMetaService } from '../route-meta.ts';
import { AuthService } from '../session/auth.ts';

/** By then the page on screen has what it needs. */
const QUIET_MS = 1500;

/**
 * Fetches the pages that the current one leads to, so that they open at once, also without a connection. Whoever is
 * signed in goes back and forth in their area: all of it comes.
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
    // The router stops fetching ahead for good at the first failure that it hears of.
    return timer(QUIET_MS).pipe(
      switchMap(load),
      catchError(() => EMPTY),
    );
  }
}
