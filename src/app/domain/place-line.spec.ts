import { expect, it } from 'vitest';
import { placeLine } from './place-line.ts';

it('names a place by what is known of it', () => {
  const place = { venue: ' Ago Nero ', address: null, city: 'Milano', lat: null, lng: null };
  expect(placeLine(place)).toBe('Ago Nero · Milano');
  expect(placeLine({ ...place, venue: null, address: 'Via Torino 5' })).toBe('Via Torino 5, Milano');
  expect(placeLine(null)).toBe('');
});
