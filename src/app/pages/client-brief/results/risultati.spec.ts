import { TestBed } from '@angular/core/testing';
import { provideRouter, Router } from '@angular/router';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import type { User } from '../../../../../contract/auth.ts';
import { STORAGE_KEYS } from '../../../core/device/storage.ts';
import { AuthService } from '../../../core/session/auth.ts';
import { FakeServer } from '../../../core/testing/fake-server.ts';
import { OriginService } from '../../client-discovery/origin.ts';
import { emptyAnswers } from '../brief-answers.ts';
import { BriefStore } from '../brief-store.ts';
import { fakeMatch, fakeProject } from '../fake-project.ts';
import { RisultatiPage } from './risultati.ts';

const closed = fakeMatch('Elia');
closed.artist.booksStatus = 'CLOSED';
const matches = [fakeMatch('Noa'), closed, fakeMatch('Sara'), fakeMatch('Ago')];

let server: FakeServer;

beforeEach(() => {
  server = new FakeServer()
    .on('GET /projects/t1', fakeProject({ radiusKm: 50 }))
    .on('PATCH /projects/t1', fakeProject({ radiusKm: 50 }))
    .on('GET /projects/t1/matches', matches)
    .on('POST /me/projects/claim', { claimed: 0, tokens: [] });
  localStorage.clear();
  localStorage.setItem(STORAGE_KEYS.projectActive, 't1');
});
afterEach(() => vi.useRealTimers());

async function open(user?: Partial<User>) {
  TestBed.configureTestingModule({
    providers: [server.providers, provideRouter([{ path: '**', children: [] }])],
  });
  if (user) await TestBed.inject(AuthService).adoptSession({ user: user as User });
  const page = TestBed.createComponent(RisultatiPage);
  const element: HTMLElement = page.nativeElement;
  const settle = async () => {
    await vi.waitFor(async () => {
      await page.whenStable();
      expect(element.querySelector('vl-loading-row')).toBeNull();
    });
  };
  await settle();
  const find = (name: string, role = 'button') => {
    const found = [...element.querySelectorAll<HTMLElement>(`${role}, [role=${role}]`)].find((candidate) =>
      candidate.textContent?.replace(/\s+/g, ' ').includes(name),
    );
    if (!found) throw new Error(`No ${role} “${name}” in: ${element.textContent}`);
    return found;
  };
  return {
    text: () => element.textContent?.replace(/\s+/g, ' ') ?? '',
    find,
    async tap(name: string, role?: string) {
      find(name, role).click();
      await settle();
    },
    async type(field: string, value: string) {
      const input = element.querySelector<HTMLInputElement>(`[name=${field}]`);
      if (!input) throw new Error(`No field ${field}`);
      input.value = value;
      input.dispatchEvent(new Event('input'));
      await settle();
    },
  };
}

describe('selecting artists and sending', () => {
  it('sends to at most three artists, with the contact details of a visitor without an account', async () => {
    server.on('POST /projects/t1/send', { sent: 3, artists: [], project: fakeProject({ status: 'SENT' }) });
    const page = await open();
    for (const name of ['Noa', 'Elia', 'Sara', 'Ago']) await page.tap(name, 'checkbox');
    expect(page.find('Ago', 'checkbox').getAttribute('aria-disabled')).toBe('true');
    expect(document.querySelector('[aria-live]')?.textContent).toBe('Invia questo progetto a 3 artisti');

    await page.tap('Invia questo progetto a 3 artisti');
    await page.tap('Invia a 3 artisti');
    expect(page.text()).toContain('Scrivi il tuo nome: lo vede il tatuatore.');
    expect(server.calls).not.toContain('POST /projects/t1/send');

    await page.type('name', ' Giulia ');
    await page.tap('Chiudi');
    await page.tap('Invia questo progetto a 3 artisti');
    await page.type('email', 'g@example.org');
    await page.tap('Invia a 3 artisti');
    expect(server.bodies[server.calls.indexOf('POST /projects/t1/send')]).toEqual({
      artistIds: ['Noa', 'Elia', 'Sara'],
      contactName: 'Giulia',
      contactEmail: 'g@example.org',
    });
    expect(TestBed.inject(Router).url).toBe('/app/progetti/inviato?progetto=t1');
  });

  it('still sends to the other artists if one no longer accepts projects', async () => {
    const refusal = { statusCode: 409, code: 'TARGET_CLOSED', message: 'Chiuso.' };
    server.on('GET /projects/t1/matches', matches, matches.slice(1)).on('POST /projects/t1/send', refusal, {
      sent: 1,
      artists: [],
      project: fakeProject({ status: 'SENT' }),
    });
    const page = await open({ id: 'u1', name: 'Giulia', email: 'g@example.org' });
    for (const name of ['Noa', 'Sara']) await page.tap(name, 'checkbox');
    await page.tap('Invia questo progetto a 2 artisti');
    await page.tap('Invia a 2 artisti');
    expect(page.text()).toContain('Un artista che avevi scelto non riceve più progetti');
    await page.tap('Invia a 1 artista');
    expect(server.bodies.at(-1)).toEqual({ artistIds: ['Sara'] });
  });

  it('asks a signed-in client for no contact details', async () => {
    server.on('POST /projects/t1/send', 500, 0);
    const page = await open({ id: 'u1', name: 'Giulia', email: 'g@example.org' });
    await page.tap('Noa', 'checkbox');
    await page.tap('Invia questo progetto a 1 artista');
    expect(page.text()).toContain('g@example.org');
    await page.tap('Invia a 1 artista');
    expect(server.bodies.at(-1)).toEqual({ artistIds: ['Noa'] });
    expect(page.text()).toContain('Non siamo riusciti a inviare il progetto.');
    await page.tap('Invia a 1 artista');
    expect(page.text()).toContain('Non sappiamo se siamo riusciti a mandare il tuo progetto');
  });
});

