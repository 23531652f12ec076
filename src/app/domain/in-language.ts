import type { LocaleCode } from './locales.ts';
import { inCatalogue } from './translate.ts';

/** For tests: runs `write` in a language that has no translations. */
export function inLanguage<T>(locale: LocaleCode, write: () => T): T {
  return inCatalogue({ locale, messages: new Map() }, write);
}
