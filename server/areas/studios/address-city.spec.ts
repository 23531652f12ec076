import { expect, it } from 'vitest';
import { cityInAddress } from './address-city.ts';

it.each([
  ['Via Savona 12, Milano', 'Milano'],
  ['Via Savona 12', null],
  ['Via Savona, 12/B', null],
  ['Via 4 Novembre 12, interno 3', null],
  ['via roma 3/b, 20099 Sesto San Giovanni (MI)', 'Sesto San Giovanni'],
  ['Corso Como 10 - Torino', 'Torino'],
  ['Reggio Emilia, Piazza Fontanesi 4', 'Reggio Emilia'],
  ['Lungotevere Milano 8, Rome', 'Roma'],
  ['Via Milano 4, 20025 Legnano (MI)', 'Legnano'],
  ['Via Milano 4 - Borgo San Lorenzo FI, Italia', 'Borgo San Lorenzo'],
  ['P.za Roma 1 20063 Cernusco sul Naviglio', 'Cernusco sul Naviglio'],
])('%s: %s', (address, city) => {
  expect(cityInAddress(address)).toBe(city);
});
