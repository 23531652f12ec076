import { isValidEmail, normalizeEmail } from '../../src/app/domain/typed-email.ts';
import { Refusal } from './errors.ts';

/** The address as it is stored and compared. Refuses what can't be one. */
export function emailAddress(typed: string): string {
  if (!isValidEmail(typed)) throw new Refusal('EMAIL_INVALID');
  return normalizeEmail(typed);
}
