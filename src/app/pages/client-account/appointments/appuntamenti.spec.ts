import { TestBed } from '@angular/core/testing';
import { afterEach, expect, it, vi } from 'vitest';
import type { AppointmentList } from '../../../../../contract/projects.ts';
import { FakeServer } from '../../../core/testing/fake-server.ts';
import { fakePhone } from '../../../core/testing/fake-phone.ts';
import { NATIVE_PLUGINS } from '../../../core/native/plugins.ts';
import { STORAGE_KEYS } from '../../../core/device/storage.ts';
import { openPage } from '../../../core/testing/fake-page.ts';
import { RefetchTrigger } from '../../../core/server-state/refetch-trigger.ts';
import { AppuntamentiPage } from './appuntamenti.ts';
import { fakeAppointment } from './fake-appointment.ts';

const MOVE = 'POST /me/appointments/a1/reschedule-request';
const listOf = (list: Partial<AppointmentList>) => ({ next: null, upcoming: [], past: [], ...list });

async function open(list: unknown, server = new FakeServer(), visit?: Parameters<typeof openPage>[2]) {
  const page = await openPage(AppuntamentiPage, server.on('GET /me/appointments', list), visit);
  await vi.waitFor(() => expect(page.all('vl-loading-row')).toEqual([]));
  return page;
}

afterEach(() => {
  localStorage.clear();
  vi.unstubAllGlobals();
});

it('shows past appointments, and an empty state when none are coming up', async () => {
  const page = await open(listOf({ past: [fakeAppointment({ project: null })] }));
  expect(page.text()).toContain('Nessun appuntamento in arrivo.');
  expect(page.textsOf('h2')).toEqual(['Passati']);
  expect(page.find('Nina Ferri')).toBeUndefined();
});

it('says of coming appointments, but not of past ones, that the artist won’t be at the agreed place', async () => {
  const lost = fakeAppointment({ place: null, status: 'PENDING' });
  const past = [fakeAppointment({ id: 'a3', place: null, status: 'COMPLETED' })];
  const page = await open(listOf({ next: lost, upcoming: [{ ...lost, id: 'a2' }], past }));
  expect(page.textsOf('.pending p')).toEqual([
    'Nina Ferri quel giorno non ci sarà.',
    'Accordati con Nina Ferri su un’altra data o un altro posto.',
  ]);
  expect(page.textsOf('[vl-divided-row]').map((row) => row.includes('Da confermare'))).toEqual([true, false]);
});

it('says how and until when to pay the deposit, even without a payment link', async () => {
  const due = { state: 'DUE', amountCents: 5000, remainingCents: null, paymentLink: null } as const;
  const terms = { dueAt: '2026-12-10T11:00:00.000Z', methods: ['CASH' as const], note: null };
  const deposit = { ...due, ...terms, mayBePaid: true };
  const page = await open(listOf({ next: fakeAppointment({ status: 'PENDING', deposit }) }));
  expect(page.text()).toContain('Se l’hai già versata, non versarla di nuovo: scrivi a Nina Ferri.');
  expect(page.text()).toContain('Da versare entro: Gio 10 dic · 12:00');
  expect(page.text()).toContain('Come versarla: Contanti.');
});

it.each([
  ['in the conversation', { token: 't1', artistSlug: 'nina' }, '/app/progetti/t1/nina'],
  ['by asking for another date if there is no conversation', null, undefined],
])('lets a client who can’t make it message the artist %s', async (_, project, path) => {
  const page = await open(listOf({ next: fakeAppointment({ project }) }));
  expect(page.text()).toContain('Non puoi venire? Scrivi a Nina Ferri.');
  expect(page.all('.policy a')[0]?.getAttribute('href')?.split('?')[0]).toBe(path);
  if (!project) await page.tap('Non puoi venire? Scrivi a Nina Ferri.');
  expect(page.all('vl-sposta-sheet')).toHaveLength(project ? 0 : 1);
});

it('labels the map with what a tap on it does', async () => {
  const page = await open(listOf({ next: fakeAppointment() }));
  expect(page.textsOf('a.map')).toEqual([expect.stringContaining('Apri in Maps ↗')]);
});

