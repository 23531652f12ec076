import { describe, expect, it } from 'vitest';
import { SETTINGS } from '../fake-settings.ts';
import { dateIssue, dateMinKey } from './books-date.ts';
import { chipSuggestions, withChip } from './chips.ts';
import { rangeProblem } from './day-range.ts';
import { feedDisplay } from './feed-sheet.ts';
import { noticeHours } from './notice-sheet.ts';
import { normalizePayLink, payLinkValid } from './pay-link.ts';
import { parseEuros, priceRangeIntent, priceRangeProblem } from './price-range.ts';

describe('settings chips', () => {
  it.each([
    ['NOMI', ['Nomi'], ['Nomi']],
    ['  ', [], []],
    [' Volti ', ['Nomi'], ['Nomi', 'Volti']],
    ['Nono', [...'12345678'], [...'12345678']],
    ['a'.repeat(100), [], ['a'.repeat(80)]],
  ])('are added only if valid: %j to %j', (typed, list, expected) => {
    expect(withChip(list, typed)).toEqual(expected);
  });

  it('are suggested until they are in the list', () => {
    expect(chipSuggestions('lookingFor', [' dotwork '])).not.toContain('Dotwork');
    expect(chipSuggestions('notAccepting', [])).toHaveLength(6);
  });
});

it.each([
  ['paypal.me/nina', 'https://paypal.me/nina', true],
  ['HTTP://paypal.me/nina', 'HTTP://paypal.me/nina', true],
  ['', '', true],
  ['nina', 'https://nina', false],
  ['javascript:alert(1)', 'https://javascript:alert(1)', false],
  [`a.it/${'n'.repeat(188)}`, `https://a.it/${'n'.repeat(188)}`, false],
])('normalises the payment link %j to %j, and validates it', (typed, link, isValid) => {
  expect([normalizePayLink(typed), payLinkValid(typed)]).toEqual([link, isValid]);
});

describe('a price range', () => {
  it.each([
    ['1 500 €', 1500],
    ['1.500', 1500],
    ['1,500', 1500],
    ['12,50', null],
    ['1.5', null],
    ['', null],
    ['20.001', 20_001],
  ])('is parsed from %j as %j', (typed, euros) => {
    expect(parseEuros(typed)).toBe(euros);
  });

  it.each([
    ['300', '200', 'max', 'Il massimo è più basso del minimo: controlla i due importi.'],
    ['boh', '200', 'min', 'Scrivi un importo intero in euro, per esempio 150.'],
    ['0', '20001', 'max', 'Al massimo 20000 €.'],
  ])('from %s to %s is rejected', (min, max, field, message) => {
    expect(priceRangeProblem({ min, max })).toEqual({ field, message });
  });

  it('is saved only if it has changed', () => {
    expect(priceRangeIntent(SETTINGS, { min: '100', max: '800' })).toBeNull();
    expect(priceRangeIntent(SETTINGS, { min: '150', max: '800' })).toMatchObject({
      target: 'requests',
      body: { priceMinCents: 15_000 },
    });
  });
});

it('lets books close today at the earliest, and open again tomorrow', () => {
  const evening = '2026-05-04T22:30:00.000Z';
  expect(dateMinKey('until', evening, 'Europe/Rome')).toBe('2026-05-05');
  expect(dateMinKey('nextOpening', evening, 'Europe/Rome')).toBe('2026-05-06');
  expect(dateIssue('2026-05-05', '2026-05-06')).toBe('Scegli un giorno dal 6 maggio in poi.');
  expect(dateIssue('2026-5-6', '2026-05-06')).toBe('Scegli un giorno dal calendario.');
  expect(dateIssue('2026-05-06', '2026-05-06')).toBe('');
});

it.each([
  ['2026-05-04', '2026-05-04', ''],
  ['2026-05-04', '2027-05-04', ''],
  ['2026-05-04', '2027-05-05', 'Al massimo un anno alla volta.'],
  ['2026-05-04', '2026-05-03', 'Il periodo finisce prima di cominciare: controlla le date.'],
  ['2026-05-04', '', 'missing'],
  ['0027-05-04', '0027-05-05', 'Scegli un giorno dal calendario.'],
])('validates the period from %s to %s', (from, to, problem) => {
  expect(rangeProblem(from, to)).toBe(problem);
});

it('parses hours of notice, and shows the feed URL without its scheme', () => {
  expect(['48 ', '0', '721', '1000', '1.5', ''].map(noticeHours)).toEqual([48, null, null, null, null, null]);
  expect(feedDisplay(' webcal+x://a.it/b ')).toBe('a.it/b');
});
