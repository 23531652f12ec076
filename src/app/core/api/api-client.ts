import { HttpClient } from '@angular/common/http';
import { inject } from '@angular/core';
import { map, type Observable } from 'rxjs';
import type { UrlAnswer } from '../../../../contract/shared.ts';
import {
  fileNameFromDisposition,
  queryParams,
  type QueryRecord,
  WITH_CREDENTIALS,
  type WITHOUT_KEY,
} from '../http.ts';
import { API_BASE } from '../platform.ts';

/** A file that the server makes. */
export interface ServerFile {
  /** For where its own name can't be read. */
  readonly name: string;
  readonly content: () => Observable<{ readonly blob: Blob; readonly name: string }>;
  /** An address that opens once, soon, in a browser where nobody is signed in. */
  readonly link: () => Observable<UrlAnswer>;
}

/**
 * What the clients of the API share. Nothing is sent until somebody subscribes, each subscription sends anew,
 * and a failure reaches the caller as it came.
 */
export abstract class ApiClient {
  protected readonly http = inject(HttpClient);
  protected readonly apiBase = inject(API_BASE);

  /**
   * Reads what is the same for everybody: the browser takes over the answers with which the server rendered a
   * page. All other methods speak for the session.
   */
  protected getOpen<T>(path: string, query?: QueryRecord): Observable<T> {
    return this.http.get<T>(this.apiBase + path, { params: queryParams(query) });
  }

  protected get<T>(path: string, query?: QueryRecord): Observable<T> {
    return this.http.get<T>(this.apiBase + path, { ...WITH_CREDENTIALS, params: queryParams(query) });
  }

  protected post<T = void>(path: string, body: object = {}, options?: typeof WITHOUT_KEY): Observable<T> {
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
