import { DOCUMENT, inject } from '@angular/core';
import { type NavigationError, Router } from '@angular/router';

/**
 * Opens a page that couldn't be reached from here as any link is opened. Its code may have been replaced by an
 * update since this tab was opened; without a connection, the browser says so and goes on by itself later.
 */
export function openAfresh({ url }: NavigationError): void {
  // A page that fails on arrival would only fail again.
  if (inject(Router).navigated) inject(DOCUMENT).location.assign(url);
}
