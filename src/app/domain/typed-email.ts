import { MAX_EMAIL_LENGTH } from '../../../contract/limits.ts';

/** An address as it is stored. */
export function normalizeEmail(typed: string): string {
  return typed.trim().toLowerCase();
}

/** Whether it could be an address. The server has the last word. */
export function isValidEmail(typed: string): boolean {
  return hasShape(typed, /^[^\s@]+@[^\s@]+\.[^\s@]+$/);
}

/** The same, and no letter of the ending is missing: for addresses that are written only once. */
export function isEmailLike(typed: string): boolean {
  return hasShape(typed, /^[^\s@]+@[^\s@]+\.[^\s@]{2,}$/);
}

function hasShape(typed: string, shape: RegExp): boolean {
  const address = typed.trim();
  return address.length <= MAX_EMAIL_LENGTH && shape.test(address);
}
