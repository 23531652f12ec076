import { type MonoTypeOperatorFunction, catchError, of, throwError } from 'rxjs';
import { httpStatus } from './http.ts';

/** For removals: what is gone already has been removed. */
export function goneIsRemoved(): MonoTypeOperatorFunction<void> {
  return catchError((error: unknown) =>
    httpStatus(error) === 404 ? of(undefined) : throwError(() => error),
  );
}
