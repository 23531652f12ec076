import { TestBed } from '@angular/core/testing';
import { provideRouter } from '@angular/router';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { Thread, ThreadItem, ThreadMessageBody } from '../../../../../contract/threads.ts';
import { STORAGE_KEYS } from '../../../core/device/storage.ts';
import { FakeServer } from '../../../core/testing/fake-server.ts';
import { ThreadPage } from './thread.ts';

function message(id: string, changes: Partial<ThreadItem> = {}): ThreadItem {
  const createdAt = `2026-05-04T08:00:${id.padStart(2, '0')}.000Z`;
  return {
    id,
    kind: 'TEXT',
    mine: false,
    text: `#${id}`,
    attachments: [],
    createdAt,
    data: null,
    ...changes,
  };
}

function thread(displayName: string, ids: string[], changes: Partial<Thread> = {}): Thread {
  const project = { title: 'Lupo', zones: [], styles: [] };
  const items = ids.map((id) => message(id));
  return { items, hasMore: false, closed: false, project, artist: { displayName }, ...changes };
}

const READ = 'GET /me/projects/t1/artists/noa/thread';
const POST = 'POST /me/projects/t1/artists/noa/thread/messages';
const UPLOAD = 'POST /media/upload';
const CLOSED = { code: 'CONVERSATION_CLOSED', statusCode: 409, message: 'Questa conversazione è chiusa.' };

let server: FakeServer;

beforeEach(() => {
  localStorage.clear();
  vi.useFakeTimers();
  URL.createObjectURL = () => 'blob:photo';
  URL.revokeObjectURL = vi.fn();
  server = new FakeServer()
    .on(READ, thread('Noa', ['1', '2']))
    .on('GET /me/projects/t1/artists/bea/thread', thread('Bea', ['7']));
  TestBed.configureTestingModule({ providers: [server.providers, provideRouter([])] });
});
afterEach(() => vi.useRealTimers());

const calls = (call: string) => server.calls.filter((other) => other === call).length;
const sent = (call: string) =>
  server.bodies.filter((_, index) => server.calls[index] === call) as ThreadMessageBody[];

async function open(artist = 'noa') {
  const page = TestBed.createComponent(ThreadPage);
  page.componentRef.setInput('token', 't1');
  page.componentRef.setInput('artista', artist);
  const element: HTMLElement = page.nativeElement;
  const field = () => element.querySelector<HTMLInputElement>('form input');
  const wait = async (ms = 20) => {
    page.detectChanges();
    await vi.advanceTimersByTimeAsync(ms);
    page.detectChanges();
  };
  await wait();
  return {
    wait,
    leave: () => page.destroy(),
    text: () => element.textContent ?? '',
    count: (text: string) => (element.textContent ?? '').split(text).length - 1,
    last: () => [...element.querySelectorAll('vl-thread-message')].at(-1),
    typed: () => field()?.value,
    rows: () => [...element.querySelectorAll('vl-thread-message .text')].map((row) => row.textContent),
    type(text: string) {
      const input = field() ?? expect.fail('The conversation is closed.');
      input.value = text;
      input.dispatchEvent(new Event('input'));
    },
    async send(text: string) {
      this.type(text);
      element.querySelector('form')?.dispatchEvent(new Event('submit'));
      await wait();
    },
    async sendPhoto() {
      const picker = element.querySelector<HTMLInputElement>('input[type=file]');
      const files = [new File(['x'], 'x.png', { type: 'image/png' })];
      Object.defineProperty(picker, 'files', { value: files, configurable: true });
      picker?.dispatchEvent(new Event('change'));
      await wait();
    },
    async tap(name: string) {
      const buttons = [...element.querySelectorAll('button')];
      buttons.find(({ textContent }) => textContent?.includes(name))?.click();
      await wait();
    },
  };
}

/** Restarts the app on the same device. */
const restart = () => {
  TestBed.resetTestingModule();
  TestBed.configureTestingModule({ providers: [server.providers, provideRouter([])] });
};
const mine = (id: string, text: string) => message(id, { mine: true, text });
const NOT_SENT = 'Non siamo riusciti a inviare il messaggio.';

