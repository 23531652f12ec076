import { Location } from '@angular/common';
import { TestBed } from '@angular/core/testing';
import { Router, provideRouter, withComponentInputBinding } from '@angular/router';
import { RouterTestingHarness } from '@angular/router/testing';
import { beforeEach, describe, expect, it, vi } from 'vitest';
import type { User } from '../../../../../contract/auth.ts';
import { BackNavigationService } from '../../../core/navigation/back-navigation.ts';
import { FakeServer } from '../../../core/testing/fake-server.ts';
import { AuthService } from '../../../core/session/auth.ts';
import { SheetRegistry } from '../../../core/navigation/sheet-registry.ts';
import { OPEN_SHEETS } from '../../../ui/sheet-registry-token.ts';
import { BriefStore } from '../brief-store.ts';
import { fakeProject, keepDraft } from '../fake-project.ts';
import { BriefPage } from './brief-wizard.ts';

const NOA = { id: 'a1', slug: 'noa', displayName: 'Noa', photoUrl: null, booksStatus: 'OPEN', claimed: true };
const SENT = { sent: 1, artists: [], project: fakeProject({ publicToken: 't/1', status: 'SENT' }) };

let server: FakeServer;
let changeElsewhere: ReturnType<typeof keepDraft>;

beforeEach(() => {
  localStorage.clear();
  server = new FakeServer()
    .on('GET /artists/noa', NOA)
    .on('GET /studios/p/bottega', { slug: 'bottega', name: 'Bottega' })
    .on('POST /projects/t1/send', 0, SENT)
    .on('POST /studios/p/bottega/requests', { assigned: true });
  changeElsewhere = keepDraft(server);
});

async function open(query: string, user?: Partial<User>) {
  const routes = [
    { path: 'app/progetti/brief', component: BriefPage },
    { path: '**', children: [] },
  ];
  TestBed.configureTestingModule({
    providers: [
      server.providers,
      provideRouter(routes, withComponentInputBinding()),
      { provide: OPEN_SHEETS, useExisting: SheetRegistry },
    ],
  });
  if (user) await TestBed.inject(AuthService).adoptSession({ user: user as User });
  const harness = await RouterTestingHarness.create();
  const { fixture } = harness;
  const element: HTMLElement = fixture.nativeElement;
  const text = () => element.textContent?.replace(/\s+/g, ' ') ?? '';
  const see = (part: string) => vi.waitFor(() => expect(text()).toContain(part));
  await harness.navigateByUrl(`/app/progetti/brief${query}`);
  await see('1 di');
  return {
    text,
    see,
    goTo: (address: string) => harness.navigateByUrl(address),
    store: TestBed.inject(BriefStore),
    alert: () => element.querySelector('[role=alert]'),
    link: (name: string) =>
      [...element.querySelectorAll('a')]
        .find(({ textContent }) => textContent.trim() === name)
        ?.getAttribute('href'),
    async tap(name: string) {
      const buttons = [...element.querySelectorAll('button')];
      const button = buttons.find((candidate) =>
        (candidate.getAttribute('aria-label') ?? candidate.textContent)?.trim().startsWith(name),
      );
      if (!button) throw new Error(`No button “${name}” in: ${text()}`);
      button.click();
      await fixture.whenStable();
    },
    submit() {
      element.querySelector<HTMLButtonElement>('[type=submit]')?.click();
    },
    async type(field: string, value: string) {
      const input = element.querySelector<HTMLInputElement>(`input[name=${field}]`);
      if (!input) throw new Error(`No field ${field}`);
      input.value = value;
      input.dispatchEvent(new Event('input'));
      await fixture.whenStable();
    },
  };
}

const url = () => TestBed.inject(Router).url;
const bodyOf = (call: string) => server.bodies[server.calls.lastIndexOf(call)];

