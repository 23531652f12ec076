import { describe, expect, it } from 'vitest';
import { inLanguage } from './in-language.ts';
import { formatMoney, formatMoneyRange } from './money.ts';

describe('money', () => {
  it('is rounded to whole euros', () => {
    expect([0, 149, 150, 1_500_000].map(formatMoney)).toEqual(['0 €', '1 €', '2 €', '15000 €']);
    expect(inLanguage('en', () => formatMoney(150_000))).toBe('€1,500');
    expect(inLanguage('de', () => formatMoney(150_000))).toBe('1.500 €');
  });

  it('can be a range with one or two limits', () => {
    expect(formatMoneyRange(null, null)).toBe('');
    expect(formatMoneyRange(null, 15_000)).toBe('fino a 150 €');
    expect(formatMoneyRange(5000, null)).toBe('oltre 50 €');
    expect(formatMoneyRange(0, 0)).toBe('0 €');
    expect(formatMoneyRange(5000, 15_000)).toBe('50–150 €');
    expect(inLanguage('en', () => formatMoneyRange(5000, 15_000, true))).toBe('€50 – 150');
  });
});
