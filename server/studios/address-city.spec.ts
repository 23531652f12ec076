import { expect, it } from 'vitest';
import { cityInAddress } from './address-city.ts';

it.each([
  ['Via Savona 12, Milano', 'Milano'],
  ['Via Savona 12', undefined],
  ['via roma 3/b, 20099 Sesto San Giovanni (MI)', 'Sesto San Giovanni'],
  ['Corso Como 10 - Torino', 'Torino'],
  ['Reggio Emilia, Piazza Fontanesi 4', 'Reggio Emilia'],
  ['Lungotevere Milano 8, Rome', 'Roma'],
  ['Via dei Platani 4, Borgo Inventato', undefined],
])('%s: %s', (address, city) => {
  expect(cityInAddress(address)?.name).toBe(city);
});
