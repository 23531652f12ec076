import { around } from './elision.ts';
import { LOCALE_TAGS, type LocaleCode } from './locales.ts';

/** Italian source text → translation. */
export type Messages = ReadonlyMap<string, string>;

export type MessageParams = Readonly<Record<string, string | number>>;

/** The language that is shown and its messages. */
export interface Catalogue {
  readonly locale: LocaleCode;
  readonly messages: Messages;
}

/** Italian needs no messages: the source texts are written in it. */
export const ITALIAN: Catalogue = { locale: 'it', messages: new Map() };

let shownCatalogue = (): Catalogue => ITALIAN;

/**
 * Says where the shown catalogue is read from. The application puts a signal behind it, so that every text
 * looked up in a template follows a change of language.
 */
export function setMessageSource(read: () => Catalogue): void {
  shownCatalogue = read;
}

/** Runs `write` in another language, for texts that go to somebody else. It must not wait for anything. */
export function inCatalogue<T>(catalogue: Catalogue, write: () => T): T {
  const before = shownCatalogue;
  shownCatalogue = () => catalogue;
  try {
    return write();
  } finally {
    shownCatalogue = before;
  }
}

export function currentLocale(): LocaleCode {
  return shownCatalogue().locale;
}

export function currentLocaleTag(): string {
  return LOCALE_TAGS[currentLocale()];
}

export function isItalianLocale(): boolean {
  return currentLocale() === 'it';
}

/**
 * The Italian text in the shown language, with its {name} placeholders filled in.
 *
 * Where one Italian word has two meanings, the second text carries a placeholder whose name begins with an
 * underscore and which is filled with the empty text: `translate('Collega{_verbo}', { _verbo: '' })`.
 */
export function translate(text: string, params?: MessageParams): string {
  const { locale, messages } = shownCatalogue();
  // Some of the source texts were typed with the other apostrophe.
  const found = messages.get(text) ?? text.replaceAll("'", '’');
  return params ? interpolate(found, params, locale) : found;
}

/** A placeholder without a parameter of its name stays as written. */
export function interpolate(text: string, params: MessageParams, locale: LocaleCode): string {
  return text.split(/(?=\{\w+\})/).reduce((written, part) => {
    const [placeholder = '', name = ''] = /^\{(\w+)\}/.exec(part) ?? [];
    if (!Object.hasOwn(params, name)) return written + part;
    const value = String(params[name]);
    return around(value, written, part.slice(placeholder.length), locale).join(value);
  }, '');
}

/** Marks a text of a table that is translated where it is shown, so that it reaches the catalogues. */
export function msg<const T extends string>(text: T): T {
  return text;
}
