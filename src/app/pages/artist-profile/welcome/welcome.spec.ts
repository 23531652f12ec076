import { TestBed } from '@angular/core/testing';
import { beforeEach, expect, it } from 'vitest';
import { FakeServer } from '../../../core/testing/fake-server.ts';
import { AuthService } from '../../../core/session/auth.ts';
import { openPage } from '../../../core/testing/fake-page.ts';
import { fakeProfile } from '../fake-profile.ts';
import { initialArtName, resumeStep } from './wizard-rules.ts';
import { ArtistWelcomePage } from './welcome.ts';

beforeEach(() => localStorage.clear());

const CLIENT = { id: 'u1', name: 'Nina Ferri', artistSlug: null };
const ARTIST = { ...CLIENT, artistSlug: 'nina', artistOnboarded: false };
const begun = fakeProfile({ published: false, workMode: 'SOLO', city: null, wizardStep: 2 });

it('turns a client’s account into an artist’s account when the first step is saved', async () => {
  const server = new FakeServer()
    .on('POST /me/artist-profile', null)
    .on('GET /studio/profile', { ...begun, workMode: null })
    .on('PATCH /studio/profile', begun);
  const page = await openPage(ArtistWelcomePage, server, { user: CLIENT });
  expect(page.text()).toContain('Come lavori?');
  await page.tap('Salva e continua');
  expect(page.text()).toContain('Tocca una delle due risposte');
  server.on('GET /auth/session', { user: ARTIST, refreshable: false });
  await page.tap('Lavoro da solo');
  expect(server.calls.slice(-4)).toEqual([
    'POST /me/artist-profile',
    'GET /auth/session',
    'GET /studio/profile',
    'PATCH /studio/profile',
  ]);
  expect(server.bodies.at(-1)).toEqual({ workMode: 'SOLO' });
  expect(page.text()).toContain('Passo 2 di 5');
  expect(TestBed.inject(AuthService).isArtist()).toBe(true);

  await page.tap('Salva e continua');
  expect(page.text()).toContain('Scrivi la città in cui lavori');
  await page.fill('Città', 'Milano');
  expect(page.text()).not.toContain('Manca qualcosa');
  await page.tap('Salva e continua');
  expect(server.bodies.at(-1)).toEqual({ city: 'Milano' });
  expect(page.text()).toContain('Cosa tatui');
});

it('resumes at the saved step, and remembers for each user whether the contacts were skipped', async () => {
  const server = new FakeServer().on('GET /studio/profile', { ...begun, wizardStep: 4 });
  const page = await openPage(ArtistWelcomePage, server, { user: ARTIST });
  expect(page.text()).toContain('Come ti trovano');
  await page.tap('Salta per ora');
  expect(page.text()).toContain('Profilo pronto');
  page.leave();
  TestBed.resetTestingModule();
  expect((await openPage(ArtistWelcomePage, server, { user: ARTIST })).text()).toContain('Profilo pronto');
  TestBed.resetTestingModule();
  const other = { ...ARTIST, id: 'u2' };
  expect((await openPage(ArtistWelcomePage, server, { user: other })).text()).toContain('Come ti trovano');
});

it('keeps the typed answers if the save request gets no response', async () => {
  const server = new FakeServer()
    .on('GET /studio/profile', begun, { ...begun, wizardStep: 4 })
    .on('PATCH /studio/profile', 0, begun);
  const page = await openPage(ArtistWelcomePage, server, { user: ARTIST });
  await page.fill('Città', 'Milano');
  await page.tap('Salva e continua');
  expect(page.text()).toContain('Non sappiamo se siamo riusciti a salvare il tuo profilo');
  await page.tap('Salva e continua');
  expect(server.bodies.at(-1)).toEqual({ city: 'Milano' });
});

it.each([
  [null, false, 0],
  [3, false, 2],
  [4, false, 3],
  [4, true, 4],
  [9, false, 4],
])('with saved step %j and contacts skipped: %j, resumes at index %i', (wizardStep, passed, step) => {
  expect(resumeStep(wizardStep, passed)).toBe(step);
});

it('leaves the artist name empty if the profile only repeats the account name', () => {
  expect([initialArtName('NINA ferri', 'Nina Ferri'), initialArtName('Ago', 'Nina Ferri')]).toEqual([
    '',
    'Ago',
  ]);
});
