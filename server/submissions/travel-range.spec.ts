import { expect, it } from 'vitest';
import { ANYWHERE_KM } from '../../src/app/domain/brief/brief-options.ts';
import { wouldGoTo } from './travel-range.ts';

it.each([
  ['milano', ANYWHERE_KM, 'Palermo', true],
  ['milano', ANYWHERE_KM, 'Londra', false],
  ['londra', ANYWHERE_KM, 'Londra', true],
  // If the client's radius or city is unknown, the artist can ask.
  ['milano', null, 'Londra', true],
  [null, ANYWHERE_KM, 'Londra', true],
])(
  'a client from %s with a radius of %s km would travel to %s: %s',
  (originCitySlug, radiusKm, city, goes) => {
    expect(wouldGoTo({ originCitySlug, radiusKm }, city)).toBe(goes);
  },
);
