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
import { makeClientMessageId } from './client-message-id.ts';
import { HAS_KEY, IS_DEED, httpStatus, isUnansweredError } from './http.ts';
import { API_BASE, isApiUrl } from './platform.ts';

interface Writer {
  /** What was last sent without an answer, and its key. */
  readonly unanswered: Map<string, string>;
}

/**
 * What somebody sends again without an answer keeps its key, for it may have arrived. Once anything else has been done, or
 * may have been, it would be meant anew.
 */
const person: Writer = { unanswered: new Map() };
const writers = new Set([person]);

/** Whoever fills in a form again does so at once. Later it may have been undone on another device. */
const AT_ONCE = 5 * 60_000;
let lostAt = 0;

/** For what is meant as before whatever else is done meanwhile. */
export class SameDeed {
  private readonly unanswered = new Map<string, string>();

  during<T>(request: ObservableInput<T>): Observable<T> {
    return defer(() => {
      const writer = { unanswered: this.unanswered };
      writers.add(writer);
      return from(request).pipe(finalize(() => writers.delete(writer)));
    });
  }
}

/** Goes up with everything that is written, and again when that is through. */
export let written = 0;

/**
 * Gives every write a key, under which the server does it once, however often it arrives. So it is sent once more when
 * nobody answers, as whatever only reads is: often only the answer was lost, and what is done would be told as a failure.
 */
export const onceInterceptor: HttpInterceptorFn = (request, next) => {
  const isWrite = !['GET', 'HEAD'].includes(request.method) && isApiUrl(request.url, inject(API_BASE));
  if (!isWrite || !request.context.get(IS_DEED)) {
    // A proxy that answers in the server's place tells of one that has enough to do.
    return onceMore(
      () => next(request),
      (error) => httpStatus(error) === 0,
    );
  }
  written++;
  const count = finalize<HttpEvent<unknown>>(() => written++);
  if (!request.context.get(HAS_KEY)) return next(request).pipe(count);

  if (Date.now() - lostAt > AT_ONCE) person.unanswered.clear();
  const call = [request.method, request.urlWithParams, request.serializeBody()].join(' ');
  const key =
    [...writers].map(({ unanswered }) => unanswered.get(call)).find(Boolean) ?? makeClientMessageId();
  const once = request.clone({ setHeaders: { 'Idempotency-Key': key } });
  return onceMore(() => next(once), isUnansweredError).pipe(
    tap({
      // Whoever waits for the answer alone leaves before the end.
      next: ({ type }) => {
        if (type === HttpEventType.Response) writers.forEach(({ unanswered }) => unanswered.clear());
      },
      error: (error: unknown) => {
        if (!isUnansweredError(error)) return;
        lostAt = Date.now();
        writers.forEach(({ unanswered }) => unanswered.clear());
        // What says how something is to be is simply said again: it may have been changed elsewhere since.
        if (request.method === 'POST') writers.forEach(({ unanswered }) => unanswered.set(call, key));
      },
    }),
    count,
  );
};

function onceMore<T>(send: () => Observable<T>, isLost: (error: unknown) => boolean): Observable<T> {
  return defer(send).pipe(catchError((error) => (isLost(error) ? send() : throwError(() => error))));
}
