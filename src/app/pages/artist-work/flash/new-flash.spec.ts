import { describe, expect, it } from 'vitest';
import { parseSizeCm } from '../work-fields.ts';
import { EMPTY_NEW_FLASH_FORM, newFlashHint, newFlashPayload, parsePriceEuros } from './new-flash.ts';

it.each([
  ['260', 260],
  ['€ 260 ', 260],
  ['260,00', 260],
  ['260.00', 260],
  ['1.500', 1500],
  ['1.500,00', 1500],
  ['2.6', 26],
  ['0', 0],
  ['20000', 20_000],
  ['20001', null],
  ['1,500', null],
  ['12.50', null],
  ['99,90', null],
  ['molto', null],
])('parses the price %j as %j', (text, euros) => {
  expect(parsePriceEuros(text)).toBe(euros);
});

it.each([
  ['12 cm', 12],
  ['12CM', 12],
  ['300', 300],
  ['301', null],
  ['0', null],
  ['12.5', null],
  ['1 2', null],
])('parses the size %j as %j', (text, cm) => {
  expect(parseSizeCm(text)).toBe(cm);
});

describe('a new flash design', () => {
  const form = {
    ...EMPTY_NEW_FLASH_FORM,
    imageUrl: '/img/a.webp',
    title: ' Serpente ',
    price: '260',
    size: '12',
  };

  it('lists its missing and invalid fields', () => {
    expect(newFlashHint(EMPTY_NEW_FLASH_FORM)).toBe(
      'Mancano ancora la foto, il titolo, il prezzo e la misura.',
    );
    expect(newFlashHint({ ...form, size: '', price: '12.50' })).toBe(
      'Manca ancora la misura. Il prezzo va in euro interi, per esempio 260.',
    );
    expect(newFlashHint({ ...form, price: '30.000' })).toBe('Il prezzo può essere al massimo 20000 €.');
    expect(newFlashPayload({ ...form, price: '12.50' })).toBeNull();
  });

  it.each([
    ['2026-07-10', '2026-07-10T21:59:00.000Z'],
    ['2026-01-10', '2026-01-10T22:59:00.000Z'],
    ['', null],
  ])('is available until the end of the day %j in the artist’s time zone', (until, availableUntil) => {
    expect(newFlashPayload({ ...form, until })).toMatchObject({
      title: 'Serpente',
      priceCents: 26_000,
      sizeCm: 12,
      availableUntil,
    });
  });
});
