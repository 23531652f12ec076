import { expect, it } from 'vitest';
import type { Station } from '../../../../../contract/studio-team.ts';

import { openPage } from '../../../core/testing/fake-page.ts';
import { FakeServer } from '../../../core/testing/fake-server.ts';
import { DEFAULT_STUDIO_PREFERENCES } from '../../../domain/studios/studio-options.ts';
import { fakeStudio } from '../fake-studio.ts';
import { nextStationName } from './station-form.ts';
import { StudioStationsPage } from './stations.ts';
import { stationRemovalNote, stationWhoText } from './station-texts.ts';

const chair = (name: string, changes: Partial<Station> = {}): Station => ({
  id: name,
  name,
  label: null,
  position: 0,
  active: true,
  state: 'FREE',
  habitualMembers: [],
  habitualMember: null,
  occupants: [],
  nextFreeDate: null,
  ...changes,
});
const [anna, bea] = [{ name: 'Anna' }, { name: 'Bea' }];

it.each<[Partial<Station>, string]>([
  [{ state: 'BLOCKED', habitualMembers: [anna] }, 'Non disponibile'],
  [{ habitualMembers: [anna], occupants: ['Luka'] }, 'Anna · abituale'],
  [{ habitualMember: bea }, 'Bea · abituale'],
  [{ habitualMembers: [anna, bea], habitualMember: anna }, 'Anna, Bea'],
  [{ state: 'BUSY', occupants: ['Luka', 'Bea'] }, 'Luka, Bea'],
  [{}, 'Libera tutto il giorno'],
  [{ state: 'BUSY', nextFreeDate: '2026-12-25' }, 'Libera da venerdì'],
  [{ state: 'BUSY', nextFreeDate: '2026-12-23' }, ''],
])('describes a station with %j as "%s"', (changes, text) => {
  expect(stationWhoText(chair('Vetrina', changes), '2026-12-23')).toBe(text);
});

it('names the members who lose their usual station', () => {
  const note = (...habitualMembers: Station['habitualMembers']) =>
    stationRemovalNote(chair('Vetrina', { habitualMembers }));
  expect(note()).toMatch(/«Da assegnare»\. Non si recupera\.$/);
  expect(note(anna)).toContain(' Anna la perde come postazione abituale. ');
  expect(note(anna, bea)).toContain(' Anna e Bea la perdono come postazione abituale. ');
});

it.each([
  [[], 'Station 1'],
  [['Vetrina', 'Stanza'], 'Station 3'],
  [['Station 1', 'Station 2', 'Vetrina'], 'Station 4'],
  [['Station 9 '], 'Station 10'],
])('given the stations %j, suggests the name %s', (names, expected) => {
  expect(nextStationName(names.map((name) => ({ name })))).toBe(expected);
});

const open = (server: FakeServer) => openPage(StudioStationsPage, server, { inputs: { id: 's1' } });
const on = fakeStudio({ preferences: { ...DEFAULT_STUDIO_PREFERENCES, stationsEnabled: true } });
const taken = { code: 'NAME_TAKEN', statusCode: 409, message: '' };

it('uses the next name if a colleague has just added a station with the suggested one', async () => {
  const first = chair('Station 1');
  const server = new FakeServer()
    .on('GET /studios/s1', fakeStudio(), on)
    .on('GET /studios/s1/stations', [], [first], [first, chair('Station 2')])
    .on('POST /studios/s1/stations', 500, taken, null);
  const page = await open(server);
  expect(page.text()).toContain('Nessuna sedia, ancora.');
  expect(page.text()).not.toContain('Postazioni spente');
  await page.tap('Aggiungi una sedia');
  expect(page.text()).toContain('Sedia non aggiunta');
  await page.tap('Aggiungi una sedia');
  expect(server.bodies.filter(Boolean)).toEqual(['1', '1', '2'].map((n) => ({ name: `Station ${n}` })));
  expect(page.textsOf('li strong')).toEqual(['Station 1', 'Station 2']);
  expect(page.text()).not.toContain('Postazioni spente');
});

it('shows a new station even if the response to adding it was lost, so that nobody adds it twice', async () => {
  const server = new FakeServer()
    .on('GET /studios/s1', fakeStudio(), on)
    .on('GET /studios/s1/stations', [], [chair('Station 1')])
    .on('POST /studios/s1/stations', 0);
  const page = await open(server);
  await page.tap('Aggiungi una sedia');
  expect(page.textsOf('li strong')).toEqual(['Station 1']);
  expect(page.text()).not.toContain('Non sappiamo');
  expect(page.text()).not.toContain('Postazioni spente');
});

it('lets an owner switch stations on', async () => {
  const server = new FakeServer()
    .on('GET /studios/s1', fakeStudio())
    .on('GET /studios/s1/stations', [chair('Vetrina')])
    .on('PUT /studios/s1/preferences', 500, on);
  const page = await open(server);
  await page.tap('Accendile');
  expect(page.text()).toContain('Postazioni ancora spente');
  await page.tap('Accendile');
  expect(server.bodies.at(-1)).toEqual({ stationsEnabled: true });
  expect(page.text()).not.toContain('spente');
  expect(document.activeElement?.textContent).toContain('Vetrina');
});

it('tells managers that stations are off, but doesn’t let them switch stations on', async () => {
  const server = new FakeServer()
    .on('GET /studios/s1', fakeStudio({ role: 'MANAGER' }))
    .on('GET /studios/s1/stations', [chair('Vetrina')]);
  const page = await open(server);
  expect(page.text()).toContain('Postazioni spente');
  expect(page.find('Accendile')).toBeUndefined();
});

it('renames a station only if the name is free, and removes it', async () => {
  const server = new FakeServer()
    .on('GET /studios/s1', on)
    .on('GET /studios/s1/stations', [chair('Vetrina', { label: 'Al sole' }), chair('Cortile')])
    .on('PATCH /studios/s1/stations/Vetrina', taken, chair('Vetrina', { name: 'VETRINA' }))
    .on('DELETE /studios/s1/stations/Vetrina', 500, 404);
  const page = await open(server);
  const mayNot = () => page.find('Salva')?.getAttribute('aria-disabled');
  await page.tap('Vetrina');
  expect(mayNot()).toBe('true');
  await page.fill('Station 1', ' cortile ');
  expect(page.text()).toContain('C’è già una postazione con questo nome');
  await page.submit();
  expect(server.calls).not.toContain('PATCH /studios/s1/stations/Vetrina');

  await page.fill('Station 1', 'Specchio');
  await page.submit();
  expect(page.text()).toContain('C’è già una postazione con questo nome');
  await page.fill('Station 1', 'VETRINA');
  await page.fill('Stanza privata', ' ');
  await page.submit();
  expect(server.bodies.at(-1)).toEqual({ name: 'VETRINA', label: null });
  expect(page.textsOf('li .text')).toEqual([
    'VETRINALibera tutto il giorno',
    'CortileLibera tutto il giorno',
  ]);

  await page.tap('VETRINA');
  await page.tap('Togli la postazione');
  await page.tap('Sì, togli la postazione');
  expect(page.text()).toContain('Postazione non tolta');
  await page.tap('Sì, togli la postazione');
  expect(page.textsOf('li strong')).toEqual(['Cortile']);
  expect(page.text()).toContain('VETRINA tolta dall’elenco.');
});
