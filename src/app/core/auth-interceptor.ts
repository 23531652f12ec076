import { type HttpEvent, HttpErrorResponse, type HttpInterceptorFn } from '@angular/common/http';
import { inject } from '@angular/core';
import { catchError, defer, type Observable, switchMap, throwError } from 'rxjs';
import { httpStatus, isWrongPasswordError } from './http.ts';
import { API_BASE, isApiUrl, PlatformService } from './platform.ts';
import { AuthService } from './session/auth.ts';

/** Here a refusal speaks of the sign-in itself, and renewing the session would not help. */
export const AUTH_PATH_PATTERN =
  /\/auth\/(login|register|refresh|logout|logout-all|me|session|google|password)([/?]|$)/;

/**
 * Sends the session along with every request to the API. One that is refused because the session has expired
 * is sent once more after a renewal, which all that fail meanwhile share. Once the device is another person's, nothing is
 * sent again, and nobody hears what became of it.
 *
 * In a browser the API lies on the page's own origin, so the cookies go by themselves. Asking for them here
 * would keep the browser from taking over the answers with which the server rendered the page.
 */
export const authInterceptor: HttpInterceptorFn = (request, next) => {
  if (inject(PlatformService).isServer || !isApiUrl(request.url, inject(API_BASE))) return next(request);

  const auth = inject(AuthService);
  const send = () => next(request.clone({ setHeaders: auth.authHeaders() }));
  if (AUTH_PATH_PATTERN.test(request.url)) return send();

  const whileSamePerson = auth.whileSamePerson();
  const renewAndRetry = (error: unknown): Observable<HttpEvent<unknown>> => {
    const expired = httpStatus(error) === 401 && !isWrongPasswordError(error);
    if (!expired || !auth.mayRefresh()) return throwError(() => error);
    // A session that may still be renewed has only had no answer. The request itself was refused: nothing was done.
    const failure = () => (auth.mayRefresh() ? new HttpErrorResponse({ status: 503 }) : error);
    return defer(() => auth.refresh()).pipe(
      whileSamePerson,
      switchMap((renewed) => (renewed ? send() : throwError(failure))),
    );
  };
  return send().pipe(catchError(renewAndRetry), whileSamePerson);
};