it('keeps a failed message in its place, and sends no later message before it', async () => {
  server.on(POST, 0);
  const page = await open();
  await page.send('Alfa');
  expect([page.typed(), page.rows(), page.count(NOT_SENT)]).toEqual(['', ['#1', '#2', 'Alfa'], 1]);
  await page.send('Beta');
  expect(sent(POST).map(({ text }) => text)).toEqual(['Alfa', 'Alfa']);
  expect([page.rows(), page.count(NOT_SENT)]).toEqual([['#1', '#2', 'Alfa', 'Beta'], 1]);
  expect((await open('bea')).rows()).toEqual(['#7']);

  restart();
  server.on(POST, mine('3', 'Alfa'), mine('4', 'Beta'));
  const later = await open();
  expect([later.rows(), later.count(NOT_SENT)]).toEqual([['#1', '#2', 'Alfa', 'Beta'], 1]);
  await later.tap('Riprova');
  const tries = sent(POST);
  expect(tries.map(({ text }) => text)).toEqual(['Alfa', 'Alfa', 'Alfa', 'Beta']);
  expect(new Set(tries.map(({ clientMessageId }) => clientMessageId)).size).toBe(2);
  expect([later.rows(), later.count(NOT_SENT)]).toEqual([['#1', '#2', 'Alfa', 'Beta'], 0]);
});

it('finds a message whose response was lost when it reloads the conversation', async () => {
  server.on(POST, new Promise(() => undefined));
  const page = await open();
  await page.send('Ciao');
  expect(page.text()).toContain('Invio…');
  const [{ clientMessageId }] = sent(POST);
  server.on(READ, thread('Noa', ['1', '2', '4'], { items: [{ ...mine('3', 'Ciao'), clientMessageId }] }));
  await page.wait(15_000);
  expect(page.rows()).toEqual(['Ciao']);
  expect(page.text()).not.toContain('Invio…');
  await page.wait(30_000);
  expect([calls(POST), page.count(NOT_SENT)]).toEqual([1, 0]);
});

it('doesn’t mark messages as read on a page that was left open', async () => {
  const page = await open();
  const isRead = async () => {
    await page.wait(15_000);
    return server.queries.at(-1) === '';
  };
  expect(await isRead()).toBe(true);
  await page.wait(120_000);
  expect(await isRead()).toBe(false);
  // The screen turns off.
  const look = vi.spyOn(document, 'visibilityState', 'get').mockReturnValue('hidden');
  document.dispatchEvent(new Event('visibilitychange'));
  expect(await isRead()).toBe(false);
  look.mockRestore();
  document.dispatchEvent(new Event('keydown'));
  expect(await isRead()).toBe(true);
});

it('times out a request without a response, so that the next one can be sent', async () => {
  const page = await open();
  server.on(READ, new Promise(() => undefined), thread('Noa', ['1', '2', '3']));
  await page.wait(15_000);
  await page.wait(46_000);
  expect(page.rows()).toEqual(['#1', '#2', '#3']);
});

it('keeps the row of a message after delivery, so that screen readers announce it once', async () => {
  const answer = Promise.withResolvers<unknown>();
  server.on(POST, answer.promise);
  const page = await open();
  await page.send('Ciao');
  const row = page.last();
  answer.resolve(message('3', { mine: true, text: 'Ciao' }));
  await page.wait();
  expect(page.text()).not.toContain('Invio…');
  expect(page.last()).toBe(row);
});

it('leaves no gap if more messages have arrived than fit into one response', async () => {
  const page = await open();
  server.on(READ, thread('Noa', ['2', '3']));
  await page.wait(15_000);
  expect(page.rows()).toEqual(['#1', '#2', '#3']);
  server.on(READ, thread('Noa', ['8', '9'], { hasMore: true }));
  await page.wait(15_000);
  expect(page.rows()).toEqual(['#8', '#9']);
  server.on(READ, thread('Noa', ['6', '7', '8'], { hasMore: true }));
  await page.tap('Messaggi precedenti');
  expect(page.rows()).toEqual(['#6', '#7', '#8', '#9']);

  const older = Promise.withResolvers<Thread>();
  server.on(READ, older.promise, thread('Noa', ['20', '21'], { hasMore: true }));
  await page.tap('Messaggi precedenti');
  await page.wait(15_000);
  older.resolve(thread('Noa', ['4', '5']));
  await page.wait();
  expect(page.rows()).toEqual(['#20', '#21']);
  expect(page.text()).toContain('Messaggi precedenti');
});

it('uploads a photo again only if the upload itself failed, even after the page was left', async () => {
  server.on(UPLOAD, 500, { url: '/api/media/x' }).on(POST, 500, mine('3', 'Foto'));
  const left = await open();
  await left.sendPhoto();
  left.leave();
  const page = await open();
  expect([calls(UPLOAD), calls(POST), page.count(NOT_SENT)]).toEqual([1, 0, 1]);
  await page.tap('Riprova');
  expect([calls(UPLOAD), calls(POST)]).toEqual([2, 1]);
  await page.tap('Riprova');
  expect([calls(UPLOAD), calls(POST)]).toEqual([2, 2]);
  expect(sent(POST)[1]).toMatchObject({ text: 'Foto', attachmentUrls: ['/api/media/x'] });
  expect(URL.revokeObjectURL).toHaveBeenCalledOnce();
});