describe('sending', () => {
  it('asks a visitor for contact details, and keeps them if sending fails', async () => {
    const page = await open('?artista=noa');
    page.store.pickQuickZone('sterno');
    await page.tap('Passo 6 di 6');
    await page.tap('Invia a Noa');
    await page.see('Lascia nome e email: Noa ti risponde lì');

    page.submit();
    await page.see('Scrivi il tuo nome: è quello che legge il tatuatore.');
    expect(server.calls).not.toContain('POST /projects/t1/send');

    await page.type('name', ' A ');
    await page.type('email', 'a@example.org');
    page.submit();
    await page.see('Non sappiamo se siamo riusciti a mandare il tuo progetto: controlla prima di riprovare.');
    await page.tap('Chiudi');
    await page.see('Non sappiamo se siamo riusciti a mandare il tuo progetto: controlla prima di riprovare.');

    await page.tap('Invia a Noa');
    page.submit();
    await vi.waitFor(() => expect(url()).toBe('/app/progetti/inviato?progetto=t%2F1'));
    expect(bodyOf('POST /projects/t1/send')).toEqual({ contactName: 'A', contactEmail: 'a@example.org' });
  });

  it('sends to the studio member in the URL, without asking a signed-in client for contact details', async () => {
    const page = await open('?studio=bottega&membro=m1', { id: 'u1', name: 'Ada' });
    page.store.pickQuickZone('sterno');
    await page.tap('Passo 7 di 7');
    await page.tap('Invia a Bottega');
    await vi.waitFor(() => expect(url()).toContain('/app/progetti/inviato'));
    expect(bodyOf('POST /studios/p/bottega/requests')).toEqual({ projectToken: 't1', memberId: 'm1' });
  });

  it('waits for a photo that is still uploading, without showing an error, and then sends', async () => {
    const upload = Promise.withResolvers<unknown>();
    server.on('POST /media/upload', upload.promise).on('POST /projects/t1/send', SENT);
    const page = await open('?artista=noa', { id: 'u1', name: 'Ada' });
    page.store.pickQuickZone('sterno');
    await page.tap('Passo 6 di 6');
    void page.store.addReference(new Blob());
    void page.tap('Invia a Noa');
    await page.see('Aspetta che la foto finisca di caricarsi.');
    expect(page.alert()).toBeNull();
    upload.resolve({ url: '/api/media/r1.webp' });
    await vi.waitFor(() => expect(url()).toContain('/app/progetti/inviato'));
  });

  it('offers a visitor other artists if this one no longer accepts briefs', async () => {
    server.on('POST /projects/t1/send', { code: 'TARGET_CLOSED', statusCode: 409, message: '' });
    const page = await open('?artista=noa');
    page.store.pickQuickZone('sterno');
    await page.tap('Passo 6 di 6');
    await page.tap('Invia a Noa');
    await page.type('name', 'Ada');
    await page.type('email', 'a@example.org');
    page.submit();
    await page.see('Trova artisti compatibili');
    expect(page.text()).not.toContain('Lascia nome e email');
  });

  it('says that the wanted post has ended, and offers other artists', async () => {
    const post = { id: 'w1', title: 'Luna', styles: [], moods: [], places: [], zones: [], artist: NOA };
    const message = 'Qui non si possono inviare progetti in questo momento.';
    server
      .on('GET /wanted/w1', { ...post, sizeMinCm: 10, sizeMaxCm: null })
      .on('POST /projects/t1/send', { code: 'TARGET_CLOSED', statusCode: 409, message });
    const page = await open('?wanted=w1', { id: 'u1', name: 'Ada' });
    page.store.pickQuickZone('sterno');
    await page.tap('Passo 5 di 5');
    await page.tap('Invia per questo Wanted');
    await page.see('Questo Wanted non è più attivo. Il brief resta com’è, puoi cercare artisti compatibili.');
    await page.tap('Trova artisti compatibili');
    await vi.waitFor(() => expect(url()).toBe('/app/progetti/brief'));
    expect([page.store.mode(), page.store.stepId()]).toEqual(['discovery', 'travel']);
    expect(page.store.answers().zoneSlugs).toEqual(['sterno']);
  });
});

it('warns before sending if the artist’s settings conflict with the brief', async () => {
  const terms = { acceptsCustom: false, acceptsCoverUp: false, notAccepting: ['Nomi', 'Mani'] };
  const target = { ...NOA, booksStatus: 'CLOSED', ...terms } as const;
  const saved = (...lacking: string[]) =>
    fakeProject({ entryMode: 'DIRECT', target: { ...target, lacking } });
  server
    .on('PATCH /projects/t1', saved('Idea o concept', 'Reference'))
    .on('POST /media/upload', { url: '/img/1.png' })
    .on('POST /projects/t1/references', saved('Idea o concept'));
  const page = await open('?artista=noa');
  page.store.pickQuickZone('sterno');
  await page.store.flush();
  await page.tap('Passo 6 di 6');
  await page.see('Noa ha i books chiusi');
  await page.see('Noa ora non prende progetti custom');
  await page.see('Noa non prende: Nomi, Mani.');
  expect(page.text()).not.toContain('non fa cover-up');
  page.store.setExistingTattoo(true);
  await page.see('Noa non fa cover-up, e nella zona hai già un tatuaggio');
  await page.see('Noa chiede anche: Idea o concept, Reference.');
  await page.store.addReference(new Blob());
  await page.see('Noa chiede anche: Idea o concept.');
});

