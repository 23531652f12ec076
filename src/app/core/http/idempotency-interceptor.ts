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

interface Writer {
  /** The last write that got no response, with its idempotency key. */
  readonly unanswered: Map<string, string>;
}

/**
 * Holds the idempotency key of the user's last write that got no response. Repeating that write reuses the key,
 * because the first attempt may have succeeded. Once any write succeeds, the key is dropped, and the same
 * request counts as a new one.
 */
const person: Writer = { unanswered: new Map() };
const writers = new Set([person]);

/**
 * How long a repeated write reuses the key. After that it counts as a new write, because the user may have
 * undone the first one on another device.
 */
const KEY_REUSE_MS = 5 * 60_000;
let lostAt = 0;

/**
 * Keeps the idempotency key across retries of one operation, even if the user sends other writes in between.
 * Run each attempt through `run`.
 */
export class IdempotencyScope {
  private readonly unanswered = new Map<string, string>();

  run<T>(request: ObservableInput<T>): Observable<T> {
    return defer(() => {
      const writer = { unanswered: this.unanswered };
      writers.add(writer);
      return from(request).pipe(finalize(() => writers.delete(writer)));
    });
  }
}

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

  if (Date.now() - lostAt > KEY_REUSE_MS) person.unanswered.clear();
  const call = [request.method, request.urlWithParams, request.serializeBody()].join(' ');
  const key =
    [...writers].map(({ unanswered }) => unanswered.get(call)).find(Boolean) ?? makeClientMessageId();
  const once = request.clone({ setHeaders: { 'Idempotency-Key': key } });
  return retryOnce(() => next(once), isNoResponseError).pipe(
    tap({
      // Not in `complete`: `firstValueFrom` unsubscribes before that.
      next: ({ type }) => {
        if (type === HttpEventType.Response) writers.forEach(({ unanswered }) => unanswered.clear());
      },
      error: (error: unknown) => {
        if (!isNoResponseError(error)) return;
        lostAt = Date.now();
        writers.forEach(({ unanswered }) => unanswered.clear());
        // Only a repeated POST reuses its key. PUT, PATCH and DELETE must run again, because the record may
        // have been changed elsewhere since.
        if (request.method === 'POST') writers.forEach(({ unanswered }) => unanswered.set(call, key));
      },
    }),
    count,
  );
};

function retryOnce<T>(send: () => Observable<T>, isLost: (error: unknown) => boolean): Observable<T> {
  return defer(send).pipe(catchError((error) => (isLost(error) ? send() : throwError(() => error))));
}
