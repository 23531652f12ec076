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

/**
 * The text around a value, as it is said: "dal " before 8 is "dall’", "a " before Ancona "ad ". What ends like "Anna R."
 * brings the sentence's full stop along.
 */
export function around(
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
