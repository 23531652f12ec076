import { FetchBackend, HttpBackend, type HttpErrorResponse } from '@angular/common/http';
import { inject, type Provider } from '@angular/core';
import { tap } from 'rxjs';
import { PageResponse } from './page-response.ts';

/**
 * Provider for server-side rendering. Add it after those of the app. `origin` returns the internal origin of the API,
 * such as "http://127.0.0.1:3000".
 */
export function provideInnerApi(origin: () => string): Provider {
  return { provide: HttpBackend, useFactory: () => innerBackend(origin()) };
}

/**
 * Sends all requests of server-side rendering to one fixed origin. Angular would complete "/api/…" with the
 * Host header of the visitor's request, and so let an attacker choose the server to call (SSRF).
 */
function innerBackend(origin: string): HttpBackend {
  const [backend, page] = [inject(FetchBackend), inject(PageResponse)];
  return {
    handle(request) {
      const { pathname, search } = new URL(request.url, origin);
      return backend.handle(request.clone({ url: origin + pathname + search })).pipe(
        tap({
          error: ({ status }: HttpErrorResponse) => {
            // The page is rendered without its data: respond with 503, so that search engines don't index it.
            if (status === 0 || status >= 500) page.unavailable();
          },
        }),
      );
    },
  };
}
