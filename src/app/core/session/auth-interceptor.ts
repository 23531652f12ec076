import { type HttpEvent, HttpErrorResponse, type HttpInterceptorFn } from '@angular/common/http';
import { inject } from '@angular/core';
import { catchError, defer, type Observable, switchMap, throwError } from 'rxjs';
import { API_BASE, isApiUrl, PlatformService } from '../device/platform.ts';
import { httpStatus, isWrongPasswordError } from '../http/http.ts';
import { AuthService } from './auth.ts';

/** Endpoints whose 401 is about the sign-in itself, so refreshing the session wouldn't help. */
export const AUTH_PATH_PATTERN =
  /\/auth\/(login|register|refresh|logout|logout-all|me|session|google|password)([/?]|$)/;

/**
 * Adds the session to every API request. If the session has expired, it is refreshed and the request is
 * retried once. Concurrent requests share one refresh. After a sign-out, or once another user has signed in,
 * requests aren't retried and fail with `USER_CHANGED`.
 *
 * In a browser the API has the same origin, so cookies are sent automatically. Setting `withCredentials` here
 * would keep Angular from reusing the responses that were loaded during server-side rendering.
 */
export const authInterceptor: HttpInterceptorFn = (request, next) => {
  if (inject(PlatformService).isServer || !isApiUrl(request.url, inject(API_BASE))) return next(request);

  const auth = inject(AuthService);
  const send = () => next(request.clone({ setHeaders: auth.authHeaders() }));
  if (AUTH_PATH_PATTERN.test(request.url)) return send();

  const whileSameUser = auth.whileSameUser();
  const renewAndRetry = (error: unknown): Observable<HttpEvent<unknown>> => {
    const expired = httpStatus(error) === 401 && !isWrongPasswordError(error);
    if (!expired || !auth.mayRefresh()) return throwError(() => error);
    // If the session can still be refreshed, the server hasn't rejected it. Report 503 instead of 401: the
    // request wasn't processed, but the user needn't sign in again.
    const failure = () => (auth.mayRefresh() ? new HttpErrorResponse({ status: 503 }) : error);
    return defer(() => auth.refresh()).pipe(
      whileSameUser,
      switchMap((renewed) => (renewed ? send() : throwError(failure))),
    );
  };
  return send().pipe(catchError(renewAndRetry), whileSameUser);
};
