import { expect, it } from 'vitest';
import { openPage } from '../../core/testing/fake-page.ts';
import { FakeServer } from '../../core/testing/fake-server.ts';
import { fakeStudio } from './fake-studio.ts';
import { StudioGuestsPage } from './guests/guests.ts';
import { StudioStationsPage } from './stations/stations.ts';
import { StudioTeamPage } from './team/team.ts';

it.each([
  ['Aggiungi un guest', StudioGuestsPage, 'guests'],
  ['Aggiungi una sedia', StudioStationsPage, 'stations'],
  ['Invita qualcuno', StudioTeamPage, 'team'],
])('shows «%s» with the list or its error, but not while loading', async (name, page, list) => {
  const reading = Promise.withResolvers();
  const server = new FakeServer()
    .on('GET /studios/s1', fakeStudio())
    .on(`GET /studios/s1/${list}`, 500, reading.promise);
  const opened = await openPage<object>(page, server, { inputs: { id: 's1' } });
  expect(opened.find(name)).toBeDefined();
  await opened.press('Riprova');
  expect(opened.find(name)).toBeUndefined();
  reading.resolve([]);
  await opened.settle();
  expect(opened.find(name)).toBeDefined();
});
