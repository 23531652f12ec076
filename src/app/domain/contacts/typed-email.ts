import { MAX_EMAIL_LENGTH } from '../../../../contract/limits.ts';

/**
 * One at sign and a domain with a dot. Before the at sign, only characters that need quotes in a mail header are
 * refused. `?`, `&` and `%` are allowed there, so links have to escape the address.
 */
const PLAIN = /^[^\s@\p{C},:;<>"()]+@(?:[^\s@\p{C}?&%,:;<>"().]+\.)+[^\s@\p{C}?&%,:;<>"().]{2,}$/u;

/** Returns the form in which an email address is stored. */
export function normalizeEmail(typed: string): string {
  return typed.trim().toLowerCase();
}

/** Whether the text can be an email address. Used by both the app and the server. */
export function isValidEmail(typed: string): boolean {
  const address = typed.trim();
  return address.length <= MAX_EMAIL_LENGTH && PLAIN.test(address);
}
