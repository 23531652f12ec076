import { createHmac } from 'node:crypto';
import { isSameSecret } from '../auth/tokens.ts';

/**
 * Opens the alerts of one address without an account, and nothing else. It stands in every mail that such an alert
 * sends, and mails are passed on: it doesn't show whose address it is.
 */
export function alertKey(secret: string, email: string): string {
  return createHmac('sha256', secret).update(`alerts.${email}`).digest('base64url');
}

export function isAlertKey(secret: string, email: string, key: string): boolean {
  return isSameSecret(Buffer.from(key), Buffer.from(alertKey(secret, email)));
}

/**
 * Where people pause or end what they are told of, without signing in. Posted to, it ends the rules with these targets
 * by itself.
 */
export function alertsPath(secret: string, email: string, targets: readonly string[] = []): string {
  const query = new URLSearchParams({ email, t: alertKey(secret, email) });
  if (targets.length) query.set('targets', targets.join());
  return `/api/alerts/open?${query}`;
}
