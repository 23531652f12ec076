import { expect, it } from 'vitest';
import {
  capitalizeFirst,
  formatShortName,
  joinNames,
  joinWithAnd,
  shortClient,
  splitAtPlaceholder,
  truncate,
} from './short-texts.ts';
import { inCatalogue } from './translate.ts';

it('shortens texts without splitting an emoji, and joins names as the language requires', () => {
  expect(formatShortName({ firstName: ' Anna ', lastInitial: 'r' })).toBe('Anna R.');
  expect(formatShortName({ firstName: 'Anna', lastInitial: '🦊' })).toBe('Anna 🦊.');
  expect([capitalizeFirst(' ok '), capitalizeFirst(' ')]).toEqual(['Ok', '']);
  expect([truncate('parola', 3), truncate('parola', 6)]).toEqual(['par…', 'parola']);
  expect(truncate('volpe 🦊 rossa', 7)).toBe('volpe …');
  expect(joinNames(['Blackwork', ' ', { name: 'Lettering' }, 'Realismo'])).toBe('Blackwork · Lettering');
  expect([joinWithAnd(['A']), joinWithAnd(['A', 'B', 'C'])]).toEqual(['A', 'A, B e C']);
  const inSpanish = (...names: string[]) =>
    inCatalogue({ locale: 'es', messages: new Map() }, () => joinWithAnd(names));
  expect([inSpanish('Ana', 'Bea'), inSpanish('Ana', 'Inés')]).toEqual(['Ana y Bea', 'Ana e Inés']);
  expect(splitAtPlaceholder('Da {a} a {a}', 'a')).toEqual(['Da ', ' a {a}']);
  expect(splitAtPlaceholder('Da {a}', 'b')).toEqual(['Da {a}', '']);
});

it.each([
  ['Marta De Rossi', 'Marta', 'D'],
  ['anna maria rossi', 'anna', 'M'],
  ['Massimiliano 🦊', 'Massimiliano', null],
  ['Marta Rossi 🦊', 'Marta', 'R'],
])('shortens the client’s name %s to %s %s', (name, firstName, lastInitial) => {
  expect(shortClient(name)).toEqual({ firstName, lastInitial });
});
