import { withElision } from './elision.ts';
import { LOCALE_TAGS, type LocaleCode } from './locales.ts';

/** Maps Italian source texts to their translations. */
export type Messages = ReadonlyMap<string, string>;

export type MessageParams = Readonly<Record<string, string | number>>;

/** The current language and its messages. */
export interface Catalogue {
  readonly locale: LocaleCode;
  readonly messages: Messages;
}

/** Has no messages, because the source texts are in Italian. */
export const ITALIAN: Catalogue = { locale: 'it', messages: new Map() };

let shownCatalogue = (): Catalogue => ITALIAN;

/**
 * Sets where the current catalogue is read from. The app reads it from a signal, so that templates update when the
 * language changes.
 */
export function setMessageSource(read: () => Catalogue): void {
  shownCatalogue = read;
}

/** Runs `write` in another language, for texts that the server writes, such as emails. `write` must be synchronous. */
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
 * Translates an Italian source text and fills in its {name} placeholders.
 *
 * If an Italian word has two meanings, the text for the second one has a placeholder that begins with an underscore and
 * is filled with an empty string: `translate('Collega{_verbo}', { _verbo: '' })`.
 */
export function translate(text: string, params?: MessageParams): string {
  const { locale, messages } = shownCatalogue();
  // Some source texts contain straight apostrophes.
  const found = messages.get(text) ?? text.replaceAll("'", '’');
  return params ? interpolate(found, params, locale) : found;
}

/** Leaves a placeholder as it is if `params` has no value for it. */
export function interpolate(text: string, params: MessageParams, locale: LocaleCode): string {
  return text.split(/(?=\{\w+\})/).reduce((written, part) => {
    const [placeholder = '', name = ''] = /^\{(\w+)\}/.exec(part) ?? [];
    if (!Object.hasOwn(params, name)) return written + part;
    const value = String(params[name]);
    return withElision(value, written, part.slice(placeholder.length), locale).join(value);
  }, '');
}

/** Marks a text for the translation catalogues. It is translated later, where it is displayed. */
export function msg<const T extends string>(text: T): T {
  return text;
}
