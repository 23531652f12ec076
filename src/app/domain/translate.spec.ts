import { afterEach, describe, expect, it } from 'vitest';
import {
  currentLocaleTag,
  inCatalogue,
  interpolate,
  ITALIAN,
  setMessageSource,
  translate,
} from './translate.ts';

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
  it('gives the Italian text until a catalogue knows it', () => {
    expect(translate('{n} slot ancora liberi', { n: 3 })).toBe('3 slot ancora liberi');
    setMessageSource(() => english);
    expect(translate('{n} slot ancora liberi', { n: 3 })).toBe('3 slots left');
    expect(translate('Testo nuovo')).toBe('Testo nuovo');
    expect(translate('toString')).toBe('toString');
  });

  it('tells apart two meanings of one word', () => {
    setMessageSource(() => english);
    expect(translate('Collega')).toBe('Colleague');
    expect(translate('Collega{_verbo}', { _verbo: '' })).toBe('Connect');
  });

  it('fills only the placeholders that have a parameter of their own', () => {
    expect(interpolate('{a} e {b}, {toString}', { a: 0 })).toBe('0 e {b}, {toString}');
    expect(interpolate('{a}', { a: '$&' })).toBe('$&');
  });

  it('writes for somebody else without changing the shown language, even when that fails', () => {
    expect(inCatalogue(english, () => translate('Collega') + currentLocaleTag())).toBe('Colleagueen-GB');
    expect(() =>
      inCatalogue(english, () => {
        throw new Error('no');
      }),
    ).toThrow('no');
    expect(translate('Collega')).toBe('Collega');
  });
});
