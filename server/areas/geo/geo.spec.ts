import { expect, it } from 'vitest';
import { openTestApp } from '../../testing.ts';

const { app } = await openTestApp();

it.each([
  ['a suburb of Milan', 'lat=45.47&lng=9.05', 200, { city: 'Milano' }],
  ['the open sea', 'lat=39.8&lng=12.5', 200, { city: null }],
  ['an invalid latitude', 'lat=91&lng=0', 400, { code: 'INVALID' }],
])('returns the city, null or an error for %s', async (_, query, status, body) => {
  const answer = await app.inject(`/api/geo/locate?${query}`);
  expect(answer.statusCode).toBe(status);
  expect(answer.json()).toMatchObject(body);
});
