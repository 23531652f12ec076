import type { LocaleCode } from './locales.ts';

/** Otto, ottantatré, undici. */
const EIGHT_OR_ELEVEN = /^(8|11(?!\d))/;

/** Words that sound different before some of the values that follow them. */
const ELISIONS: readonly [locale: LocaleCode, value: RegExp, word: RegExp, said: string][] = [
  ['it', EIGHT_OR_ELEVEN, /(?<!\p{L})il $/u, 'l’'],
  ['it', EIGHT_OR_ELEVEN, /(?<!\p{L})Il $/u, 'L’'],
  ['it', EIGHT_OR_ELEVEN, /(?<!\p{L})(a|da|de)l $/iu, '$1ll’'],
  ['it', /^[aà]/i, /(?<!\p{L})(a) $/iu, '$1d '],
  ['fr', /^[aeiouàâæéèêëîïôœùû]/i, /(?<!\p{L})(d)e $/iu, '$1’'],
];

/** The text that leads to a value, as it is said: "dal " before 8 is "dall’", "a " before Ancona "ad ". */
export function leadingTo(value: string, text: string, locale: LocaleCode): string {
  const elision = ELISIONS.find(
    ([spoken, start, word]) => spoken === locale && start.test(value) && word.test(text),
  );
  return elision ? text.replace(elision[2], elision[3]) : text;
}