it('adds the projects sent from this device to the account before loading its appointments', async () => {
  localStorage.setItem(STORAGE_KEYS.projectTokens, '["t1"]');
  const server = new FakeServer().on('POST /me/projects/claim', { claimed: 1, tokens: ['t1'] });
  await open(listOf({ next: fakeAppointment() }), server, { user: { id: 'u1' } });
  expect(server.calls.slice(-2)).toEqual(['POST /me/projects/claim', 'GET /me/appointments']);
});

it('asks the client to verify their email address if the appointment from an email isn’t listed', async () => {
  const server = new FakeServer().on('POST /me/email/proof', 500, { waits: true });
  const user = { id: 'u1', email: 'leo@example.org' };
  const page = await open(listOf({}), server, { user, inputs: { verifica: '1' } });
  expect(page.textsOf('[role=alert]')).toEqual([expect.stringContaining('Non siamo riusciti a mandarti')]);
  await page.tap('Riprova');
  expect(page.textsOf('vl-callout')).toEqual([expect.stringContaining('mandato a leo@example.org')]);
});

it('tells an artist without appointments which account is signed in, and offers to switch', async () => {
  const user = { id: 'u1', email: 'irene@example.org', artistSlug: 'irene' };
  const page = await open(listOf({}), new FakeServer(), { user });
  expect(page.text()).toContain('Sei entrato come irene@example.org.');
  expect(page.textsOf('vl-empty-state button')).toEqual(['Entra con un altro account']);
});

it('asks to reschedule an appointment only once, and keeps the message if sending fails', async () => {
  const server = new FakeServer().on(MOVE, 500, null);
  const page = await open(listOf({ next: fakeAppointment() }), server);
  await page.tap('Sposta');
  await page.fill('Es. un sabato mattina di dicembre', '  di sabato? ');
  await page.tap('Chiedi di spostarlo');
  expect(page.textsOf('[role=alert]')).toEqual(['Non siamo riusciti a inviare la richiesta. Riprova.']);
  await page.tap('Chiedi di spostarlo');
  expect(server.bodies.slice(-2)).toEqual([{ text: 'di sabato?' }, { text: 'di sabato?' }]);
  expect(page.text()).toContain('Richiesta inviata: Nina Ferri ti propone una nuova data.');
  await page.tap('Sposta');
  expect(page.find('Chiedi di spostarlo')).toBeUndefined();
});

it('never offers or sends a reschedule message to an artist it wasn’t written for', async () => {
  const server = new FakeServer().on(MOVE, 404);
  const other = listOf({ next: fakeAppointment({ id: 'a2' }) });
  const first = await open(listOf({ next: fakeAppointment() }), server);
  await first.tap('Sposta');
  await first.fill('Es. un sabato mattina di dicembre', 'Sono incinta.');
  server.on('GET /me/appointments', other);
  TestBed.inject(RefetchTrigger).next();
  await first.settle();
  await first.tap('Chiedi di spostarlo');
  expect(server.calls.filter((call) => call.startsWith('POST'))).toEqual([MOVE]);
  first.leave();
  TestBed.resetTestingModule();
  const page = await open(other);
  await page.tap('Sposta');
  expect(page.all('textarea')).toEqual([expect.objectContaining({ value: '' })]);
});

it('opens the calendar file in the phone’s browser, with a key because there is no session there', async () => {
  const browse = vi.fn().mockResolvedValueOnce(undefined).mockRejectedValue(new Error('no browser'));
  const plugins = { browser: async () => ({ Browser: { open: browse } }) };
  const providers = [fakePhone('android').providers, { provide: NATIVE_PLUGINS, useValue: plugins }];
  const page = await open(listOf({ next: fakeAppointment() }), new FakeServer(), { providers });
  await page.tap('Scarica .ics');
  expect(browse).toHaveBeenCalledWith({
    url: expect.stringMatching(/^http.*\/appointments\/a1\/ics\?t=key$/),
  });
  expect(page.textsOf('[role=alert]')).toEqual([]);
  await page.tap('Scarica .ics');
  expect(page.textsOf('[role=alert]')).toEqual(['Non siamo riusciti a scaricare il file. Riprova.']);
});
