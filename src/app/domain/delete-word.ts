/** The word that deletes an account: nobody types it by accident. */
import { msg, translate } from './translate.ts';

/** What the server wants to read, whatever language is shown. */
export const DELETE_CONFIRM_WORD = msg('ELIMINA');

export function localizedDeleteWord(): string {
  return translate(DELETE_CONFIRM_WORD);
}

/** The Italian word does in every language. */
export function deleteWordMatches(typed: string): boolean {
  return [localizedDeleteWord().toUpperCase(), DELETE_CONFIRM_WORD].includes(typed.trim().toUpperCase());
}
