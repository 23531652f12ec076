import type { Params } from '@angular/router';
import { parseUrl } from '../../domain/contacts/web-link.ts';

/** Query parameter with the path to open after signing in. */
export const RETURN_PARAM = 'ritorno';

const MAX_PATH_LENGTH = 2000;

/** Allowed as a return path although it is a sign-in page, because it needs a session. */
const CONFIRM_PATH = '/accedi/conferma-email';

/** Dummy origin for parsing paths, in order to check and normalise them. */
const NOWHERE = 'https://vellora.invalid';

export interface SafePathOptions {
  /** Whether pages of the sign-in flow are allowed. */
  allowAuth?: boolean;
}

/**
 * Validates a return path, to prevent open redirects. Returns it normalised, or null if it leads out of the
 * app.
 */
export function safeReturnPath(value: unknown, { allowAuth = false }: SafePathOptions = {}): string | null {
  if (typeof value !== 'string') return null;
  const text = value.trim();
  if (!text.startsWith('/') || text.startsWith('//') || text.length > MAX_PATH_LENGTH) return null;
  if (/[\\\u0000-\u001f\u007f]/.test(text)) return null;
  const url = parseUrl(text, NOWHERE);
  // A dot segment can hide the second slash of a link to another site: "/.//host" becomes "//host".
  if (url?.origin !== NOWHERE || url.pathname.startsWith('//')) return null;
  if (!allowAuth && isAuthPath(url.pathname) && url.pathname !== CONFIRM_PATH) return null;
  return withinSite(url);
}

export function isAuthPath(path: string): boolean {
  return /^\/accedi(?:[/?]|$)/.test(path);
}

/** Like `safeReturnPath`, but for links from outside the app: https URLs of the website are allowed too. */
export function inAppPath(value: unknown, webOrigin: string, options?: SafePathOptions): string | null {
  if (typeof value !== 'string') return null;
  if (value.startsWith('/')) return safeReturnPath(value, options);
  const url = parseUrl(value);
  const web = parseUrl(webOrigin);
  if (url?.protocol !== 'https:' || !web) return null;
  const isOurs = url.host === web.host || url.host === `www.${web.host}`;
  return isOurs ? safeReturnPath(withinSite(url), options) : null;
}

/** Returns the return path in a route's query, not validated yet. */
export function returnParamOf(query: Params): string | undefined {
  const value: unknown = query[RETURN_PARAM] ?? query['returnTo'];
  return typeof value === 'string' && value ? value : undefined;
}

/** Returns the URL without its origin. */
function withinSite(url: URL): string {
  return url.pathname + url.search + url.hash;
}
