import { ErrorHandler, Injectable, Injector, inject, signal } from '@angular/core';
import { type NavigationError, NavigationStart, Router } from '@angular/router';

/**
 * URL of a page whose code couldn't be loaded, fully or in part. The app frame then offers a retry. Cleared
 * by the next navigation.
 */
@Injectable({ providedIn: 'root' })
export class UnreachablePage {
  private readonly router = inject(Router);
  readonly url = signal<string | null>(null);

  constructor() {
    this.router.events.subscribe((event) => {
      if (event instanceof NavigationStart) this.url.set(null);
    });
  }

  missPart(): void {
    this.url.set(this.router.url);
  }

  /**
   * Opens the page again. A missing part of the current page needs a reload. Offline, that would lose the
   * rest of the page too, so nothing happens.
   */
  retry(): void {
    const url = this.url() ?? this.router.url;
    if (url !== this.router.url) void this.router.navigateByUrl(url);
    else if (navigator.onLine) location.reload();
  }
}

/** Handles a navigation to a page whose code can't be loaded. */
export function onNavigationError({ url }: NavigationError): void {
  // On the first page of a visit, a reload would only fail again.
  if (!inject(Router).navigated) return;
  // A new version has probably replaced the page's files since this tab was opened. A full page load fetches
  // them.
  if (navigator.onLine) location.assign(url);
  else inject(UnreachablePage).url.set(url);
}

/** Angular's error code for a `@defer` block that failed to load (NG0750). Angular doesn't retry. */
const PART_MISSING = -750;

/**
 * Error handler that offers a retry if a `@defer` block can't be loaded, because that part of the page
 * wouldn't react to taps.
 */
export function pageErrorHandler(): ErrorHandler {
  // Inject `UnreachablePage` lazily: it needs the router, which needs this error handler.
  const injector = inject(Injector);
  const others = new ErrorHandler();
  return {
    handleError: (error) =>
      error?.code === PART_MISSING ? injector.get(UnreachablePage).missPart() : others.handleError(error),
  };
}
