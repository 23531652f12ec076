import { TestBed } from '@angular/core/testing';
import { beforeEach, expect, it } from 'vitest';
import { FakeServer } from '../../../core/testing/fake-server.ts';
import { openPage } from '../../../core/testing/fake-page.ts';
import { WalkinPage } from './walk-in.ts';

const place = (id: string, displayName: string) => ({
  ...{
    id,
    kind: 'SLOT',
    startsAt: '2030-03-10T14:00:00.000Z',
    endsAt: null,
    durationMin: 60,
    openNow: false,
  },
  ...{ opensAtMin: null, closesAtMin: null, timezone: null, venue: null, studioName: null, city: 'Milano' },
  ...{ distanceKm: null, claimedByMe: false },
  artist: { slug: id, displayName, photoUrl: null, studioName: null, city: 'Milano' },
});

let server: FakeServer;

beforeEach(() => {
  localStorage.clear();
  localStorage.setItem('vellora.origin.city', 'Milano');
  server = new FakeServer()
    .on('GET /walk-ins', [place('a', 'Nina'), place('b', 'Elio')])
    .on('POST /walk-ins/a/claim', 409, { queued: false });
});

it('lets a visitor without an account request an open slot, and remembers it on the device', async () => {
  const page = await openPage(WalkinPage, server);
  await page.tap('Lo prendo io: Nina');
  expect(page.text()).toContain('Leggi l’informativa privacy');
  await page.tap('Mandalo');
  expect(page.text()).toContain('Scrivi nome ed email: il tatuatore ti conferma lì.');
  await page.fill('Nome', 'Anna');
  expect(page.text()).toContain('Controlla l’email: il tatuatore ti conferma lì.');
  await page.fill('Email', ' anna@example.org');
  await page.fill('Cosa vorresti farti', 'Una rosa');
  await page.tap('Mandalo');
  expect(page.text()).toContain('Non siamo riusciti a mandare la richiesta.');
  await page.tap('Mandalo');
  expect(server.bodies.at(-1)).toEqual({ name: 'Anna', email: 'anna@example.org', note: 'Una rosa' });
  expect(page.text()).toContain('Richiesta mandata a Nina. Ti conferma via email.');
  expect(page.textsOf('li button[vl-button]')).toEqual(['Richiesta mandata', 'Lo prendo io']);
  expect(localStorage.getItem('vellora.walkin.asked')).toBe('["a"]');
  page.leave();
});

it('marks a slot as requested after the sheet is closed, and prefills the next request', async () => {
  const answer = Promise.withResolvers<unknown>();
  server.on('POST /walk-ins/a/claim', answer.promise);
  const page = await openPage(WalkinPage, server);
  await page.tap('Lo prendo io: Nina');
  await page.fill('Nome', 'Anna');
  await page.fill('Email', 'anna@example.org');
  await page.press('Mandalo');
  await page.press('Chiudi');
  await page.press('Lo prendo io: Elio');
  answer.resolve({ queued: false });
  await page.settle();
  expect(page.textsOf('li button[vl-button]')).toEqual(['Richiesta mandata', 'Lo prendo io']);
  expect(page.all('vl-sheet input').map((field) => (field as HTMLInputElement).value)).toEqual([
    'Anna',
    'anna@example.org',
  ]);
});

it('ignores a visitor’s requests on this device once a user is signed in', async () => {
  localStorage.setItem('vellora.walkin.asked', '["b"]');
  const user = { name: 'Marta Rossi', email: 'marta@example.org' };
  const page = await openPage(WalkinPage, server, { user });
  expect(page.textsOf('li button[vl-button]')).toEqual(['Lo prendo io', 'Lo prendo io']);
});

it('marks the open slots that a visitor has requested before on this device', async () => {
  localStorage.setItem('vellora.walkin.asked', '["b"]');
  const page = await openPage(WalkinPage, server);
  expect(page.textsOf('li button[vl-button]')).toEqual(['Lo prendo io', 'Richiesta mandata']);
});

it('starts with the open slot linked in an email, or says that it is no longer free', async () => {
  const buttons = (page: Awaited<ReturnType<typeof openPage>>) =>
    page.all('li button').map((button) => button.getAttribute('aria-label')?.split(',')[0]);
  const page = await openPage(WalkinPage, server, { inputs: { posto: 'b' } });
  expect(buttons(page)).toEqual(['Lo prendo io: Elio', 'Lo prendo io: Nina']);
  expect(page.text()).not.toContain('Questo posto non è più libero.');
  page.leave();
  TestBed.resetTestingModule();
  const late = await openPage(WalkinPage, server, { inputs: { posto: 'c' } });
  expect(late.text()).toContain('Questo posto non è più libero.');
});
