import { HttpClient } from '@angular/common/http';
import { inject } from '@angular/core';
import { map, type Observable } from 'rxjs';
import type { UrlAnswer } from '../../../../contract/shared.ts';
import { API_BASE } from '../device/platform.ts';
import {
  fileNameFromDisposition,
  type NO_IDEMPOTENCY_KEY,
  queryParams,
  type QueryRecord,
  WITH_CREDENTIALS,
} from '../http/http.ts';

/** A file that the server generates, such as a data export. */
export interface ServerFile {
  /** File name if the response doesn't contain one. */
  readonly name: string;
  readonly content: () => Observable<{ readonly blob: Blob; readonly name: string }>;
  /**
   * Requests a URL that works once, for a short time and without a session. The native app opens it in the
   * phone's browser, where the user isn't signed in.
   */
  readonly link: () => Observable<UrlAnswer>;
}

/**
 * Base class of the API clients. A request is sent each time its observable is subscribed to. Errors are
 * passed on unchanged.
 */
export abstract class ApiClient {
  protected readonly http = inject(HttpClient);
  protected readonly apiBase = inject(API_BASE);

  /**
   * Loads data that is the same for all users. Unlike the other methods, it doesn't set `withCredentials`, so
   * that the browser reuses the response from server-side rendering.
   */
  protected getOpen<T>(path: string, query?: QueryRecord): Observable<T> {
    return this.http.get<T>(this.apiBase + path, { params: queryParams(query) });
  }

  protected get<T>(path: string, query?: QueryRecord): Observable<T> {
    return this.http.get<T>(this.apiBase + path, { ...WITH_CREDENTIALS, params: queryParams(query) });
  }

  protected post<T = void>(
    path: string,
    body: object = {},
    options?: typeof NO_IDEMPOTENCY_KEY,
  ): Observable<T> {
    return this.http.post<T>(this.apiBase + path, body, { ...WITH_CREDENTIALS, ...options });
  }

  protected put<T>(path: string, body: object): Observable<T> {
    return this.http.put<T>(this.apiBase + path, body, WITH_CREDENTIALS);
  }

  protected patch<T = void>(path: string, body: object, query?: QueryRecord): Observable<T> {
    return this.http.patch<T>(this.apiBase + path, body, { ...WITH_CREDENTIALS, params: queryParams(query) });
  }

  protected delete<T = void>(path: string, query?: QueryRecord): Observable<T> {
    return this.http.delete<T>(this.apiBase + path, { ...WITH_CREDENTIALS, params: queryParams(query) });
  }

  protected file(path: string, name: string): ServerFile {
    const options = { ...WITH_CREDENTIALS, observe: 'response', responseType: 'blob' } as const;
    return {
      name,
      content: () =>
        this.http.get(this.apiBase + path, options).pipe(
          map(({ body, headers }) => ({
            blob: body ?? new Blob(),
            name: fileNameFromDisposition(headers.get('Content-Disposition'), name),
          })),
        ),
      link: () => this.post(`${path}/link`),
    };
  }
}
