import { expect, it } from 'vitest';
import { slugify } from './slug.ts';

it.each([
  ['Black & grey', 'black-and-grey'],
  ['Braccio sx intero', 'braccio-sx-intero'],
  ['Forlì', 'forli'],
  ['Entro 3 mesi', 'entro-3-mesi'],
  ['Straße & Øl', 'stra-e-and-l'],
  ['&', 'and'],
  ['--', ''],
  ['', ''],
])('slugify(%j) is %j', (text, slug) => {
  expect(slugify(text)).toBe(slug);
});
