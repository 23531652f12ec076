import { expect, it } from 'vitest';
import { isEmailLike, isValidEmail } from './typed-email.ts';

it.each([
  [' a@b.it ', true, true],
  ['a@mail.b.it', true, true],
  [`${'a'.repeat(155)}@b.it`, true, true],
  ['a@b.c', true, false],
  [`${'a'.repeat(156)}@b.it`, false, false],
  ['a@b', false, false],
  ['a@b.', false, false],
  ['a@.it', false, false],
  ['@b.it', false, false],
  ['a@b@c.it', false, false],
  ['a b@c.it', false, false],
])('%j is an address: %s, a complete one: %s', (text, isValid, isComplete) => {
  expect([isValidEmail(text), isEmailLike(text)]).toEqual([isValid, isComplete]);
});
