import { TestBed } from '@angular/core/testing';
import { provideRouter } from '@angular/router';
import { beforeEach, expect, it, vi } from 'vitest';
import { MAX_AGE_MS } from '../../../core/server-state/polling.ts';
import { FakeServer } from '../../../core/testing/fake-server.ts';
import { DECLINE, fakeRequestDetail } from '../fake-request.ts';
import { ArtistRequestPage } from './request.ts';

const question = (title: string) => fakeRequestDetail({ conceptText: title });
const declined = { state: 'DECLINED', tab: 'declinate', decline: DECLINE } as const;

let server: FakeServer;

beforeEach(() => {
  server = new FakeServer()
    .on('GET /studio/requests/r1', question('Un lupo'))
    .on('GET /studio/colleagues', { items: [] });
});

async function open() {
  TestBed.configureTestingModule({ providers: [server.providers, provideRouter([])] });
  const page = TestBed.createComponent(ArtistRequestPage);
  page.componentRef.setInput('id', 'r1');
  const element: HTMLElement = page.nativeElement;
  const settle = async () => {
    page.detectChanges();
    await new Promise((resolve) => setTimeout(resolve));
    page.detectChanges();
  };
  await settle();
  const field = () => element.querySelector('textarea') ?? expect.fail('No field');
  return {
    settle,
    typed: () => field().value,
    type(text: string) {
      field().value = text;
      field().dispatchEvent(new Event('input'));
    },
    text: () => element.textContent ?? '',
    /** Labels of the available actions, from top to bottom. */
    actions: () =>
      [...element.querySelectorAll('vl-list-group ~ :is(button, a, .propose)')].map((button) =>
        button.textContent?.trim(),
      ),
    linkOf: (name: string) =>
      [...element.querySelectorAll('a')]
        .find(({ textContent }) => textContent.trim() === name)
        ?.getAttribute('href'),
    async tap(name: string) {
      const buttons = [...element.querySelectorAll('button')].reverse();
      const button = buttons.find(({ textContent }) => textContent?.trim() === name) ?? expect.fail(name);
      button.click();
      await settle();
    },
  };
}

it('requires text for a question, and shows the new status once it is sent', async () => {
  const asked = { state: 'INFO_REQUESTED', tab: 'in-corso', micro: 'INFO_REQUESTED' } as const;
  server.on('POST /studio/requests/r1/ask', 500, fakeRequestDetail(asked));
  const page = await open();
  await page.tap('Chiedi un dettaglio');
  await page.tap('Scrivo io la domanda');
  await page.tap('Invia la domanda');
  expect(page.text()).toContain('Scrivi la domanda: il cliente la riceve così com’è.');
  await page.tap('Chiarimento sul progetto');
  expect(page.text()).not.toContain('La domanda non è partita');
  await page.tap('Invia la domanda');
  expect(page.text()).toContain('Non siamo riusciti a mandarla.');
  await page.tap('Invia la domanda');
  expect(server.bodies.at(-1)).toEqual({
    question: 'Il pezzo che hai già va coperto o lo teniamo?',
    preset: 'CLARIFY',
  });
  expect(page.text()).toContain('INFO RICHIESTE');
  expect(page.text()).not.toContain('Invia la domanda');
});

it('shows that the client has withdrawn the request, without losing typed text', async () => {
  const withdrawn = fakeRequestDetail({ ...declined, decline: { ...DECLINE, byClient: true } });
  server.on('GET /studio/requests/r1', question('Un lupo'), withdrawn);
  const page = await open();
  expect(page.actions()).toContain('Manda una proposta');
  await page.tap('Chiedi un dettaglio');
  page.type('Quanto è grande?');
  vi.setSystemTime(Date.now() + MAX_AGE_MS);
  document.dispatchEvent(new Event('visibilitychange'));
  vi.useRealTimers();
  await page.settle();
  expect(page.actions()).toEqual([]);
  expect(page.typed()).toBe('Quanto è grande?');
});

it('explains that a question can’t be sent because the client has withdrawn the request', async () => {
  const decline = { ...DECLINE, byClient: true, at: new Date().toISOString() };
  server
    .on('GET /studio/requests/r1', question('Un lupo'), fakeRequestDetail({ ...declined, decline }))
    .on('POST /studio/requests/r1/ask', {
      ...{ code: 'STATE_CHANGED', statusCode: 409 },
      message: 'Nel frattempo è cambiato qualcosa: ricarica e riprova.',
    });
  const page = await open();
  await page.tap('Chiedi un dettaglio');
  await page.tap('Invia la domanda');
  await page.settle();
  expect(page.text()).not.toContain('ricarica e riprova');
  expect(page.text().match(/Il cliente l’ha ritirata/g)).toHaveLength(2);
});

it.each([
  ['Conferma appuntamento', { tab: 'in-corso', micro: 'DATE_CHOSEN' }],
  ['Apri il calendario', { tab: 'prenotate', micro: null }],
] as const)('links to the appointment in the calendar: %s', async (name, stage) => {
  const chosen = { ...stage, state: 'ACCEPTED', sessionAt: '2026-05-12T22:30:00.000Z' } as const;
  server.on('GET /studio/requests/r1', fakeRequestDetail(chosen));
  const page = await open();
  expect(page.linkOf(name)).toBe('/artista/calendario?giorno=2026-05-13&appuntamento=r1');
});

it('keeps showing a declined request if reloading fails, and can reopen it', async () => {
  server.on('GET /studio/requests/r1', question('Un lupo'), 500).on('POST /studio/requests/r1/decline', null);
  const page = await open();
  await page.tap('Declina la richiesta');
  await page.tap('Declina');
  expect(page.text()).toContain('«Un lupo»');

  TestBed.resetTestingModule();
  server.on('GET /studio/requests/r1', fakeRequestDetail(declined));
  server.on('POST /studio/requests/r1/reopen', 500, question('Un lupo'));
  const closed = await open();
  expect(closed.actions()).toEqual(['Riapri la richiesta']);
  await closed.tap('Riapri la richiesta');
  expect(closed.text()).toContain('Non siamo riusciti a riaprirla.');
  await closed.tap('Riapri la richiesta');
  expect(closed.actions()).toEqual(['Manda una proposta', 'Chiedi un dettaglio', 'Declina la richiesta']);
});

it.each([
  [404, 'Questa richiesta non c’è più'],
  [403, 'Questa richiesta non c’è più'],
  [0, 'Non riesco ad aprire la richiesta'],
])('says whether a request is gone or couldn’t be loaded: status %i', async (status, text) => {
  server.on('GET /studio/requests/r1', status);
  expect((await open()).text()).toContain(text);
});
