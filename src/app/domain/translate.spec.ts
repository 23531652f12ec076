import { afterEach, describe, expect, it } from 'vitest';
import type { LocaleCode } from './locales.ts';
import { currentLocaleTag, inCatalogue, ITALIAN, setMessageSource, translate } from './translate.ts';

const english = {
  locale: 'en',
  messages: new Map([
    ['{n} slot ancora liberi', '{n} slots left'],
    ['Collega', 'Colleague'],
    ['Collega{_verbo}', 'Connect{_verbo}'],
  ]),
} as const;

afterEach(() => setMessageSource(() => ITALIAN));

describe('translate', () => {
  it('returns the Italian text if the catalogue has no translation', () => {
    expect(translate('{n} slot ancora liberi', { n: 3 })).toBe('3 slot ancora liberi');
    setMessageSource(() => english);
    expect(translate('{n} slot ancora liberi', { n: 3 })).toBe('3 slots left');
    expect(translate('Testo nuovo')).toBe('Testo nuovo');
    expect(translate('toString')).toBe('toString');
  });

  it('distinguishes two meanings of the same word', () => {
    setMessageSource(() => english);
    expect(translate('Collega')).toBe('Colleague');
    expect(translate('Collega{_verbo}', { _verbo: '' })).toBe('Connect');
  });

  it('only fills placeholders that have a parameter', () => {
    expect(translate('{a} e {b}, {toString}', { a: 0 })).toBe('0 e {b}, {toString}');
    expect(translate('{a}', { a: '$&' })).toBe('$&');
  });

  it.each<[LocaleCode, string, string | number, string]>([
    ['it', 'Il {x}', '8 gennaio', 'L’8 gennaio'],
    ['it', 'dal 3 al {x}', 11, 'dal 3 all’11'],
    ['it', 'circa il {x}%', 83, 'circa l’83%'],
    ['it', 'del {x}', 18, 'del 18'],
    ['it', 'Guest spot a {x}', 'Ancona', 'Guest spot ad Ancona'],
    ['it', 'Passala a {x}', 'Bea', 'Passala a Bea'],
    ['it', 'Studio da {x}', 'Anna', 'Studio da Anna'],
    ['fr', 'Liste d’attente de {x}', 'Irene', 'Liste d’attente d’Irene'],
    ['fr', 'Liste d’attente de {x}', 'Bea', 'Liste d’attente de Bea'],
    ['fr', 'Guide {x}', 'Ali', 'Guide Ali'],
    ['es', 'Lista de {x}', 'Irene', 'Lista de Irene'],
    ['de', 'Neu: {x}.', 'Tommaso B.', 'Neu: Tommaso B.'],
  ])('for the language %s fills “%s” with %s: %s', (locale, text, x, said) => {
    expect(inCatalogue({ locale, messages: new Map() }, () => translate(text, { x }))).toBe(said);
  });

  it('restores the current language after writing in another one, even after an error', () => {
    expect(inCatalogue(english, () => translate('Collega') + currentLocaleTag())).toBe('Colleagueen-GB');
    expect(() =>
      inCatalogue(english, () => {
        throw new Error('no');
      }),
    ).toThrow('no');
    expect(translate('Collega')).toBe('Collega');
  });
});
