import { createHmac } from 'node:crypto';
import { timingSafeEquals } from '../auth/tokens.ts';

/**
 * Key that opens the alerts of one email address without an account, and nothing else. Every alert email
 * contains it, and people forward emails, so the key doesn't prove that its holder owns the address.
 */
export function alertKey(secret: string, email: string): string {
  return createHmac('sha256', secret).update(`alerts.${email}`).digest('base64url');
}

export function isAlertKey(secret: string, email: string, key: string): boolean {
  return timingSafeEquals(Buffer.from(key), Buffer.from(alertKey(secret, email)));
}

/**
 * URL for pausing or deleting alerts without signing in. A POST request to it ends the rules with these
 * targets at once.
 */
export function alertsPath(secret: string, email: string, targets: readonly string[] = []): string {
  const query = new URLSearchParams({ email, t: alertKey(secret, email) });
  if (targets.length) query.set('targets', targets.join());
  return `/api/alerts/open?${query}`;
}
