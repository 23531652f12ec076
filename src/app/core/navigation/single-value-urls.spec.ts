import { expect, it } from 'vitest';
import { SingleValueUrls } from './single-value-urls.ts';

it('removes the language from the URL', () => {
  const urls = new SingleValueUrls();
  expect(urls.serialize(urls.parse('/accedi?lang=de&ritorno=%2Fapp#a'))).toBe('/accedi?ritorno=%2Fapp#a');
});

it('uses the last value of a repeated query parameter', () => {
  const { queryParams } = new SingleValueUrls().parse('/accedi?registrati=a&registrati=b&ritorno=%2Fapp');
  expect(queryParams).toEqual({ registrati: 'b', ritorno: '/app' });
});
