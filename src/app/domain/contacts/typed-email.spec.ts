import { expect, it } from 'vitest';
import { isValidEmail } from './typed-email.ts';

it.each([
  [' a@b.it ', true],
  ["anna.o'neill+tattoo@mail.b.it", true],
  [`${'a'.repeat(155)}@b.it`, true],
  [`${'a'.repeat(156)}@b.it`, false],
  ['a@b.c', false],
  ['a@b', false],
  ['a@b.', false],
  ['a@.it', false],
  ['a@b..it', false],
  ['@b.it', false],
  ['a@b@c.it', false],
  ['a b@c.it', false],
  ['r&d@b.it', true],
  ['100%?@b.it', true],
  ['a,b@c.it', false],
  ['a@b&c.it', false],
  ['a@b.it?bcc=x@y.it', false],
  ['a@b.it\r\nBcc: x@y.it', false],
])('%j is a valid email address: %s', (text, isValid) => {
  expect(isValidEmail(text)).toBe(isValid);
});
