import { Injectable, inject } from '@angular/core';
import type { PreloadingStrategy, Route } from '@angular/router';
import { catchError, EMPTY, type Observable, switchMap, timer } from 'rxjs';
import { PlatformService } from './platform.ts';
import { RouteMetaService } from './route-meta.ts';

/** By then the page on screen has what it needs. */
const QUIET_MS = 1500;

/** Fetches the pages that the current one leads to, so that they open at once, also without a connection. */
@Injectable({ providedIn: 'root' })
export class NextPages implements PreloadingStrategy {
  private readonly meta = inject(RouteMetaService).meta;
  private readonly isBrowser = inject(PlatformService).isBrowser;

  preload({ data }: Route, load: () => Observable<unknown>): Observable<unknown> {
    const isNext = this.isBrowser && this.meta().leadsTo?.includes(data?.['screen']);
    if (!isNext) return EMPTY;
    // The router stops fetching ahead for good at the first failure that it hears of.
    return timer(QUIET_MS).pipe(
      switchMap(load),
      catchError(() => EMPTY),
    );
  }
}