describe('an alert for closed books', () => {
  const user = { id: 'u1', name: 'Giulia', email: 'g@example.org' };

  it.each([
    ['deletes a new one', 0, 'DELETE /alerts/r1'],
    ['pauses one that existed before', 61_000, 'PATCH /alerts/r1'],
  ])('can be undone, which %s', async (_, age, call) => {
    const createdAt = new Date(Date.now() - age).toISOString();
    server.on('POST /alerts', { id: 'r1', createdAt }).on(call, null);
    const page = await open(user);
    await page.tap('Avvisami quando apre');
    expect(page.text()).toContain('Ti avviso quando Elia apre i books');
    await page.tap('Annulla');
    expect(server.calls.at(-1)).toBe(call);
    expect(page.text()).toContain('Avvisami quando apre');
  });

  it('shows an error at the artist’s card if it can’t be set', async () => {
    server.on('POST /alerts', 500);
    const page = await open(user);
    await page.tap('Avvisami quando apre');
    expect(page.text()).toContain('L’avviso non è partito.');
  });

  it('asks a visitor without an account for an email address', async () => {
    const page = await open();
    await page.tap('Avvisami quando apre');
    expect(page.text()).toContain('Ti scrivo una volta sola, il giorno in cui Elia riapre i books.');
  });
});

it('asks for a brief if there is none, or only one for a single artist', async () => {
  localStorage.clear();
  expect((await open()).text()).toContain('Prima serve un brief');
  TestBed.resetTestingModule();
  const entry = { mode: 'direct', artistSlug: 'noa' };
  const copy = { v: 2, entry, answers: { ...emptyAnswers(), notes: 'x' } };
  localStorage.setItem(STORAGE_KEYS.projectLocal, JSON.stringify(copy));
  expect((await open()).text()).toContain('Prima serve un brief');
});

it('redirects to the wizard if the brief has already been sent', async () => {
  server.on('GET /projects/t1', fakeProject({ status: 'SENT' }));
  await open();
  await vi.waitFor(() => expect(TestBed.inject(Router).url).toBe('/app/progetti/brief'));
  expect(TestBed.inject(BriefStore).isSent()).toBe(true);
});

it('doesn’t redirect a client who has left the results meanwhile', async () => {
  const project = Promise.withResolvers<unknown>();
  server.on('GET /projects/t1', project.promise);
  TestBed.configureTestingModule({
    providers: [server.providers, provideRouter([{ path: '**', children: [] }])],
  });
  const page = TestBed.createComponent(RisultatiPage);
  await vi.waitFor(() => expect(server.calls).toContain('GET /projects/t1'));
  page.destroy();
  project.resolve(fakeProject({ status: 'SENT' }));
  await vi.waitFor(() => expect(TestBed.inject(BriefStore).isSent()).toBe(true));
  await new Promise((resolve) => setTimeout(resolve));
  expect(TestBed.inject(Router).url).toBe('/');
});

it('shows artists near the newest city, even if the response for an older one arrives last', async () => {
  const older = Promise.withResolvers<unknown>();
  const page = await open();
  server.on('GET /projects/t1/matches', older.promise, [fakeMatch('Vicina')]);
  const asked = server.calls.length;
  const origin = TestBed.inject(OriginService);
  const cityRow = page.find('La mia città');
  origin.setCity('Parma');
  await vi.waitFor(() => expect(server.calls.slice(asked)).toContain('GET /projects/t1/matches'));
  origin.setCity('Bari');
  await vi.waitFor(() => expect(page.text()).toContain('Vicina'));
  older.resolve([fakeMatch('Lontano')]);
  await page.tap('Vicina', 'checkbox');
  expect(page.text()).not.toContain('Lontano');
  expect([cityRow.isConnected, cityRow.textContent]).toEqual([true, expect.stringContaining('Bari')]);
});

it('offers a retry if the results fail to load', async () => {
  server.on('GET /projects/t1/matches', 500, matches);
  const page = await open();
  expect(page.text()).toContain('Non siamo riusciti a caricare i risultati.');
  await page.tap('Riprova');
  expect(page.text()).toContain('Noa');
});
