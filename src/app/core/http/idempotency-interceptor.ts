import { type HttpEvent, HttpEventType, type HttpInterceptorFn } from '@angular/common/http';
import { inject } from '@angular/core';
import {
  type Observable,
  type ObservableInput,
  catchError,
  defer,
  finalize,
  from,
  tap,
  throwError,
} from 'rxjs';
import { API_BASE, isApiUrl } from '../device/platform.ts';
import { makeClientMessageId } from './client-message-id.ts';
import { HAS_IDEMPOTENCY_KEY, IS_USER_ACTION, httpStatus, isNoResponseError } from './http.ts';

/**
 * Holds the idempotency key of the last write that got no response. Repeating that write reuses the key, because
 * the first attempt may have succeeded. Once any write succeeds, the key is dropped, and the same request counts
 * as a new one.
 *
 * An operation with a scope of its own keeps its key across retries, even if the user sends other writes in
 * between. Run each attempt through `run`.
 */
export class IdempotencyScope {
  unanswered: { readonly call: string; readonly key: string } | null = null;

  run<T>(request: ObservableInput<T>): Observable<T> {
    return defer(() => {
      scopes.add(this);
      return from(request).pipe(finalize(() => scopes.delete(this)));
    });
  }
}

/** Scope of everything that the user does. */
const userScope = new IdempotencyScope();
/** The scopes of a write that is sent now: `userScope`, and those of all operations in progress. */
const scopes = new Set([userScope]);

/**
 * How long a repeated write reuses the key of `userScope`. After that it counts as a new write, because the user may
 * have undone the first one on another device.
 */
const KEY_REUSE_MS = 5 * 60_000;
let lostAt = 0;

/** Incremented when a write starts, and again when it ends. Data loaded before the last change may be outdated. */
export let writeCount = 0;

/**
 * Adds an idempotency key to every write, so that the server runs it only once, however often it arrives. If
 * there is no response, retries reads and writes once. Often only the response was lost, and an error message
 * would be wrong.
 */
export const idempotencyInterceptor: HttpInterceptorFn = (request, next) => {
  const isWrite = !['GET', 'HEAD'].includes(request.method) && isApiUrl(request.url, inject(API_BASE));
  if (!isWrite || !request.context.get(IS_USER_ACTION)) {
    // Don't retry after a 502 or 504 from a proxy: the server may be overloaded.
    return retryOnce(
      () => next(request),
      (error) => httpStatus(error) === 0,
    );
  }
  writeCount++;
  const count = finalize<HttpEvent<unknown>>(() => writeCount++);
  if (!request.context.get(HAS_IDEMPOTENCY_KEY)) return next(request).pipe(count);

  if (Date.now() - lostAt > KEY_REUSE_MS) userScope.unanswered = null;
  const call = [request.method, request.urlWithParams, request.serializeBody()].join(' ');
  const lost = [...scopes].find(({ unanswered }) => unanswered?.call === call);
  const key = lost?.unanswered?.key ?? makeClientMessageId();
  const remember = (unanswered: IdempotencyScope['unanswered']) =>
    scopes.forEach((scope) => (scope.unanswered = unanswered));
  const once = request.clone({ setHeaders: { 'Idempotency-Key': key } });
  return retryOnce(() => next(once), isNoResponseError).pipe(
    tap({
      // Not in `complete`: `firstValueFrom` unsubscribes before that.
      next: ({ type }) => {
        if (type === HttpEventType.Response) remember(null);
      },
      error: (error: unknown) => {
        if (!isNoResponseError(error)) return;
        lostAt = Date.now();
        // Only a repeated POST reuses its key. PUT, PATCH and DELETE must run again, because the record may
        // have been changed elsewhere since.
        remember(request.method === 'POST' ? { call, key } : null);
      },
    }),
    count,
  );
};

function retryOnce<T>(send: () => Observable<T>, isLost: (error: unknown) => boolean): Observable<T> {
  return defer(send).pipe(catchError((error) => (isLost(error) ? send() : throwError(() => error))));
}
