import { expect, it } from 'vitest';
import { SingleValueUrls } from './single-value-urls.ts';

it('leaves the language out of the address once the page has been opened', () => {
  const urls = new SingleValueUrls();
  expect(urls.serialize(urls.parse('/accedi?lang=de&ritorno=%2Fapp#a'))).toBe('/accedi?ritorno=%2Fapp#a');
});

it('reads one value for each key of the query', () => {
  const { queryParams } = new SingleValueUrls().parse('/accedi?registrati=a&registrati=b&ritorno=%2Fapp');
  expect(queryParams).toEqual({ registrati: 'b', ritorno: '/app' });
});
