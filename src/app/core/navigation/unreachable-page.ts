import { ErrorHandler, Injectable, Injector, inject, signal } from '@angular/core';
import { type NavigationError, NavigationStart, Router } from '@angular/router';

/**
 * The page that somebody wanted to open without a connection, or that lacks a part. It is forgotten when they go
 * elsewhere.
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

  /** Only a new start asks for a part once more, and without a connection it would cost the rest of the page. */
  retry(): void {
    const url = this.url() ?? this.router.url;
    if (url !== this.router.url) void this.router.navigateByUrl(url);
    else if (navigator.onLine) location.reload();
  }
}

/** What becomes of a link whose page can't be fetched. */
export function onNavigationError({ url }: NavigationError): void {
  // A page that fails on arrival would only fail again.
  if (!inject(Router).navigated) return;
  // An update has replaced the page since this tab was opened: the browser fetches the new one.
  if (navigator.onLine) location.assign(url);
  else inject(UnreachablePage).url.set(url);
}

/** The framework's code for a deferred part of a page that couldn't be fetched. It never tries again. */
const PART_MISSING = -750;

/** Says so when a page lacks a part: nothing would answer the taps on it. */
export function pageErrorHandler(): ErrorHandler {
  // The router itself needs an error handler.
  const injector = inject(Injector);
  const others = new ErrorHandler();
  return {
    handleError: (error) =>
      error?.code === PART_MISSING ? injector.get(UnreachablePage).missPart() : others.handleError(error),
  };
}
