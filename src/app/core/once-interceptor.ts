import type { HttpEvent, HttpInterceptorFn } from '@angular/common/http';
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

/** Whoever is sending something. */
const writers = new Set<OwnKeys>();

/** The keys of what was sent by forms that are gone. Whoever fills in the same again means the same. */
const left = new Map<string, string>();

/**
 * What its writer sends again without an answer keeps its key, for it may have arrived. Once anything has been done, it
 * would be meant anew.
 */
export class OwnKeys {
  private unanswered = new Map<string, string>();

  during<T>(request: ObservableInput<T>): Observable<T> {
    return defer(() => {
      writers.add(this);
      return from(request).pipe(finalize(() => writers.delete(this)));
    });
  }

  of(call: string): string | undefined {
    return this.unanswered.get(call) ?? left.get(call);
  }

  keep(call: string, key: string): void {
    this.unanswered.set(call, key);
  }

  forget(): void {
    this.unanswered.clear();
    left.clear();
  }

  /** The form is gone, perhaps before its answer was lost. */
  leave(): void {
    for (const [call, key] of this.unanswered) left.set(call, key);
    this.unanswered = left;
  }
}

/** Goes up with everything that is written, and again when that is through. */
export let written = 0;

/**
 * Gives every write a key, under which the server does it once, however often it arrives. So it is sent once more when
 * nobody answers: often only the answer was lost, and what is done would be told as a failure.
 */
export const onceInterceptor: HttpInterceptorFn = (request, next) => {
  const isWrite = !['GET', 'HEAD'].includes(request.method) && isApiUrl(request.url, inject(API_BASE));
  if (!isWrite) return next(request);
  written++;
  const count = finalize<HttpEvent<unknown>>(() => written++);
  if (!request.context.get(HAS_KEY)) return next(request).pipe(count);

  const call = [request.method, request.urlWithParams, request.serializeBody()].join(' ');
  const key = [...writers].map((keys) => keys.of(call)).find(Boolean) ?? makeClientMessageId();
  const once = request.clone({ setHeaders: { 'Idempotency-Key': key } });
  return defer(() => next(once)).pipe(
    retry({ count: 1, delay: (error) => (isUnansweredError(error) ? of(null) : throwError(() => error)) }),
    tap({
      complete: () => writers.forEach((keys) => keys.forget()),
      error: (error: unknown) => {
        // What says how something is to be is simply said again: it may have been changed elsewhere since.
        if (request.method !== 'POST' || !isUnansweredError(error)) return;
        writers.forEach((keys) => keys.keep(call, key));
      },
    }),
    count,
  );
};
