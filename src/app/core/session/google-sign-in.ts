import { currentLocale } from '../../domain/translate.ts';

/** Set when the user signs up as an artist. */
export type GoogleIntent = 'ARTIST';

/** Returns the API's URL that redirects to Google, and from there back to `returnTo`. */
export function googleSignInUrl(apiBase: string, returnTo: string, intent?: GoogleIntent): string {
  const back = encodeURIComponent(returnTo);
  return `${apiBase}/auth/google?lang=${currentLocale()}&returnTo=${back}${intent ? `&intent=${intent}` : ''}`;
}
