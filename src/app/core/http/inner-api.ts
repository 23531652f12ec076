import {
  FetchBackend,
  HttpBackend,
  type HttpErrorResponse,
  type HttpEvent,
  type HttpRequest,
} from '@angular/common/http';
import { inject, Injectable, InjectionToken, type Provider } from '@angular/core';
import { type Observable, tap } from 'rxjs';
import { PageResponse } from './page-response.ts';

/** Internal origin of the API for server-side rendering, such as "http://127.0.0.1:3000". */
const API_INNER_ORIGIN = new InjectionToken<string>('API_INNER_ORIGIN');

/**
 * Sends all requests of server-side rendering to one fixed origin. Angular would complete "/api/…" with the
 * Host header of the visitor's request, and so let an attacker choose the server to call (SSRF).
 */
@Injectable()
class InnerApiBackend implements HttpBackend {
  private readonly backend = inject(FetchBackend);
  private readonly origin = inject(API_INNER_ORIGIN);
  private readonly page = inject(PageResponse);

  handle(request: HttpRequest<unknown>): Observable<HttpEvent<unknown>> {
    const { pathname, search } = new URL(request.url, this.origin);
    return this.backend.handle(request.clone({ url: this.origin + pathname + search })).pipe(
      tap({
        error: ({ status }: HttpErrorResponse) => {
          // The page is rendered without its data: respond with 503, so that search engines don't index it.
          if (status === 0 || status >= 500) this.page.unavailable();
        },
      }),
    );
  }
}

/** Providers for server-side rendering. Add them after those of the app. */
export function provideInnerApi(origin: () => string): Provider[] {
  return [
    { provide: API_INNER_ORIGIN, useFactory: origin },
    { provide: HttpBackend, useClass: InnerApiBackend },
  ];
}
