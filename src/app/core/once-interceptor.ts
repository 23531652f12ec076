import type { HttpInterceptorFn } from '@angular/common/http';
import { inject } from '@angular/core';
import {
  type Observable,
  type ObservableInput,
  defer,
  finalize,
  from,
  of,
  retry,
  tap,
  throwError,
} from 'rxjs';
import { makeClientMessageId } from './client-message-id.ts';
import { HAS_KEY, isUnansweredError } from './http.ts';
import { API_BASE, isApiUrl } from './platform.ts';

/** The keys of what nobody has answered, for each who is sending something. */
const writers = new Set<Map<string, string>>();

/** What its writer sends again without an answer keeps its key, for it may have arrived. Once done, it would be meant anew. */
export class OwnKeys {
  private readonly unanswered = new Map<string, string>();

  during<T>(request: ObservableInput<T>): Observable<T> {
    return defer(() => {
      writers.add(this.unanswered);
      return from(request).pipe(
        tap(() => this.unanswered.clear()),
        finalize(() => writers.delete(this.unanswered)),
      );
    });
  }
}

/**
 * Gives every write a key, under which the server does it once, however often it arrives. So it is sent once more when
 * nobody answers: often only the answer was lost, and what is done would be told as a failure.
 */
export const onceInterceptor: HttpInterceptorFn = (request, next) => {
  const isWrite = !['GET', 'HEAD'].includes(request.method) && isApiUrl(request.url, inject(API_BASE));
  if (!isWrite || !request.context.get(HAS_KEY)) return next(request);

  const call = [request.method, request.urlWithParams, request.serializeBody()].join(' ');
  const key = [...writers].map((keys) => keys.get(call)).find(Boolean) ?? makeClientMessageId();
  const once = request.clone({ setHeaders: { 'Idempotency-Key': key } });
  return defer(() => next(once)).pipe(
    retry({ count: 1, delay: (error) => (isUnansweredError(error) ? of(null) : throwError(() => error)) }),
    tap({
      complete: () => writers.forEach((keys) => keys.delete(call)),
      error: (error: unknown) => {
        // What says how something is to be is simply said again: it may have been changed elsewhere since.
        if (request.method !== 'POST' || !isUnansweredError(error)) return;
        writers.forEach((keys) => keys.set(call, key));
      },
    }),
  );
};
