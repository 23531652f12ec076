import { expect, it } from 'vitest';
import { SingleValueUrls } from './single-value-urls.ts';

it('reads one value for each key of the query', () => {
  const { queryParams } = new SingleValueUrls().parse('/accedi?registrati=a&registrati=b&ritorno=%2Fapp');
  expect(queryParams).toEqual({ registrati: 'b', ritorno: '/app' });
});
