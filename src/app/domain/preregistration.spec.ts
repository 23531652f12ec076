import { expect, it } from 'vitest';
import { normalizeSourceCode } from './preregistration.ts';

it('accepts only short, plain campaign codes', () => {
  const codes = [' Fiera ', 'fiera roma', 'x'.repeat(41), 7, ''].map(normalizeSourceCode);
  expect(codes).toEqual(['fiera', null, null, null, null]);
});
