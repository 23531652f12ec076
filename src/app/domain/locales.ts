export type LocaleCode = 'it' | 'en' | 'es' | 'fr' | 'de';

/** Italian comes first, as the language of the source texts. */
export const LOCALES: readonly LocaleCode[] = ['it', 'en', 'es', 'fr', 'de'];

export const LOCALE_NAMES: Readonly<Record<LocaleCode, string>> = {
  it: 'Italiano',
  en: 'English',
  es: 'Español',
  fr: 'Français',
  de: 'Deutsch',
};

export const LOCALE_TAGS: Readonly<Record<LocaleCode, string>> = {
  it: 'it-IT',
  en: 'en-GB',
  es: 'es-ES',
  fr: 'fr-FR',
  de: 'de-DE',
};

export type LocalizedText = Readonly<Record<LocaleCode, string>>;

export function isLocale(value: unknown): value is LocaleCode {
  return typeof value === 'string' && (LOCALES as readonly string[]).includes(value);
}

/** Falls back to the Italian text. */
export function pickLocaleText(text: Partial<LocalizedText>, locale: LocaleCode): string {
  return text[locale] ?? text.it ?? '';
}

export function localized(it: string, en: string, es: string, fr: string, de: string): LocalizedText {
  return { it, en, es, fr, de };
}

/** For names that are the same in every language. */
export function everywhere(text: string): LocalizedText {
  return localized(text, text, text, text, text);
}
