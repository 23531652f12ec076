import { afterAll, beforeAll, describe, expect, it, vi } from 'vitest';
import { LOCALES } from '../locales.ts';
import { DICTIONARY, translateKey } from './dictionary.ts';
import {
  budgetHintIn,
  formatAgoIn,
  formatBooksStatusIn,
  formatDateRangeIn,
  formatMinutesIn,
  formatMoneyIn,
  formatMoneyRangeIn,
  formatRadiusIn,
  formatRelativeDayIn,
  sizeHintIn,
} from './locale-formats.ts';

const placeholders = (text: string) => (text.match(/\{\w+\}/g) ?? []).sort();

describe('the dictionary', () => {
  it('has the same keys and placeholders in every language', () => {
    const keys = Object.keys(DICTIONARY.it);
    for (const locale of LOCALES) expect(Object.keys(DICTIONARY[locale])).toEqual(keys);
    const lost = Object.entries(DICTIONARY.it).flatMap(([key, source]) =>
      LOCALES.filter(
        (locale) => placeholders(translateKey(locale, key)).join() !== placeholders(source).join(),
      ).map((locale) => `${locale} ${key}`),
    );
    expect(lost).toEqual([]);
  });

  it('falls back to Italian, then to the key', () => {
    expect(translateKey('fr', 'common.results', { n: 4 })).toBe('4 RÉSULTATS');
    expect(translateKey('pt', 'common.back')).toBe('Indietro');
    expect(translateKey('de', 'common.nowhere')).toBe('common.nowhere');
    expect(translateKey('it', 'artist.sizeRange', { min: 5 })).toBe('Misure 5–{max} cm');
  });
});

describe('formatters with a language argument', () => {
  beforeAll(() => vi.useFakeTimers({ now: new Date(2025, 4, 3, 15), toFake: ['Date'] }));
  afterAll(() => vi.useRealTimers());

  it('mark large amounts with a plus', () => {
    expect([149_999, 149_949, 150].map((cents) => formatMoneyIn(cents, 'en'))).toEqual([
      '€1,500+',
      '€1,499',
      '€2',
    ]);
    expect(formatMoneyRangeIn(90_000, 30_000, 'en')).toBe('€300–€900');
  });

  it('format dates, ranges and times in the device’s time zone', () => {
    const day = (month: number, date: number) => new Date(2025, month - 1, date, 10);
    expect(formatDateRangeIn(day(5, 3), day(5, 5))).toBe('3–5 mag');
    expect(formatDateRangeIn(day(4, 30), day(5, 2), 'de')).toBe('30 Apr – 2 Mai');
    expect(
      [day(4, 1), day(5, 3), day(5, 4), day(5, 9)].map((date) => formatRelativeDayIn(date, 'en')),
    ).toEqual(['Today', 'Today', 'Tomorrow', '9 May']);
    expect([day(5, 2), day(4, 28), day(4, 3)].map((date) => formatAgoIn(date))).toEqual([
      'ieri',
      '5 giorni fa',
      '3 apr',
    ]);
    expect(formatMinutesIn(570)).toBe('09:30');
  });

  it('say when books open', () => {
    expect(formatBooksStatusIn('SOON', new Date(2025, 4, 3))).toBe('APRE PRESTO · 3 MAG 2025');
    expect(formatBooksStatusIn('SOON', null, 'fr')).toBe('OUVRE BIENTÔT');
    expect(formatBooksStatusIn('CLOSED', new Date(), 'de')).toBe('BOOKS ZU');
  });

  it('return one hint per range of sizes and budgets, and “Anywhere” for a large radius', () => {
    expect([150, 500].map((km) => formatRadiusIn(km, 'en'))).toEqual(['150 km', 'Anywhere']);
    const sizes = [12, 13, 25, 26].map((cm) => sizeHintIn(cm));
    expect([sizes[0] === sizes[1], sizes[1] === sizes[2], sizes[2] === sizes[3]]).toEqual([
      false,
      true,
      false,
    ]);
    const budgets = [24_999, 25_000, 79_999, 80_000].map((cents) => budgetHintIn(cents));
    expect([budgets[0] === budgets[1], budgets[1] === budgets[2], budgets[2] === budgets[3]]).toEqual([
      false,
      true,
      false,
    ]);
  });
});
