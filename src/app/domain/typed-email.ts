import { MAX_EMAIL_LENGTH } from '../../../contract/limits.ts';

/**
 * One at sign and a domain with a dot. Before the at sign, only characters that need quotes in a mail header are refused.
 * `?`, `&` and `%` are allowed there, so links have to escape the address.
 */
const PLAIN = /^[^\s@\p{C},:;<>"()]+@(?:[^\s@\p{C}?&%,:;<>"().]+\.)+[^\s@\p{C}?&%,:;<>"().]{2,}$/u;

/** An address as it is stored. */
export function normalizeEmail(typed: string): string {
  return typed.trim().toLowerCase();
}

/** Whether it can be an address. Pages and server ask the same question. */
export function isValidEmail(typed: string): boolean {
  const address = typed.trim();
  return address.length <= MAX_EMAIL_LENGTH && PLAIN.test(address);
}
