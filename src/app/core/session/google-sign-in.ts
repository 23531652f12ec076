/** Given when somebody signs up as an artist. */
export type GoogleIntent = 'ARTIST';

/** The server's address that leads to Google and comes back to `returnTo`. */
export function googleSignInUrl(apiBase: string, returnTo: string, intent?: GoogleIntent): string {
  return `${apiBase}/auth/google?returnTo=${encodeURIComponent(returnTo)}${intent ? `&intent=${intent}` : ''}`;
}
