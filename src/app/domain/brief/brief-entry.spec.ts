import { expect, it } from 'vitest';
import { briefEntryFromQuery, briefEntryQuery } from './brief-entry.ts';

it('the most specific query parameter determines how a brief starts', () => {
  const entry = briefEntryFromQuery({ artista: 'anna', flash: ' ', wanted: ' w1 ', da: '/app' });
  expect(entry).toEqual({ mode: 'wanted', wantedId: 'w1' });
  expect(briefEntryFromQuery(briefEntryQuery(entry))).toEqual(entry);
  expect(briefEntryQuery(briefEntryFromQuery({}))).toEqual({});
  const query = { studio: 'ago', membro: 'm1' };
  expect(briefEntryQuery(briefEntryFromQuery(query))).toEqual(query);
});
