import { HttpContext, HttpContextToken, HttpErrorResponse, HttpParams } from '@angular/common/http';
import type { ErrorHandler } from '@angular/core';
import { type MonoTypeOperatorFunction, throwError, timeout } from 'rxjs';
import type {
  ApiError,
  BookingConflict,
  CalendarConflict,
  ErrorCode,
  MissingItem,
} from '../../../contract/shared.ts';
import { type MessageParams, currentLocale, msg, translate } from '../domain/translate.ts';

// Requests

/** The request carries the session's cookies. */
export const WITH_CREDENTIALS = { withCredentials: true } as const;

export const HAS_KEY = new HttpContextToken(() => true);

/**
 * For what the server does anew each time it arrives, and nobody wants twice: an upload, a mail with a link, a new
 * password. Without an answer it isn't sent again by itself, as all else is that changes something.
 */
export const WITHOUT_KEY = { context: new HttpContext().set(HAS_KEY, false) } as const;

export const IS_DEED = new HttpContextToken(() => true);

/** For what the app sends on its own while somebody only looks. It mostly changes nothing, and is asked again anyway. */
export const BY_ITSELF = { context: new HttpContext().set(IS_DEED, false) } as const;

/** Values by parameter name: a list travels as one parameter, joined by commas. */
export type QueryRecord = Readonly<Record<string, unknown>>;

/** The query of a request. Empty values are never sent. */
export function queryParams(record: QueryRecord = {}): HttpParams {
  return Object.entries(record).reduce((params, [name, value]) => {
    const text = Array.isArray(value) ? value.join(',') : String(value ?? '');
    return text === '' ? params : params.set(name, text);
  }, new HttpParams());
}

export const encodeSegment = encodeURIComponent;

/** A path in which every value stays one segment, whatever it holds. */
export function path(texts: TemplateStringsArray, ...values: string[]): string {
  return String.raw({ raw: texts }, ...values.map(encodeSegment));
}

/** For what others wait for: without an answer by then, none will come. */
export function givenUpAfter<T>(ms: number): MonoTypeOperatorFunction<T> {
  return timeout({ first: ms, with: () => throwError(() => new HttpErrorResponse({ status: 0 })) });
}

// Failures

/** A refused appointment, move or proposal of an artist, and what is in the way. */
export type CalendarConflictError = Omit<ApiError, 'conflict'> & { conflict: CalendarConflict | null };
export type StudioConflictsError = ApiError & { conflicts: BookingConflict[] };
export type BriefIncompleteError = ApiError & { missing?: MissingItem[] };

/** 0 when no answer arrived; null when the failure isn't that of a request. */
export function httpStatus(error: unknown): number | null {
  return error instanceof HttpErrorResponse ? error.status : null;
}

/** There is no such record, or it belongs to somebody else: asking again won't help. */
export function isMissingError(error: unknown): boolean {
  return [403, 404].includes(httpStatus(error) ?? 0);
}

/** The connection broke, or a proxy waited in vain: nobody knows whether the request has arrived. */
export function isUnansweredError(error: unknown): boolean {
  return [0, 502, 504].includes(httpStatus(error) ?? -1);
}

/** What the page shows isn't what the server holds by now, or may not be. */
export function isOutdatedError(error: unknown): boolean {
  return errorCode(error) === 'STATE_CHANGED' || isMissingError(error) || isUnansweredError(error);
}

/** The server's own refusal; the answer of a proxy or of a framework is none. */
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

/** A wrong current password is answered like an expired session, but the session is fine. */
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

export function briefIncompleteError(error: unknown): BriefIncompleteError | null {
  const body = errorBody(error);
  return body?.code === 'BRIEF_INCOMPLETE' ? body : null;
}

const SOMETHING_FAILED = msg('Qualcosa non ha funzionato. Riprova.');

/**
 * What the person reads about a failure: the server's sentence, else the caller's own. Outside Italian a
 * sentence without a translation gives way too, so that nobody reads half a message in another language.
 */
export function errorText(error: unknown, fallback = translate(SOMETHING_FAILED)): string {
  const messages = httpStatus(error) ? serverMessages((error as HttpErrorResponse).error) : [];
  const shown = messages.map((message) => translate(message));
  const isForeign = currentLocale() !== 'it' && shown.some((text, index) => text === messages[index]);
  if (shown.length === 0 || isForeign) return fallback;
  const until = errorBody(error)?.until;
  return [...shown, ...(until ? [tryAgainText(new Date(until))] : [])].join(' ');
}

/** By the clock of the person who reads it. No limit lasts longer than a day. */
function tryAgainText(until: Date): string {
  const time = until.toTimeString().slice(0, 'hh:mm'.length);
  return until.toDateString() === new Date().toDateString()
    ? translate('Riprova dopo le {time}.', { time })
    : translate('Riprova domani dopo le {time}.', { time });
}

/**
 * How a failure reads at any later moment, so that it follows the language. What isn't the failure of a request is a
 * fault of the page: it goes where faults are reported, and no connection gets the blame.
 */
export function wordedFailure(
  error: unknown,
  fallback: string,
  faults: ErrorHandler,
  values?: MessageParams,
): () => string {
  if (httpStatus(error) !== null) return () => errorText(error, translate(fallback, values));
  faults.handleError(error);
  return () => errorText(error);
}

/** True wherever it is read. What the page shows is read again, so there it can be seen. */
export const MAYBE_DONE = msg('Non sappiamo se siamo riusciti a {task}: controlla prima di riprovare.');

interface Undone {
  /** What somebody was about to have done. */
  readonly task: string;
  readonly values?: MessageParams;
  readonly fallback: string;
}

/** The same for what changes something: without an answer nobody knows whether it was done. */
export function wordedLoss(
  error: unknown,
  { task, values, fallback }: Undone,
  faults: ErrorHandler,
): () => string {
  if (!isUnansweredError(error)) return wordedFailure(error, fallback, faults, values);
  return () => translate(MAYBE_DONE, { task: translate(task, values) });
}

function serverMessages(body: unknown): string[] {
  const message = (body as { message?: unknown } | null)?.message;
  return [message].flat().filter((text): text is string => typeof text === 'string' && text.trim() !== '');
}

// Downloads

/** The name that a Content-Disposition header gives to a file. */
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
