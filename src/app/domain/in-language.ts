import type { LocaleCode } from './locales.ts';
import { inCatalogue } from './translate.ts';

/** For tests: what is written in a language whose catalogue holds nothing. */
export function inLanguage<T>(locale: LocaleCode, write: () => T): T {
  return inCatalogue({ locale, messages: new Map() }, write);
}
