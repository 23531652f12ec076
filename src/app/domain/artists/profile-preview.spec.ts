import { expect, it } from 'vitest';
import { artistPreviewProfile, nextAvailabilityUpper, studioPlaceLine } from './profile-preview.ts';

it.each([
  ['Via Roma 1', 'Milano', 4, 'Via Roma 1, Milano · 4 artisti'],
  ['Via Roma 1, MILANO', 'Milano', 1, 'Via Roma 1, MILANO · 1 artista'],
  ['Via Roma 1', null, 0, 'Via Roma 1'],
  [null, 'Milano', 0, 'Milano'],
  [' ', '', 2, '2 artisti'],
])('a studio at %j in %j with %i artists is shown as "%s"', (address, city, artists, line) => {
  expect(studioPlaceLine(address, city, artists)).toBe(line);
});

it.each([
  [{ city: 'Bologna' }, 'GUEST A BOLOGNA · 7–10 NOV'],
  [{ city: null }, 'GUEST · 7–10 NOV'],
])('a guest spot with %j is shown as "%s"', (place, text) => {
  const dates = { startsAt: '2026-11-07T09:00:00Z', endsAt: '2026-11-10T17:00:00Z' };
  expect(nextAvailabilityUpper({ kind: 'GUEST_SPOT', ...dates, ...place })).toBe(text);
});

it('the preview of an empty artist profile contains only the name', () => {
  const preview = artistPreviewProfile({ displayName: 'Ada', coverUrl: null, books: { status: 'CLOSED' } });
  expect(preview).toEqual({ name: 'Ada', coverUrl: null, lines: [], books: { status: 'CLOSED', next: '' } });
});
