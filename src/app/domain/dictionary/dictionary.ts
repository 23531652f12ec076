import { type LocaleCode } from '../locales.ts';
import { interpolate, type MessageParams } from '../translate.ts';
import { de } from './de.ts';
import { en } from './en.ts';
import { es } from './es.ts';
import { fr } from './fr.ts';
import { it, type DictionaryKey } from './it.ts';

/**
 * Interface texts by key, in all languages. Pages must not import this module: they look texts up by the Italian source
 * text, and load only one language.
 */
export const DICTIONARY: Readonly<Record<LocaleCode, Readonly<Record<DictionaryKey, string>>>> = {
  it,
  en,
  es,
  fr,
  de,
};

/** Falls back to the Italian text, and then to the key itself. */
export function translateKey(locale: string, key: string, params?: MessageParams): string {
  const text = textOf(locale, key) ?? textOf('it', key) ?? key;
  return params ? interpolate(text, params, locale as LocaleCode) : text;
}

function textOf(locale: string, key: string): string | undefined {
  const texts: Readonly<Record<string, string>> | undefined = DICTIONARY[locale as LocaleCode];
  return texts?.[key];
}
