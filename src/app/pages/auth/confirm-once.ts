import { httpStatus } from '../../core/http.ts';

/** An address that was shown to be the account's: its own one, or a new one. */
export interface Confirmed {
  readonly email: string;
  readonly isNew: boolean;
}

const outcomes = new Map<string, Promise<Confirmed>>();

/**
 * Runs the request for a token, or answers what an earlier one with the same token came to: the first uses the
 * link up, and a second would only hear that it no longer works.
 */
export function confirmOnce(token: string, request: () => Promise<Confirmed>): Promise<Confirmed> {
  const outcome = outcomes.get(token) ?? request();
  outcomes.set(token, outcome);
  return outcome;
}

/** Lets the next `confirmOnce` ask again. */
export function forgetOutcome(token: string): void {
  outcomes.delete(token);
}

/** Whether the same person may try again here. */
export function isRetryableConfirmFailure(error: unknown): boolean {
  const status = httpStatus(error);
  return !status || status === 429 || status >= 500;
}

/** Whether the link may still be good, if only for another account. */
export function mayStillConfirm(error: unknown): boolean {
  return isRetryableConfirmFailure(error) || [401, 403].includes(httpStatus(error) ?? 0);
}
