import { describe, expect, it } from 'vitest';
import { styleDisplayName, styleInlineName } from '../catalog/style-names.ts';
import { type LocaleCode } from '../locales.ts';
import { inCatalogue } from '../translate.ts';
import { midSentenceLabel, moodLabel, styleLabel, timingLabel, zoneLabel } from './stored-names.ts';

const messages = new Map([
  ['Polso sx', 'Left wrist'],
  ['Entro 3 mesi', 'Within 3 months'],
  ['Entro 6 mesi', 'Within 6 months'],
]);
const inLanguage = <T>(locale: LocaleCode, write: () => T) => inCatalogue({ locale, messages }, write);

describe('stored names', () => {
  it('stay unchanged in Italian', () => {
    expect([
      zoneLabel('polso SX'),
      styleLabel({ slug: 'japanese', name: 'giapponese' }),
      timingLabel(null),
    ]).toEqual(['polso SX', 'giapponese', '']);
  });

  it('are translated by slug or by name, and stay in lower case', () => {
    inLanguage('en', () => {
      expect(zoneLabel({ slug: 'polso-sx', name: 'Altro' })).toBe('Left wrist');
      expect(zoneLabel({ slug: 'ignoto', name: 'Polso sx' })).toBe('Left wrist');
      expect(zoneLabel(' POLSO SX ')).toBe('Left wrist');
      expect(zoneLabel('polso sx')).toBe('left wrist');
      expect(zoneLabel('Gomito di Anna')).toBe('Gomito di Anna');
      expect(styleLabel({ slug: 'japanese', name: 'Giapponese' })).toBe('Japanese');
      expect(moodLabel('Sacro')).toBe('Sacred');
      expect([timingLabel('entro 3 mesi'), timingLabel('Entro 6 mesi')]).toEqual([
        'within 3 months',
        'Within 6 months',
      ]);
    });
  });

  it.each<[LocaleCode, string]>([
    ['en', 'Japanese'],
    ['es', 'japonés'],
    ['de', 'Japanisch'],
  ])('are capitalised within a sentence as the language %s requires', (locale, label) => {
    expect(inLanguage(locale, () => styleLabel('giapponese'))).toBe(label);
  });

  it('keep the capitals of “Chicano” and “Japanese” within an English sentence, but not those of unknown words', () => {
    expect(inLanguage('en', () => midSentenceLabel('Chicano and Neo-Japanese, Maorian'))).toBe(
      'Chicano and neo-Japanese, maorian',
    );
  });
});

it('lower-cases a style within an Italian sentence', () => {
  const style = { slug: 'japanese', name: 'Giapponese' };
  expect([styleDisplayName(style), styleInlineName(style)]).toEqual(['Giapponese', 'giapponese']);
  expect(inLanguage('en', () => [styleDisplayName(style), styleInlineName(style)])).toEqual([
    'Japanese',
    'Japanese',
  ]);
  expect(inLanguage('en', () => styleDisplayName({ name: 'Giapponese' }))).toBe('Giapponese');
});
