import { DOCUMENT, Injectable, inject, signal } from '@angular/core';
import { type NavigationError, NavigationStart, Router } from '@angular/router';

/** The page that somebody wanted to open without a connection. It is forgotten when they go elsewhere. */
@Injectable({ providedIn: 'root' })
export class UnreachablePage {
  private readonly router = inject(Router);
  readonly url = signal<string | null>(null);

  constructor() {
    this.router.events.subscribe((event) => {
      if (event instanceof NavigationStart) this.url.set(null);
    });
  }

  retry(): void {
    void this.router.navigateByUrl(this.url() ?? this.router.url);
  }
}

/** What becomes of a link whose page can't be fetched. */
export function onNavigationError({ url }: NavigationError): void {
  // A page that fails on arrival would only fail again.
  if (!inject(Router).navigated) return;
  const window = inject(DOCUMENT).defaultView;
  // An update has replaced the page since this tab was opened: the browser fetches the new one.
  if (window?.navigator.onLine) window.location.assign(url);
  else inject(UnreachablePage).url.set(url);
}
