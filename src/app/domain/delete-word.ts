/** The word that users type to confirm the deletion of their account. */
import { msg, translate } from './translate.ts';

/** The server expects this word, whatever the user's language. */
export const DELETE_CONFIRM_WORD = msg('ELIMINA');

export function localizedDeleteWord(): string {
  return translate(DELETE_CONFIRM_WORD);
}

/** Accepts the Italian word in every language. */
export function deleteWordMatches(typed: string): boolean {
  return [localizedDeleteWord().toUpperCase(), DELETE_CONFIRM_WORD].includes(typed.trim().toUpperCase());
}
