import { Router } from '@angular/router';
import { TestBed } from '@angular/core/testing';
import { beforeEach, describe, expect, it } from 'vitest';
import type { Account } from '../../../../../contract/account.ts';
import { FakeServer } from '../../../core/testing/fake-server.ts';
import { openPage } from '../../../core/testing/fake-page.ts';
import { fakeAppointment } from '../appointments/fake-appointment.ts';
import { AccountPage } from './account.ts';

const account: Account = {
  name: 'Marta Rossi',
  email: 'marta@example.org',
  pendingEmail: null,
  hasPassword: true,
  activeSessions: 4,
  locale: 'it',
  notifications: { on: 5, total: 6 },
};
const user = { id: 'u', name: 'Marta Rossi', email: account.email, hasPassword: true };
const wrongPassword = { code: 'WRONG_PASSWORD', statusCode: 401, message: 'La password non è corretta.' };

let server: FakeServer;
beforeEach(() => {
  localStorage.clear();
  server = new FakeServer().on('GET /me/account', account).on('POST /auth/logout', null);
});
const open = () => openPage(AccountPage, server, { user });
type Page = Awaited<ReturnType<typeof open>>;
const rows = (page: Page) => page.textsOf('vl-settings-list button');

it('shows the name and email address of the session if the account fails to load', async () => {
  server.on('GET /me/account', 500, account);
  const page = await open();
  expect(rows(page).slice(0, 4)).toEqual([
    'NomeMarta R.',
    'Emailmarta@example.org',
    'PasswordCambia',
    'Dispositivi',
  ]);
  await page.tap('Riprova');
  expect(rows(page)[3]).toBe('Dispositivi4 attivi');
});

it('removes extra spaces from a new name', async () => {
  server.on('PATCH /me', { ...user, name: 'Anna Maria Neri' });
  const page = await open();
  await page.tap('Nome');
  await page.fill('Nome e cognome', 'A');
  await page.tap('Salva');
  expect(page.textsOf('[role=alert]')).toEqual(['Scrivi almeno due lettere.']);
  await page.fill('Nome e cognome', '  Anna   Maria Neri');
  expect(page.text()).toContain('lo vedono così: Anna M.');
  await page.tap('Salva');
  expect(server.bodies).toContainEqual({ name: 'Anna Maria Neri' });
  expect(rows(page)[0]).toBe('NomeAnna M.');
});

it('emails a link to a new email address if the password is correct', async () => {
  server.on('POST /me/email', wrongPassword, { pendingEmail: 'nora@example.org' });
  const page = await open();
  await page.tap('Email');
  const problem = async (address: string) => {
    await page.fill('Nuova email', address);
    await page.tap('Mandami il link');
    return page.textsOf('[role=alert]')[0];
  };
  const faulty = () => document.querySelector<HTMLInputElement>('[aria-invalid=true]')?.name;
  expect(await problem('marta@example')).toBe('Controlla l’indirizzo: manca qualcosa.');
  expect(await problem(' MARTA@example.org')).toBe('È già la tua email.');
  expect(faulty()).toBe('email');
  expect(await problem('Nora@example.org')).toContain('Scrivi la tua password');
  await page.fill('La tua password', 'sbagliata');
  expect(await problem('Nora@example.org')).toBe('La password non è corretta.');
  expect(faulty()).toBe('password');
  await page.tap('Mandami il link');
  expect(server.bodies.at(-1)).toEqual({ newEmail: 'nora@example.org', password: 'sbagliata' });
  expect(page.textsOf('vl-sheet [role=status]')[0]).toContain('ho scritto a nora@example.org.');
  expect(rows(page)[1]).toBe('Emailmarta@example.org');
});

it.each([
  [0, 'La prossima volta entra con la nuova password.', '4 attivi'],
  [1, 'Sei uscito da un altro dispositivo', '3 attivi'],
  [3, 'Sei uscito da altri 3 dispositivi', '1 attivo'],
])('says that a new password has signed out %s other devices', async (revokedSessions, text, active) => {
  server.on('POST /me/password', { revokedSessions });
  const page = await open();
  await page.tap('Password');
  await page.fill('Password attuale', 'quella di prima');
  await page.fill('Nuova password', '7 segni');
  await page.tap('Salva la password');
  expect(page.textsOf('[role=alert]')).toEqual(['La nuova password è troppo corta: almeno 8 caratteri.']);
  await page.fill('Nuova password', ' 8 segni');
  await page.tap('Salva la password');
  expect(page.textsOf('vl-sheet [role=status]')[0]).toContain(text);
  expect(rows(page)[3]).toBe(`Dispositivi${active}`);
});

