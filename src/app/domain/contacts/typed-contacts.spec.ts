import { expect, it } from 'vitest';
import { isValidPhone, isValidWebsite, normalizeInstagram } from './typed-contacts.ts';

it.each([
  [' @Ago.Nero ', 'ago.nero'],
  ['https://www.instagram.com/Ago.Nero/?igsh=1', 'ago.nero'],
  ['instagr.am//ago_nero#x', 'ago_nero'],
  ['m.instagram.com/stories/ago_nero/123', 'ago_nero'],
  ['  ', ''],
  ['instagram.com/p/Cx12', null],
  ['instagram.com', null],
  ['instagram.com/stories', null],
  ['ago nero', null],
  ['a'.repeat(31), null],
])('reads "%s" as the Instagram handle %j', (typed, handle) => {
  expect(normalizeInstagram(typed)).toBe(handle);
});

it('only accepts valid phone numbers', () => {
  const good = ['+39 (02) 12-34.56', '02/123456', '123456', '+39\u00a002 1234567'];
  const bad = ['12345', '1'.repeat(21), 'int. 123456', '39+123456', '+ ( )'];
  expect([...good, ...bad].filter(isValidPhone)).toEqual(good);
});

it('only accepts valid websites', () => {
  const good = ['studio.it', 'https://www.ago-nero.studio:8080/chi?x#y', 'caffè.example', 'HTTP://A.IT'];
  const bad = [
    'studio',
    'studio.i',
    'studio .it',
    '-ago.it',
    'ftp://ago.it',
    'ago.it:1',
    'a@ago.it',
    '1.2.3.4',
  ];
  expect([...good, ...bad].filter(isValidWebsite)).toEqual(good);
});
