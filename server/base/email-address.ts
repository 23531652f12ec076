import { isValidEmail, normalizeEmail } from '../../src/app/domain/contacts/typed-email.ts';
import { HttpError } from './errors.ts';

/** Normalises an email address for storing and comparing. Throws if it is invalid. */
export function emailAddress(typed: string): string {
  if (!isValidEmail(typed)) throw new HttpError('EMAIL_INVALID');
  return normalizeEmail(typed);
}