it('signs out one other device, or all of them', async () => {
  const device = (id: string, current = false) => ({
    ...{ id, current, userAgent: `Firefox/1 Linux ${id}`, ipMasked: null },
    ...{ createdAt: '2026-05-01T10:00:00.000Z', lastUsedAt: null },
  });
  server
    .on('GET /me/sessions', [device('a'), device('b', true), device('c')])
    .on('DELETE /me/sessions/a', 500, null)
    .on('POST /me/sessions/revoke-others', null);
  const page = await open();
  await page.tap('Dispositivi');
  expect(page.textsOf('.device span')[0]).toBe('Questo dispositivo');
  await page.tap('Fai uscire');
  expect(page.textsOf('[role=alert]')[0]).toContain('Il dispositivo è ancora dentro.');
  await page.tap('Chiudi');
  await page.tap('Dispositivi');
  expect(page.textsOf('[role=alert]')).toEqual([]);
  await page.tap('Fai uscire');
  expect(rows(page)[3]).toBe('Dispositivi2 attivi');
  await page.tap('Esci dagli altri dispositivi');
  expect([rows(page)[3], page.find('Esci dagli altri')]).toEqual(['Dispositivi1 attivo', undefined]);
});

it('saves notification choices, and shows the stored ones again if that fails', async () => {
  const stored = (...off: string[]) => ({
    items: [...off.map((key) => ({ key, on: false })), { key: 'LATER', on: true }],
    on: 6 - off.length,
    total: 6,
  });
  server
    .on('GET /me/notifications', stored('NEW_MESSAGE', 'NEWS'))
    .on('PUT /me/notifications', 500, stored('NEWS'));
  const page = await open();
  await page.tap('Cosa mi avvisa');
  expect(rows(page)[6]).toBe('Cosa mi avvisa4 su 6');
  await page.tap('I miei avvisi');
  expect(server.bodies.at(-1)).toEqual({
    off: ['NEW_MESSAGE', 'NEWS', 'ALERT_MATCH'],
    from: { off: ['NEW_MESSAGE', 'NEWS'] },
  });
  expect(page.textsOf('[role=alert]')[0]).toContain('La scelta non si è salvata.');
  expect(rows(page)[6]).toBe('Cosa mi avvisa4 su 6');
  await page.tap('Nuovi messaggi');
  expect(server.bodies.at(-1)).toEqual({ off: ['NEWS'], from: { off: ['NEW_MESSAGE', 'NEWS'] } });
  expect([rows(page)[6], page.textsOf('[role=alert]')]).toEqual(['Cosa mi avvisa5 su 6', []]);
});

it('warns that appointments, and data sent without an account, remain after the deletion', async () => {
  const next = fakeAppointment({ startsAt: '2026-05-08T08:00:00.000Z' });
  server
    .on('POST /me/email/proof', { waits: true }, { waits: false })
    .on('GET /me/appointments', { next, upcoming: [], past: [] });
  const page = await open();
  await page.tap('Cancella account');
  expect(page.text()).toContain('restano: Ven 8 mag · 10:00 (Nina Ferri).');
  expect(page.textsOf('vl-unproven-address')).toEqual([
    expect.stringMatching(/resta, con i tuoi contatti.*mandato a marta@example.org/),
  ]);
  await page.tap('Chiudi');
  await page.tap('Esporta i miei dati');
  expect(page.textsOf('vl-unproven-address')).toEqual(['']);
});

describe('deleting the account', () => {
  it('asks for the password, and signs out if the sheet is closed after the deletion', async () => {
    server.on('DELETE /me', wrongPassword, null);
    localStorage.setItem('vellora.prereg', '{"email":"Marta@example.org"}');
    const page = await open();
    await page.tap('Cancella account');
    await page.tap('Voglio cancellarmi');
    await page.tap('Cancella per sempre');
    expect(server.calls).not.toContain('DELETE /me');
    await page.fill('La tua password', 'x');
    await page.tap('Cancella per sempre');
    expect(page.textsOf('[role=alert]')).toEqual(['La password non è corretta.']);
    await page.tap('Cancella per sempre');
    expect(server.bodies.at(-1)).toEqual({ confirm: 'ELIMINA', password: 'x' });
    await page.tap('Chiudi');
    expect(TestBed.inject(Router).url).toBe('/');
    expect(server.calls.at(-1)).toBe('POST /auth/logout');
    expect(localStorage.getItem('vellora.prereg')).toBeNull();
  });

  it('signs out even if the sheet was closed before the response', async () => {
    let answer: (nothing: null) => void = () => undefined;
    server.on('DELETE /me', new Promise((resolve) => (answer = resolve)));
    const page = await open();
    await page.tap('Cancella account');
    await page.tap('Voglio cancellarmi');
    await page.fill('La tua password', 'x');
    await page.press('Cancella per sempre');
    await page.press('Chiudi');
    expect(server.calls).not.toContain('POST /auth/logout');
    answer(null);
    await page.settle();
    expect(server.calls.at(-1)).toBe('POST /auth/logout');
  });

  it('asks for a confirmation word if the account has no password', async () => {
    server.on('GET /me/account', { ...account, hasPassword: false }).on('DELETE /me', null);
    const page = await open();
    await page.tap('Cancella account');
    await page.tap('Voglio cancellarmi');
    await page.fill('ELIMINA', ' elimina ');
    await page.tap('Cancella per sempre');
    expect(server.bodies.at(-1)).toEqual({ confirm: 'ELIMINA' });
  });
});
