import { expect, it } from 'vitest';
import { placeLine, studioAddressLine } from './place-line.ts';

it('shows the known parts of a place', () => {
  const place = { venue: ' Ago Nero ', address: null, city: 'Milano', lat: null, lng: null };
  expect(placeLine(place)).toBe('Ago Nero · Milano');
  expect(placeLine({ ...place, venue: null, address: 'Via Torino 5' })).toBe('Via Torino 5, Milano');
  expect(placeLine({ ...place, address: 'Via Torino 5, Milano' })).toBe('Ago Nero · Via Torino 5, Milano');
  expect(placeLine(null)).toBe('');
});

it.each([
  ['Via Nera 1', 'Via Nera 1, Milano'],
  ['Via Milano 1', 'Via Milano 1, Milano'],
  ['Via Nera 1, 20121 MILANO (MI)', 'Via Nera 1, 20121 MILANO (MI)'],
  [null, 'Milano'],
])('shows the address %j in Milano as "%s"', (address, line) => {
  expect(studioAddressLine({ address, city: 'Milano' })).toBe(line);
});
