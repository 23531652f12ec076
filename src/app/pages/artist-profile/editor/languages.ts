import { LANGUAGE_NAME_MAX, LANGUAGES_MAX } from '../../../../../contract/limits.ts';

/** Languages that are always offered, each under its own name. */
const LANGUAGE_PRESETS = [
  'Italiano',
  'English',
  'Español',
  'Français',
  'Deutsch',
  'Português',
  'Română',
  'Русский',
];

interface LanguageChip {
  readonly name: string;
  readonly on: boolean;
}

const sameLanguage = (one: string, other: string) =>
  one.trim().toLocaleLowerCase() === other.trim().toLocaleLowerCase();
const holds = (names: readonly string[], name: string) => names.some((one) => sameLanguage(one, name));

export function languageChips(languages: readonly string[]): LanguageChip[] {
  const typed = languages.filter((name) => !holds(LANGUAGE_PRESETS, name));
  return [
    ...LANGUAGE_PRESETS.map((name) => ({ name, on: holds(languages, name) })),
    ...typed.map((name) => ({ name, on: true })),
  ];
}

export function toggleLanguage(languages: readonly string[], name: string): readonly string[] {
  if (holds(languages, name)) return languages.filter((one) => !sameLanguage(one, name));
  return languages.length < LANGUAGES_MAX ? [...languages, name] : languages;
}

export function withTypedLanguage(languages: readonly string[], typed: string): readonly string[] {
  const name = typed.trim().replace(/\s+/g, ' ').slice(0, LANGUAGE_NAME_MAX);
  return !name || holds(languages, name) ? languages : toggleLanguage(languages, name);
}