it('says why a photo was refused, restores the text typed with it, and sends the next message', async () => {
  const refusal = { code: 'IMAGE_TYPE', statusCode: 400, message: 'Questo file non è un’immagine.' };
  const answer = Promise.withResolvers<unknown>();
  server.on(UPLOAD, answer.promise).on(POST, mine('3', 'Beta'));
  const page = await open();
  page.type('Così?');
  await page.sendPhoto();
  await page.send('Beta');
  answer.resolve(refusal);
  await page.wait();
  expect(page.text()).toContain(refusal.message);
  expect(page.text()).not.toContain('Riprova');
  expect(page.typed()).toBe('Così?');
  expect(sent(POST)).toMatchObject([{ text: 'Beta' }]);
});

it('restores the texts typed with photos that were lost on a restart, in order', async () => {
  server.on(UPLOAD, new Promise(() => undefined));
  const page = await open();
  for (const text of ['Alfa', 'Beta']) {
    page.type(text);
    await page.sendPhoto();
  }
  restart();
  const later = await open();
  await later.wait(15_000);
  expect(later.typed()).toBe('Alfa Beta');
  expect(later.count('Una foto non è partita e non c’è più')).toBe(1);
  expect(calls(POST)).toBe(0);
});

it('sends a photo after a restart if the browser has cached it', async () => {
  const kept = new Map<string, Response>();
  const store = {
    put: async (url: string, image: Response) => void kept.set(url, image),
    match: async (url: string) => kept.get(url),
    delete: async (url: string) => kept.delete(url),
  };
  vi.stubGlobal('caches', { open: async () => store });
  server.on(UPLOAD, new Promise(() => undefined), { url: '/api/media/x' }).on(POST, mine('3', 'Così?'));
  const page = await open();
  page.type('Così?');
  await page.sendPhoto();
  restart();
  const later = await open();
  await later.wait(15_000);
  expect(sent(POST)).toMatchObject([{ text: 'Così?', attachmentUrls: ['/api/media/x'] }]);
  expect([later.typed(), kept.size]).toEqual(['', 0]);
  vi.unstubAllGlobals();
});

it('returns unsent messages to the composer after an hour, unless they had arrived', async () => {
  server.on(POST, new Promise(() => undefined));
  const left = await open();
  await left.send('Sono qui');
  await left.send('Arrivo fra 5 minuti');
  const [{ clientMessageId }] = sent(POST);
  restart();
  vi.setSystemTime(Date.now() + 24 * 3_600_000);
  const newer = thread('Noa', ['3'], { hasMore: true });
  const older = thread('Noa', ['1'], { items: [{ ...mine('2', 'Sono qui'), clientMessageId }] });
  server.on(READ, newer, newer, older, newer);
  const page = await open();
  await page.wait(15_000);
  expect([calls(POST), page.typed()]).toEqual([1, 'Arrivo fra 5 minuti']);
  expect(page.count('il testo ti aspetta nella conversazione')).toBe(1);
});

it('loses no message if the device’s storage is full', async () => {
  localStorage.setItem(STORAGE_KEYS.messages, '[]');
  const page = await open();
  const full = vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new DOMException('', 'QuotaExceededError');
  });
  const answer = Promise.withResolvers<unknown>();
  server.on(POST, answer.promise, mine('4', 'Beta'));
  await page.send('Alfa');
  await page.send('Beta');
  expect(page.rows()).toEqual(['#1', '#2', 'Alfa', 'Beta']);
  answer.resolve(mine('3', 'Alfa'));
  await page.wait();
  expect([page.rows(), calls(POST)]).toEqual([['#1', '#2', 'Alfa', 'Beta'], 2]);
  full.mockRestore();
});

it('closes the composer if the server accepts no more messages, and still shows the last one', async () => {
  server.on(POST, CLOSED);
  const page = await open();
  await page.send('Ciao');
  expect(page.typed()).toBeUndefined();
  expect(page.rows()).toEqual(['#1', '#2', 'Ciao']);
  expect(page.text()).toContain('Questa conversazione è chiusa.');
});

it('offers a way back if the conversation doesn’t exist, and a retry after other errors', async () => {
  server.on(READ, 404);
  expect((await open()).text()).toContain('Torna al progetto');
  TestBed.resetTestingModule();
  server.on(READ, 500);
  expect((await open()).text()).toContain('Riprova');
});
