import { expect, it } from 'vitest';
import { ANYWHERE_KM } from '../../src/app/domain/brief-options.ts';
import { wouldGoTo } from './reach.ts';

it.each([
  ['milano', ANYWHERE_KM, 'Palermo', true],
  ['milano', ANYWHERE_KM, 'Londra', false],
  ['londra', ANYWHERE_KM, 'Londra', true],
  // Who hasn't said how far they go, or from where, can be asked.
  ['milano', null, 'Londra', true],
  [null, ANYWHERE_KM, 'Londra', true],
])('from %s, %s km: to %s %s', (originCitySlug, radiusKm, city, goes) => {
  expect(wouldGoTo({ originCitySlug, radiusKm }, city)).toBe(goes);
});
