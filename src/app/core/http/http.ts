import { HttpContext, HttpContextToken, HttpErrorResponse, HttpParams } from '@angular/common/http';
import type { ErrorHandler } from '@angular/core';
import { type MonoTypeOperatorFunction, throwError, timeout } from 'rxjs';
import type { ApiError, BookingConflict, CalendarConflict, ErrorCode } from '../../../../contract/shared.ts';
import { type MessageParams, currentLocale, msg, translate } from '../../domain/translate.ts';

// Requests

export const WITH_CREDENTIALS = { withCredentials: true } as const;

export const HAS_IDEMPOTENCY_KEY = new HttpContextToken(() => true);

/**
 * Option for writes that the server doesn't deduplicate, such as uploads, emailed links and new passwords.
 * They carry no idempotency key and, unlike other writes, aren't retried automatically.
 */
export const NO_IDEMPOTENCY_KEY = { context: new HttpContext().set(HAS_IDEMPOTENCY_KEY, false) } as const;

export const IS_USER_ACTION = new HttpContextToken(() => true);

/**
 * Option for requests that the app sends in the background, without the user having changed anything. They
 * don't count as writes, so cached data stays valid. They have no idempotency key, so a retry may run them
 * twice.
 */
export const BACKGROUND_REQUEST = { context: new HttpContext().set(IS_USER_ACTION, false) } as const;

/** Query parameters by name. An array is sent as one parameter, joined by commas. */
export type QueryRecord = Readonly<Record<string, unknown>>;

/** Builds the query of a request, leaving out empty values. */
export function queryParams(record: QueryRecord = {}): HttpParams {
  return Object.entries(record).reduce((params, [name, value]) => {
    const text = Array.isArray(value) ? value.join(',') : String(value ?? '');
    return text === '' ? params : params.set(name, text);
  }, new HttpParams());
}

export const encodeSegment = encodeURIComponent;

/** Template tag for API paths. Encodes the inserted values, so that each stays one segment. */
export function path(texts: TemplateStringsArray, ...values: string[]): string {
  return String.raw({ raw: texts }, ...values.map(encodeSegment));
}

/** Fails with status 0 if there is no response within `ms`. For requests that block others. */
export function responseTimeout<T>(ms: number): MonoTypeOperatorFunction<T> {
  return timeout({ first: ms, with: () => throwError(() => new HttpErrorResponse({ status: 0 })) });
}

// Failures

/** Error when an artist's appointment or proposal clashes with something in the calendar, named by `conflict`. */
export type CalendarConflictError = Omit<ApiError, 'conflict'> & { conflict: CalendarConflict | null };
export type StudioConflictsError = ApiError & { conflicts: BookingConflict[] };

/** Returns 0 if there was no response, and null if the error isn't an HTTP error. */
export function httpStatus(error: unknown): number | null {
  return error instanceof HttpErrorResponse ? error.status : null;
}

/** Whether the record doesn't exist, or the user has no access to it. A retry won't help. */
export function isMissingError(error: unknown): boolean {
  return [403, 404].includes(httpStatus(error) ?? 0);
}

/**
 * Whether there was no response, or only a proxy's error because the server didn't respond to it. The server
 * may or may not have processed the request.
 */
export function isNoResponseError(error: unknown): boolean {
  return [0, 502, 504].includes(httpStatus(error) ?? -1);
}

/** Whether this error means that the data on the page is outdated, or may be. */
export function isOutdatedError(error: unknown): boolean {
  return errorCode(error) === 'STATE_CHANGED' || isMissingError(error) || isNoResponseError(error);
}

/** Returns the API's own error body. Null for errors from a proxy or a framework. */
export function errorBody(error: unknown): ApiError | null {
  const body: unknown = error instanceof HttpErrorResponse ? error.error : null;
  return isApiErrorBody(body) ? body : null;
}

export function isApiErrorBody(body: unknown): body is ApiError {
  const { code, statusCode } = (body ?? {}) as Partial<Record<keyof ApiError, unknown>>;
  return typeof code === 'string' && typeof statusCode === 'number';
}

export function errorCode(error: unknown): ErrorCode | null {
  return errorBody(error)?.code ?? null;
}

