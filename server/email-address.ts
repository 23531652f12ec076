import { MAX_EMAIL_LENGTH } from '../contract/limits.ts';
import { Refusal } from './errors.ts';

/** One at sign, a dot after it, and nothing that could mean something else in a link or a mail's header. */
const PLAIN = /^[^\s@\p{C}?&%,:;<>"()]+@[^\s@\p{C}?&%,:;<>"()]+\.[^\s@\p{C}?&%,:;<>"().]+$/u;

/** The address as it is stored and compared. Refuses what can't be one. */
export function emailAddress(typed: string): string {
  const address = typed.trim().toLowerCase();
  if (address.length > MAX_EMAIL_LENGTH || !PLAIN.test(address)) throw new Refusal('EMAIL_INVALID');
  return address;
}
