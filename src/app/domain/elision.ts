import type { LocaleCode } from './locales.ts';

/** Numbers that begin with a vowel in Italian: otto, ottantatré, undici. */
const EIGHT_OR_ELEVEN = /^(8|11(?!\d))/;

/** Words that change before certain values. */
const ELISIONS: readonly [locale: LocaleCode, value: RegExp, word: RegExp, said: string][] = [
  ['it', EIGHT_OR_ELEVEN, /(^|\P{L})il $/u, '$1l’'],
  ['it', EIGHT_OR_ELEVEN, /(^|\P{L})Il $/u, '$1L’'],
  ['it', EIGHT_OR_ELEVEN, /(^|\P{L})(a|da|de)l $/iu, '$1$2ll’'],
  ['it', /^[aà]/i, /(^|\P{L})(a) $/iu, '$1$2d '],
  ['fr', /^[aeiouàâæéèêëîïôœùû]/i, /(^|\P{L})(d)e $/iu, '$1$2’'],
];

/**
 * Adjusts the text around an inserted value: "dal " becomes "dall’" before 8, and "a " becomes "ad " before Ancona.
 * Drops the sentence's full stop after a value that ends with one, such as "Anna R."
 */
export function withElision(
  value: string,
  before: string,
  after: string,
  locale: LocaleCode,
): [before: string, after: string] {
  const elision = ELISIONS.find(
    ([spoken, start, word]) => spoken === locale && start.test(value) && word.test(before),
  );
  return [
    elision ? before.replace(elision[2], elision[3]) : before,
    value.endsWith('.') ? after.replace(/^\./, '') : after,
  ];
}
