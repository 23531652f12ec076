/** Where the browser goes after a Google sign-in: the app's dispatcher, with the page that was wanted. */
const DISPATCHER = '/accedi/smista';

/** Where the native shell waits for its tokens. */
export const NATIVE_CALLBACK = 'app.vellora://auth';

/** Any other host would do: it only shows whether a path stays on its own. */
const SOME_ORIGIN = 'https://in-app.invalid';
const MAX_LENGTH = 2000;

/** The two addresses that a sign-in may return to, whatever was asked for. */
export function safeReturnTo(asked: string | undefined): string {
  if (asked === NATIVE_CALLBACK) return NATIVE_CALLBACK;
  const wanted = wantedPath(asked ?? '');
  return wanted ? withReturn(DISPATCHER, wanted) : DISPATCHER;
}

/**
 * The sign-in page with the message that Google didn't work, or that the address has an account to which only its password
 * or a mailed link leads. It keeps the page that was wanted.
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

/** The path as a browser would read it, or null when it would lead to another site. */
function inAppPath(path: string): string | null {
  if (!path.startsWith('/') || path.length > MAX_LENGTH || /[\\\p{Cc}]/u.test(path)) return null;
  if (!URL.canParse(path, SOME_ORIGIN)) return null;
  const { origin, pathname, search, hash } = new URL(path, SOME_ORIGIN);
  return origin === SOME_ORIGIN && !pathname.startsWith('//') ? pathname + search + hash : null;
}
