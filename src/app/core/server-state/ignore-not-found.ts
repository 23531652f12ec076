import { type MonoTypeOperatorFunction, catchError, of, throwError } from 'rxjs';
import { httpStatus } from '../http/http.ts';

/** Treats a 404 on deletion as success, because the record is already gone. */
export function ignoreNotFound(): MonoTypeOperatorFunction<void> {
  return catchError((error: unknown) =>
    httpStatus(error) === 404 ? of(undefined) : throwError(() => error),
  );
}
