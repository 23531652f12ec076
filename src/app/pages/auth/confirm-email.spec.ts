import { TestBed } from '@angular/core/testing';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { showCatalogue } from '../../core/language/locale.ts';
import { FakeServer } from '../../core/testing/fake-server.ts';
import { ConfirmEmailPage } from './confirm-email.ts';
import { openPage } from './page-under-test.ts';

beforeEach(() => localStorage.setItem('vellora.greeted', '1'));
afterEach(() => showCatalogue('it'));

const CONFIRM = 'POST /auth/email/confirm';
const eva = { id: 'u1', email: 'eva@example.org', role: 'ARTIST', studios: [] };

it('confirms an email address once, however often the link is opened', async () => {
  const server = new FakeServer()
    .on('GET /auth/session', { user: eva, refreshable: true })
    .on(CONFIRM, eva, { code: 'LINK_INVALID', statusCode: 400, message: 'Link non valido.' });
  for (const visit of [1, 2]) {
    TestBed.resetTestingModule();
    const page = await openPage(ConfirmEmailPage, server, { token: 'once' });
    expect([visit, page.textOf('h2')]).toEqual([visit, 'Email confermata']);
    expect(page.textOf('a')).toBe('Torna alle impostazioni');
  }
  expect(server.calls.filter((call) => call === CONFIRM)).toHaveLength(1);
});

it('offers to switch accounts if the link belongs to another one', async () => {
  const other = { code: 'LINK_OTHER', statusCode: 403, message: 'Questo link è per un altro account.' };
  const server = new FakeServer()
    .on('GET /auth/session', { user: eva, refreshable: true })
    .on('POST /auth/logout', null)
    .on(CONFIRM, other, { ...eva, email: 'new@example.org' });
  const page = await openPage(ConfirmEmailPage, server, { token: 'foreign' });
  expect(page.textOf('h2')).toBe('Questo link è per un altro account');
  await page.press('Esci e cambia account');
  expect(server.calls.at(-1)).toBe('POST /auth/logout');

  // The app is reopened with the account that the link belongs to.
  TestBed.resetTestingModule();
  localStorage.clear();
  localStorage.setItem('vellora.greeted', '1');
  const again = await openPage(ConfirmEmailPage, server, { token: 'foreign' });
  expect(again.textOf('h2')).toBe('Email cambiata');
});

it('requests a new link if the first one has expired', async () => {
  const server = new FakeServer()
    .on('GET /auth/session', { user: eva, refreshable: true })
    .on(CONFIRM, { code: 'LINK_INVALID', statusCode: 400, message: 'Link non valido.' })
    .on('POST /me/email/proof', { waits: true }, { waits: false });
  const page = await openPage(ConfirmEmailPage, server, { token: 'old' });
  expect(page.textOf('p')).toContain('quello nuovo che abbiamo mandato a eva@example.org');

  // An old link of an account whose email address is already verified: no new link is sent.
  TestBed.resetTestingModule();
  const other = await openPage(ConfirmEmailPage, server, { token: 'older' });
  expect(other.textOf('p')).toBe('Link non valido.');
});

it('offers a retry only while the link may still be valid', async () => {
  const gone = { code: 'GONE', statusCode: 410, message: '' };
  const page = await openPage(ConfirmEmailPage, new FakeServer().on(CONFIRM, 503, 429, gone), {
    token: 'busy',
  });
  expect(page.textOf('h2')).toBe('Non riesco a confermare adesso');
  await page.press('Riprova');
  expect(page.textOf('h2')).toBe('Non riesco a confermare adesso');
  await page.press('Riprova');
  expect([page.textOf('h2'), page.textOf('p'), page.textOf('a')]).toEqual([
    'Il link non funziona',
    'Link non valido.',
    'Accedi',
  ]);

  showCatalogue('en', new Map([['Link non valido.', 'This link is not valid.']]));
  await page.settle();
  expect(page.textOf('p')).toBe('This link is not valid.');
});
