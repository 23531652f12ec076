import { currentLocaleTag, translate } from './translate.ts';

/** Joins the parts of a display line. */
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

export function firstWord(text: string | null | undefined): string {
  return text?.trim().split(/\s+/)[0] ?? '';
}

/** What somebody said, in the quotation marks of the shown language. */
export function quoted(text: string): string {
  return translate('«{text}»', { text });
}

export function truncate(text: string, length: number): string {
  return text.length <= length ? text : `${beginningOf(text, length)}…`;
}

/** Half an emoji at the cut goes with the rest: no database could store it. */
export function beginningOf(text: string, length: number): string {
  return text.slice(0, length).replace(/[\uD800-\uDBFF]$/, '');
}

/** For texts in Italian, such as the server's. */
export function capitalizeFirst(text: string): string {
  const trimmed = text.trim();
  return trimmed.charAt(0).toLocaleUpperCase('it') + trimmed.slice(1);
}

/** The same with its full stop. */
export function sentence(text: string): string {
  return text && `${capitalizeFirst(text)}.`;
}

/** A label that begins with a small letter, as one part of a line. */
export function withinLine(label: string | null): string {
  if (!label) return '';
  return label.charAt(0).toLocaleLowerCase(currentLocaleTag()) + label.slice(1);
}

/** The text before and after a placeholder, for a value that stands in an element of its own. */
export function splitAtPlaceholder(text: string, key: string): [before: string, after: string] {
  const placeholder = `{${key}}`;
  const at = text.indexOf(placeholder);
  return at < 0 ? [text, ''] : [text.slice(0, at), text.slice(at + placeholder.length)];
}

/** The first names of a list in one line; a record gives its `name`. */
export function joinNames(
  items: readonly (string | { readonly name: string })[] | null | undefined,
  count = 3,
): string {
  return joinParts(
    ...(items ?? []).slice(0, count).map((item) => (typeof item === 'string' ? item : item.name)),
  );
}

/** One display line of the parts that say something. */
export function joinParts(...parts: (string | null | undefined)[]): string {
  return parts.filter((part) => part?.trim()).join(DOT_SEPARATOR);
}

/** "foto, titolo e prezzo". In Spanish the word depends on what follows. */
export function joinWithAnd(items: readonly string[]): string {
  return new Intl.ListFormat(currentLocaleTag()).format(items);
}

/** "Manca ancora la foto.", "Mancano ancora la foto e il titolo." A single label may be a plural: "gli stili". */
export function stillMissing(labels: readonly string[], isPlural = labels.length > 1): string {
  return isPlural
    ? translate('Mancano ancora {list}.', { list: joinWithAnd(labels) })
    : translate('Manca ancora {item}.', { item: labels[0] });
}

export function joinWithCommas(...parts: (string | null)[]): string {
  return parts.filter((part) => part?.trim()).join(', ');
}

/** French has a blank before some signs. However it was typed, no line begins with one of them. */
export function unbroken(text: string): string {
  return text.replace(/ (?=[:;!?»])/g, '\u202F').replaceAll('« ', '«\u202F');
}
