import { currentLocale } from '../../domain/translate.ts';

/** Given when somebody signs up as an artist. */
export type GoogleIntent = 'ARTIST';

/** The server's address that leads to Google and comes back to `returnTo`. */
export function googleSignInUrl(apiBase: string, returnTo: string, intent?: GoogleIntent): string {
  const back = encodeURIComponent(returnTo);
  return `${apiBase}/auth/google?lang=${currentLocale()}&returnTo=${back}${intent ? `&intent=${intent}` : ''}`;
}
