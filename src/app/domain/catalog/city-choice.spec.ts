import { expect, it } from 'vitest';
import { cityDistanceLabel } from './city-choice.ts';

it.each([
  [null, '—'],
  [4.4, 'qui'],
  [4.5, '5 km'],
  [201.2, '201 km'],
])('shows a distance of %j km as "%s"', (km, label) => {
  expect(cityDistanceLabel(km)).toBe(label);
});
