import {
  FetchBackend,
  HttpBackend,
  type HttpErrorResponse,
  type HttpEvent,
  type HttpRequest,
} from '@angular/common/http';
import { inject, Injectable, InjectionToken, type Provider } from '@angular/core';
import { type Observable, tap } from 'rxjs';
import { PageResponse } from './navigation/page-response.ts';

/** Where the page server reaches the API, such as "http://127.0.0.1:3000". */
const API_INNER_ORIGIN = new InjectionToken<string>('API_INNER_ORIGIN');

/**
 * Sends every request of a page that is being rendered to one fixed address. Angular would complete "/api/…"
 * with the host that the visitor's request names, and so let a stranger choose whom this server talks to.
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
          // Drawn without what it is about, the page is no answer to keep.
          if (status === 0 || status >= 500) this.page.unavailable();
        },
      }),
    );
  }
}

/** For the providers of the page server, after those of the application. */
export function provideInnerApi(origin: () => string): Provider[] {
  return [
    { provide: API_INNER_ORIGIN, useFactory: origin },
    { provide: HttpBackend, useClass: InnerApiBackend },
  ];
}
