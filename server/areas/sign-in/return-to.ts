/** Page that redirects users after a Google sign-in. Its parameter names the requested page. */
const DISPATCHER = '/accedi/smista';

/** URL at which the phone app receives its session. */
export const NATIVE_CALLBACK = 'app.vellora://auth';

/** Arbitrary origin, used only to check that a path stays on the same site. */
const SOME_ORIGIN = 'https://in-app.invalid';
const MAX_LENGTH = 2000;

/** Allows only the phone app's URL and the dispatcher's. Returns the dispatcher's for anything else. */
export function safeReturnTo(asked: string | undefined): string {
  if (asked === NATIVE_CALLBACK) return NATIVE_CALLBACK;
  const wanted = wantedPath(asked ?? '');
  return wanted ? withReturn(DISPATCHER, wanted) : DISPATCHER;
}

/**
 * Returns the URL for a failed sign-in, which keeps the requested page. `account` means that the account with this
 * email address needs its password or a mailed link.
 */
export function failedReturn(returnTo: string, problem: 'google' | 'account' = 'google'): string {
  if (returnTo === NATIVE_CALLBACK) return `${NATIVE_CALLBACK}?error=${problem}`;
  const wanted = wantedPath(returnTo);
  const path = `/accedi?errore=${problem}`;
  return wanted ? withReturn(path, wanted) : path;
}

function withReturn(path: string, wanted: string): string {
  return `${path}${path.includes('?') ? '&' : '?'}ritorno=${encodeURIComponent(wanted)}`;
}

function wantedPath(returnTo: string): string | null {
  const [path, query, ...more] = returnTo.split('?');
  if (path !== DISPATCHER || !query || more.length) return null;
  const wanted = new URLSearchParams(query).get('ritorno');
  return wanted && inAppPath(wanted);
}

/** Returns the path as a browser would resolve it, or null if it leads to another site. */
function inAppPath(path: string): string | null {
  if (!path.startsWith('/') || path.length > MAX_LENGTH || /[\\\p{Cc}]/u.test(path)) return null;
  if (!URL.canParse(path, SOME_ORIGIN)) return null;
  const { origin, pathname, search, hash } = new URL(path, SOME_ORIGIN);
  return origin === SOME_ORIGIN && !pathname.startsWith('//') ? pathname + search + hash : null;
}