it('lets the client remove a text that was written for another recipient', async () => {
  const page = await open('?artista=noa');
  page.store.setConcept('Ciao Noa, ho visto la tua rondine');
  await page.goTo('/app/progetti/brief');
  await page.see('1 di 8');
  await page.tap('Passo 8 di 8');
  await page.see('Ciao Noa');
  await page.tap('Togli progetto');
  expect(page.text()).not.toContain('Ciao Noa');
  expect(page.store.answers().conceptText).toBe('');
});

it.each([
  ['', 7, true],
  ['?studio=bottega', 6, true],
  ['?artista=noa', 5, false],
])('asks for the subject in the notes only if no other step does (query "%s")', async (query, step, asks) => {
  const page = await open(query);
  await page.tap(`Passo ${step} di`);
  await page.see('Sì solo se va coperto o rielaborato.');
  expect(page.text().includes('Prima di tutto il soggetto')).toBe(asks);
});

it('says that the brief has already been sent, shows unsaved text, and lets the client start a new one', async () => {
  const page = await open('');
  page.store.setNotes('Un lupo');
  await page.store.flush();
  server.on('GET /projects/t1', fakeProject({ status: 'SENT' })).on('PATCH /projects/t1', 400);
  page.store.setNotes('Un lupo che ulula');
  await page.store.flush();
  await page.see('Questo progetto è già partito');
  await page.see('Un lupo che ulula');
  expect(page.link('Vai al progetto')).toBe('/app/progetti/t1');
  await page.tap('Nuovo progetto');
  await page.see('1 di 8');
});

it('switches to a recipient that was chosen on another device, and updates the URL', async () => {
  const page = await open('');
  page.store.setNotes('x');
  await page.store.flush();
  changeElsewhere({ entryMode: 'DIRECT', targetArtistSlug: 'noa' });
  await page.store.refresh();
  await page.see('1 di 6');
  await vi.waitFor(() => expect(url()).toBe('/app/progetti/brief?artista=noa'));
  expect(page.store.mode()).toBe('direct');
});

describe('steps', () => {
  it('can be undone one by one with the phone’s back button, which then leaves the page', async () => {
    const page = await open('');
    const back = TestBed.inject(BackNavigationService);
    await page.tap('Passo 3 di 8');
    back.back('hardware');
    await page.see('2 di 8');
    back.back('hardware');
    await page.see('1 di 8');
    back.back('hardware');
    await vi.waitFor(() => expect(url()).not.toContain('brief'));
  });

  it('can be undone with the browser’s back button, which closes an open sheet first', async () => {
    const page = await open('');
    await page.tap('Passo 2 di 8');
    await page.tap('Passo 8 di 8');
    await page.tap('Modifica stile');
    await page.tap('Non sai che stile scegliere?');
    await page.see('Riconosci lo stile');
    const location = TestBed.inject(Location);
    location.back();
    await vi.waitFor(() => expect(page.text()).not.toContain('Riconosci lo stile'));
    await page.see('2 di 8');

    await page.tap('Non sai che stile scegliere?');
    await page.tap('Chiudi');
    location.back();
    await page.see('8 di 8');
    TestBed.inject(BackNavigationService).back();
    await vi.waitFor(() => expect(url()).not.toContain('brief'));
  });

  it('follow the newest URL, even if an older recipient loads last', async () => {
    const slow = Promise.withResolvers();
    server.on('GET /artists/noa', slow.promise);
    const page = await open('');
    await page.goTo('/app/progetti/brief?artista=noa');
    await page.see('Carico il progetto');
    await page.goTo('/app/progetti/brief');
    slow.resolve(NOA);
    await vi.waitFor(() => expect(page.text()).not.toContain('Carico il progetto'));
    await page.see('1 di 8');
    expect(page.store.mode()).toBe('discovery');
  });

  it('ask whether several zones are one tattoo, unless they are the same zone on both sides', async () => {
    const page = await open('');
    for (const zone of ['polso-sx', 'polso-dx']) page.store.pickZone(zone, 'braccio-sx');
    await page.tap('Passo 3 di 8');
    await page.see('Dimensione complessiva del progetto');

    page.store.pickZone('sterno', 'petto');
    await page.see('Hai scelto 3 zone.');
    await vi.waitFor(() => expect(page.text()).not.toContain('Dimensione massima'));
    await page.tap('Zone separate');
    await page.tap('Modifica Sterno');
    await page.tap('Grande');
    expect(page.store.answers().sizeByZone).toEqual({ sterno: 14 });
  });
});
