import { TestBed } from '@angular/core/testing';
import { provideRouter, Router } from '@angular/router';
import { beforeEach, describe, expect, it, vi } from 'vitest';
import type { Project } from '../../../../../contract/projects.ts';
import { STORAGE_KEYS } from '../../../core/device/storage.ts';
import { RefetchTrigger } from '../../../core/server-state/refetch-trigger.ts';
import { USER_CHANGED } from '../../../core/session/auth.ts';
import { FakeServer } from '../../../core/testing/fake-server.ts';
import { BriefStore } from '../brief-store.ts';
import { fakeProject, keepDraft } from '../fake-project.ts';
import { InviatoPage } from './inviato.ts';
import { sentLine } from './sent-line.ts';

const card = (displayName: string) => ({
  id: displayName,
  slug: 'x',
  displayName,
  photoUrl: null,
  booksStatus: null,
});
const sentTo = (...names: string[]): Partial<Project> => ({
  status: 'SENT',
  sent: { artists: names.map(card) },
});

describe('the confirmation text', () => {
  it.each([
    [null, 'Gli artisti selezionati lo hanno ricevuto.'],
    [{ sent: 3, artists: [] }, '3 artisti lo hanno ricevuto.'],
    [{ sent: 0, artists: [card('Noa')] }, 'Un artista lo ha ricevuto.'],
    [{ sent: 1, artists: [card('Noa')], entryMode: 'FLASH' as const }, 'Noa lo ha ricevuto.'],
    [{ sent: 1, artists: [], entryMode: 'DIRECT' as const, target: card('Elia') }, 'Elia lo ha ricevuto.'],
    [
      { sent: 1, artists: [], entryMode: 'STUDIO' as const, targetStudio: { slug: 'b', name: 'Bottega' } },
      'Bottega lo ha ricevuto.',
    ],
  ])('names the recipients (case %#)', (given, line) => {
    const { sent = 0, artists = [], ...project } = given ?? {};
    expect(sentLine(given && { sent, artists, project: fakeProject(project) })).toBe(line);
  });
});

describe('the confirmation page', () => {
  let server: FakeServer;

  beforeEach(() => {
    localStorage.clear();
    const first = { sent: 1, artists: [], project: fakeProject({ ...sentTo('Noa'), publicToken: 't1' }) };
    server = new FakeServer().on('POST /projects/t1/send', { ...first, artists: [card('Noa')] });
    keepDraft(server);
    TestBed.configureTestingModule({
      providers: [server.providers, provideRouter([{ path: '**', children: [] }])],
    });
  });

  async function open(progetto?: string) {
    return (await openElement(progetto)).textContent;
  }

  async function openElement(progetto?: string): Promise<HTMLElement> {
    const page = TestBed.createComponent(InviatoPage);
    page.componentRef.setInput('progetto', progetto);
    await vi.waitFor(async () => {
      await page.whenStable();
      expect(page.nativeElement.querySelector('vl-loading-row')).toBeNull();
    });
    return page.nativeElement;
  }

  it('confirms the project in its URL, never the one sent before', async () => {
    const store = TestBed.inject(BriefStore);
    store.setNotes('x');
    await store.send();
    expect(await open('t1')).toContain('Un artista lo ha ricevuto.');
    expect(server.calls).not.toContain('GET /projects/t1');

    server.on('GET /projects/t2', fakeProject({ ...sentTo('Elia', 'Sara'), publicToken: 't2' }));
    const page = await openElement('t2');
    // The project has been withdrawn meanwhile. The page still says who received it.
    server.on('GET /projects/t2', 404);
    TestBed.inject(RefetchTrigger).next();
    await new Promise((answered) => setTimeout(answered));
    expect(page.textContent).toContain('2 artisti lo hanno ricevuto.');
    expect(await open('t3')).toContain('Gli artisti selezionati lo hanno ricevuto.');
  });

  it.each([
    ['the response', (_: string) => 'POST /me/projects/t1/take-back'],
    ['its token, if there is no response', (key: string) => `GET /projects/${key}`],
  ])(
    'lets the client correct the email address for responses in a new draft, found through %s',
    async (_, call) => {
      const store = TestBed.inject(BriefStore);
      store.setNotes('x');
      await store.send({ email: 'matra@example.org' });
      server.on('GET /projects/t2', fakeProject({ ...sentTo('Sara'), publicToken: 't2' }));
      expect(await open('t2')).not.toContain('Ti scriviamo a');

      const page = await openElement('t1');
      expect(page.textContent).toContain('Ti scriviamo a matra@example.org.');
      server.on('POST /me/projects/t1/take-back', 0);
      const tap = async (name: string) => {
        const find = () =>
          [...page.querySelectorAll('button')].find((each) => each.textContent.includes(name));
        await vi.waitFor(() => expect(find()).toBeDefined());
        find()?.click();
      };
      await tap('Non è il tuo indirizzo?');
      await tap('Ritira e correggi');
      await vi.waitFor(() => expect(page.textContent).toContain('Non sappiamo se'));
      // The device knows the new draft's token before the server has responded.
      const [key] = store.knownTokens();
      server.on(call(key), fakeProject({ publicToken: key, notes: 'x' }));
      await tap('Ritira e correggi');
      await vi.waitFor(() => expect(TestBed.inject(Router).url).toBe('/app/progetti/brief'));
      expect([store.token(), store.knownTokens(), store.selectedArtistIds()]).toEqual([key, [key], ['Noa']]);
      expect(localStorage.getItem(STORAGE_KEYS.projectSentTo)).toBeNull();
    },
  );

  it('doesn’t open the new draft if its owner has signed out meanwhile', async () => {
    const store = TestBed.inject(BriefStore);
    server.on('POST /me/projects/t1/take-back', () => {
      const [key] = store.knownTokens();
      server.on(`GET /projects/${key}`, fakeProject({ publicToken: key, notes: 'x' }));
      return Promise.reject(USER_CHANGED);
    });
    await expect(store.takeBack(fakeProject({ publicToken: 't1' }))).rejects.toBe(USER_CHANGED);
    expect(store.token()).toBeNull();
  });

  it('redirects to the list of projects if the brief is still a draft', async () => {
    server.on('GET /projects/t2', fakeProject({ publicToken: 't2' }));
    await open('t2');
    expect(TestBed.inject(Router).url).toBe('/app/progetti');
    expect(TestBed.inject(BriefStore).knownTokens()).toEqual(['t2']);
  });
});
