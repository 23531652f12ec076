import type { ShortClient } from '../../../contract/shared.ts';
import { currentLocaleTag, translate } from './translate.ts';

/** Separates the parts of a line. */
export const DOT_SEPARATOR = ' · ';

export interface ShortPerson {
  readonly firstName: string;
  readonly lastInitial?: string | null;
}

/** "Anna R." */
export function formatShortName(person: ShortPerson | null | undefined): string {
  if (!person) return '';
  const name = person.firstName.trim();
  const [initial] = person.lastInitial ?? '';
  return initial ? `${name} ${initial.toUpperCase()}.` : name;
}

/**
 * Shortens a client's name for artists who can't see the contact details. The initial is that of the second
 * word: "Anna Maria Rossi" becomes "Anna M."
 */
export function shortClient(name: string | null | undefined): ShortClient {
  const [firstName = '', ...others] = (name ?? '').trim().split(/\s+/);
  const [initial] = others.join('').match(/\p{L}/u) ?? [];
  return { firstName, lastInitial: initial?.toUpperCase() ?? null };
}

export function firstWord(text: string | null | undefined): string {
  return text?.trim().split(/\s+/)[0] ?? '';
}

/** Adds the quotation marks of the current language. */
export function quoted(text: string): string {
  return translate('«{text}»', { text });
}

export function truncate(text: string, length: number): string {
  return text.length <= length ? text : `${beginningOf(text, length)}…`;
}

/** Drops an emoji that the cut would split, because the database can't store half of it. */
export function beginningOf(text: string, length: number): string {
  return text.slice(0, length).replace(/[\uD800-\uDBFF]$/, '');
}

/** For Italian texts, such as the server's. */
export function capitalizeFirst(text: string): string {
  const trimmed = text.trim();
  return trimmed.charAt(0).toLocaleUpperCase('it') + trimmed.slice(1);
}

/** Capitalises the text and adds a full stop. */
export function sentence(text: string): string {
  return text && `${capitalizeFirst(text)}.`;
}

/** Lower-cases the first letter of a label, for use within a line. */
export function withinLine(label: string | null): string {
  if (!label) return '';
  return label.charAt(0).toLocaleLowerCase(currentLocaleTag()) + label.slice(1);
}

/** Returns the text before and after a placeholder, for a value that is rendered in a separate element. */
export function splitAtPlaceholder(text: string, key: string): [before: string, after: string] {
  const placeholder = `{${key}}`;
  const at = text.indexOf(placeholder);
  return at < 0 ? [text, ''] : [text.slice(0, at), text.slice(at + placeholder.length)];
}

/** Joins up to `count` items into one line. Objects are shown by their `name`. */
export function joinNames(
  items: readonly (string | { readonly name: string })[] | null | undefined,
  count = 3,
): string {
  return joinParts(
    ...(items ?? []).slice(0, count).map((item) => (typeof item === 'string' ? item : item.name)),
  );
}

/** Joins the non-blank parts with the dot separator. */
export function joinParts(...parts: (string | null | undefined)[]): string {
  return parts.filter((part) => part?.trim()).join(DOT_SEPARATOR);
}

/** "foto, titolo e prezzo". Uses `Intl`, because the Spanish word for "and" depends on the word after it. */
export function joinWithAnd(items: readonly string[]): string {
  return new Intl.ListFormat(currentLocaleTag()).format(items);
}

/**
 * "Manca ancora la foto." or "Mancano ancora la foto e il titolo." Set `isPlural` for a single label in the plural,
 * such as "gli stili".
 */
export function stillMissing(labels: readonly string[], isPlural = labels.length > 1): string {
  return isPlural
    ? translate('Mancano ancora {list}.', { list: joinWithAnd(labels) })
    : translate('Manca ancora {item}.', { item: labels[0] });
}

export function joinWithCommas(...parts: (string | null)[]): string {
  return parts.filter((part) => part?.trim()).join(', ');
}

/**
 * Makes the spaces that French has before some punctuation marks non-breaking, so that no line begins with such a mark.
 */
export function unbroken(text: string): string {
  return text.replace(/ (?=[:;!?»])/g, '\u202F').replaceAll('« ', '«\u202F');
}
