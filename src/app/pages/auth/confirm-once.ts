import type { User } from '../../../../contract/auth.ts';
import { httpStatus } from '../../core/http.ts';

const outcomes = new Map<string, Promise<User>>();

/**
 * Runs the request for a token, or answers what an earlier one with the same token came to: the first uses the
 * link up, and a second would only hear that it no longer works.
 */
export function confirmOnce(token: string, request: () => Promise<User>): Promise<User> {
  const outcome = outcomes.get(token) ?? request();
  outcomes.set(token, outcome);
  return outcome;
}

/** Lets the next `confirmOnce` ask again. */
export function forgetOutcome(token: string): void {
  outcomes.delete(token);
}

/** Whether the link may still be good. */
export function isRetryableConfirmFailure(error: unknown): boolean {
  const status = httpStatus(error);
  return !status || status === 429 || status >= 500;
}
