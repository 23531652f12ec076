import { type OperatorFunction, catchError, of, throwError } from 'rxjs';
import { httpStatus } from '../http/http.ts';

/** Turns a 404 into null, because the record is gone. After a deletion, that is a success. */
export function ignoreNotFound<T>(): OperatorFunction<T, T | null> {
  return catchError((error: unknown) => (httpStatus(error) === 404 ? of(null) : throwError(() => error)));
}
