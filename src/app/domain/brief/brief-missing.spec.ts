import { expect, it } from 'vitest';
import { missingItems } from './brief-missing.ts';

const NOTHING = { zoneSlugs: [], sizeScope: null, radiusKm: null, timeWindow: null };

it.each([
  ['DISCOVERY', {}, ['ZONE', 'TRAVEL']],
  ['DISCOVERY', { zoneSlugs: ['avambraccio-sx', 'avambraccio-dx'], radiusKm: 0 }, []],
  ['DIRECT', { zoneSlugs: ['avambraccio-sx', 'caviglia-dx'] }, ['SCOPE']],
  ['FLASH', { zoneSlugs: ['nuca'] }, ['TIMING']],
] as const)('a %s brief with %o still needs %o', (entryMode, given, missing) => {
  expect(missingItems({ ...NOTHING, entryMode, ...given })).toEqual(missing);
});
