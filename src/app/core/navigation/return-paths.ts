import type { Params } from '@angular/router';
import { parseUrl } from '../../domain/web-link.ts';

/** The query key that carries a return path through the sign-in pages. */
export const RETURN_PARAM = 'ritorno';

const MAX_PATH_LENGTH = 2000;

/** Opens only in a session, and so has to be led back to, although it lies among the sign-in pages. */
const CONFIRM_PATH = '/accedi/conferma-email';

/** An origin that no link can carry: paths are resolved against it only to check and normalise them. */
const NOWHERE = 'https://vellora.invalid';

export interface SafePathOptions {
  /** Whether a page of the sign-in flow is acceptable. */
  allowAuth?: boolean;
}

/** The path as it may be followed, or null for everything that leads out of the app. */
export function safeReturnPath(value: unknown, { allowAuth = false }: SafePathOptions = {}): string | null {
  if (typeof value !== 'string') return null;
  const text = value.trim();
  if (!text.startsWith('/') || text.startsWith('//') || text.length > MAX_PATH_LENGTH) return null;
  if (/[\\\u0000-\u001f\u007f]/.test(text)) return null;
  const url = parseUrl(text, NOWHERE);
  // A dot segment can hide the second slash of a foreign address: "/.//host" becomes "//host".
  if (url?.origin !== NOWHERE || url.pathname.startsWith('//')) return null;
  if (!allowAuth && isAuthPath(url.pathname) && url.pathname !== CONFIRM_PATH) return null;
  return withinSite(url);
}

/** Whether the path belongs to the sign-in flow. */
export function isAuthPath(path: string): boolean {
  return /^\/accedi(?:[/?]|$)/.test(path);
}

/** The same for links that reach the app from outside: https links on the web's own host are fine too. */
export function inAppPath(value: unknown, webOrigin: string, options?: SafePathOptions): string | null {
  if (typeof value !== 'string') return null;
  if (value.startsWith('/')) return safeReturnPath(value, options);
  const url = parseUrl(value);
  const web = parseUrl(webOrigin);
  if (url?.protocol !== 'https:' || !web) return null;
  const isOurs = url.host === web.host || url.host === `www.${web.host}`;
  return isOurs ? safeReturnPath(withinSite(url), options) : null;
}

/** The return path as a route's query brings it, not yet checked. */
export function returnParamOf(query: Params): string | undefined {
  const value: unknown = query[RETURN_PARAM] ?? query['returnTo'];
  return typeof value === 'string' && value ? value : undefined;
}

/** The address without its origin. */
function withinSite(url: URL): string {
  return url.pathname + url.search + url.hash;
}