/** A wrong current password returns 401, as an expired session does, but the session is still valid. */
export function isWrongPasswordError(error: unknown): boolean {
  const body: unknown = error instanceof HttpErrorResponse ? error.error : null;
  return (body as { code?: unknown } | null)?.code === 'WRONG_PASSWORD';
}

export function calendarConflictError(error: unknown): CalendarConflictError | null {
  const body = errorBody(error);
  return body?.code === 'BOOKING_CONFLICT' && 'conflict' in body ? (body as CalendarConflictError) : null;
}

export function studioConflictsError(error: unknown): StudioConflictsError | null {
  const body = errorBody(error);
  return body?.code === 'BOOKING_CONFLICT' && Array.isArray(body.conflicts)
    ? (body as StudioConflictsError)
    : null;
}

export function briefIncompleteError(error: unknown): ApiError | null {
  const body = errorBody(error);
  return body?.code === 'BRIEF_INCOMPLETE' ? body : null;
}

const SOMETHING_FAILED = msg('Qualcosa non ha funzionato. Riprova.');

/**
 * Returns the error message for the user: the server's, or else `fallback`. In languages other than Italian,
 * `fallback` also replaces messages without a translation, so that the user doesn't read a mix of languages.
 */
export function errorText(error: unknown, fallback = translate(SOMETHING_FAILED)): string {
  const messages = httpStatus(error) ? serverMessages((error as HttpErrorResponse).error) : [];
  const shown = messages.map((message) => translate(message));
  const isForeign = currentLocale() !== 'it' && shown.some((text, index) => text === messages[index]);
  if (shown.length === 0 || isForeign) return fallback;
  const until = errorBody(error)?.until;
  return [...shown, ...(until ? [tryAgainText(new Date(until))] : [])].join(' ');
}

/** Says when to retry, in the user's local time. No rate limit lasts longer than a day. */
function tryAgainText(until: Date): string {
  const time = until.toTimeString().slice(0, 'hh:mm'.length);
  return until.toDateString() === new Date().toDateString()
    ? translate('Riprova dopo le {time}.', { time })
    : translate('Riprova domani dopo le {time}.', { time });
}

/**
 * Returns a function that creates the error message, each time in the current language. Errors that aren't
 * HTTP errors are bugs. They are reported to `faults` and get a general message, because `fallback` may blame
 * the connection.
 */
export function lazyErrorText(
  error: unknown,
  fallback: string,
  faults: ErrorHandler,
  values?: MessageParams,
): () => string {
  if (httpStatus(error) !== null) return () => errorText(error, translate(fallback, values));
  faults.handleError(error);
  return () => errorText(error);
}

/**
 * For writes that got no response. Tells the user to check before retrying: the page reloads its data, which
 * shows whether the write succeeded.
 */
export const OUTCOME_UNKNOWN_TEXT = msg(
  'Non sappiamo se siamo riusciti a {task}: controlla prima di riprovare.',
);

interface Undone {
  /** The user's action. Completes the sentence "Non siamo riusciti a …". */
  readonly task: string;
  readonly values?: MessageParams;
  readonly fallback: string;
}

/** Like `lazyErrorText`, but for writes: without a response, the message says that the outcome is unknown. */
export function lazyMutationErrorText(
  error: unknown,
  { task, values, fallback }: Undone,
  faults: ErrorHandler,
): () => string {
  if (!isNoResponseError(error)) return lazyErrorText(error, fallback, faults, values);
  return () => translate(OUTCOME_UNKNOWN_TEXT, { task: translate(task, values) });
}

function serverMessages(body: unknown): string[] {
  const message = (body as { message?: unknown } | null)?.message;
  return [message].flat().filter((text): text is string => typeof text === 'string' && text.trim() !== '');
}

// Downloads

/** Prefers `filename*`, which can contain any character, to the plain `filename`. */
export function fileNameFromDisposition(header: string | null, fallback: string): string {
  const extended = header?.match(/filename\*=(?:UTF-8'')?([^;]+)/i)?.[1];
  const plain = header?.match(/filename="?([^";]+)/i)?.[1];
  return decodedName(extended) || plain?.trim() || fallback;
}

function decodedName(name = ''): string | null {
  try {
    return decodeURIComponent(name.trim().replace(/^"|"$/g, ''));
  } catch {
    return null;
  }
}
