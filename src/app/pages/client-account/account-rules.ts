/** Validation of the account's fields. Each function returns the untranslated error text, or null. */
import {
  MAX_NAME_LENGTH,
  MAX_PASSWORD_LENGTH,
  MIN_NAME_LENGTH,
  MIN_PASSWORD_LENGTH,
} from '../../../../contract/limits.ts';
import { isValidEmail, normalizeEmail } from '../../domain/contacts/typed-email.ts';
import { msg } from '../../domain/translate.ts';

export function accountNameError(name: string): string | null {
  const { length } = name.trim();
  if (length < MIN_NAME_LENGTH) return msg('Scrivi almeno due lettere.');
  return length > MAX_NAME_LENGTH ? msg('Al massimo 80 caratteri.') : null;
}

/** `current` is the account's present email address. */
export function accountEmailError(typed: string, current: string): string | null {
  if (!isValidEmail(typed)) return msg('Controlla l’indirizzo: manca qualcosa.');
  return normalizeEmail(typed) === normalizeEmail(current) ? msg('È già la tua email.') : null;
}

export function accountPasswordError(password: string): string | null {
  if (password.length < MIN_PASSWORD_LENGTH) return msg('Almeno 8 caratteri.');
  return password.length > MAX_PASSWORD_LENGTH ? msg('Al massimo 200 caratteri.') : null;
}
