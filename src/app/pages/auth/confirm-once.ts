import { httpStatus } from '../../core/http/http.ts';

/** A verified email address. `isNew` is true if it has replaced the account's previous one. */
export interface Confirmed {
  readonly email: string;
  readonly isNew: boolean;
}

const outcomes = new Map<string, Promise<Confirmed>>();

/**
 * Runs the request once per token and returns the same result on later calls. Tokens are single-use, so a
 * second request would fail.
 */
export function confirmOnce(token: string, request: () => Promise<Confirmed>): Promise<Confirmed> {
  const outcome = outcomes.get(token) ?? request();
  outcomes.set(token, outcome);
  return outcome;
}

/** Lets the next `confirmOnce` send the request again. */
export function forgetOutcome(token: string): void {
  outcomes.delete(token);
}

/** Whether the same user can retry: after no response, a rate limit or a server error. */
export function isRetryableConfirmFailure(error: unknown): boolean {
  const status = httpStatus(error);
  return !status || status === 429 || status >= 500;
}

/** Whether the link may still be valid, for this account or another one. */
export function mayStillConfirm(error: unknown): boolean {
  return isRetryableConfirmFailure(error) || [401, 403].includes(httpStatus(error) ?? 0);
}
