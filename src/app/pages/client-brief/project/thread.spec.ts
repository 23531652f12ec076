import { TestBed } from '@angular/core/testing';
import { provideRouter } from '@angular/router';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { Thread, ThreadItem } from '../../../../../contract/threads.ts';
import { FakeServer } from '../../../core/fake-server.ts';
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
const sent = (call: string) => server.bodies.filter((_, index) => server.calls[index] === call);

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
    text: () => element.textContent ?? '',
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

it('keeps what didn’t arrive for the artist that it was meant for', async () => {
  server.on(POST, 500);
  const page = await open();
  await page.send('Solo per Noa');
  expect(page.text()).toContain('Non siamo riusciti a inviare il messaggio.');
  expect((await open('bea')).typed()).toBe('');
  expect((await open()).typed()).toBe('Solo per Noa');
});

it('asks for news every 15 seconds and after each message, but not while one is on its way', async () => {
  const answer = Promise.withResolvers<unknown>();
  server.on(POST, answer.promise);
  const page = await open();
  await page.wait(15_000);
  expect(calls(READ)).toBe(2);
  await page.send('Ciao');
  expect(page.text()).toContain('Invio…');
  await page.wait(30_000);
  expect(calls(READ)).toBe(2);
  server.on(READ, thread('Noa', ['1', '2', '4']));
  answer.resolve(message('3', { mine: true, text: 'Ciao' }));
  await page.wait();
  expect(calls(READ)).toBe(3);
  expect(page.rows()).toEqual(['#1', '#2', 'Ciao', '#4']);
});

it('keeps the row of a message when it has arrived, so that it is read out once', async () => {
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

it('leaves no hole when more has come than one page holds', async () => {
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

it('sends a failed message again as the same one', async () => {
  server.on(POST, 0, message('3', { mine: true, text: 'Ciao' }));
  const page = await open();
  await page.send('Ciao');
  await page.tap('Riprova');
  expect(page.typed()).toBe('');
  expect(page.rows()).toEqual(['#1', '#2', 'Ciao']);
  const [first, second] = sent(POST);
  expect(second).toEqual(first);
  expect(first).toEqual({ text: 'Ciao', clientMessageId: expect.stringMatching(/^m.{10,39}$/) });
});

it('uploads a photo again only when the upload was what failed', async () => {
  server.on(UPLOAD, 500, { url: '/api/media/x' }).on(POST, 500, message('3', { mine: true, text: 'Foto' }));
  const page = await open();
  await page.sendPhoto();
  expect([calls(UPLOAD), calls(POST), page.typed()]).toEqual([1, 0, '']);
  await page.tap('Riprova');
  expect([calls(UPLOAD), calls(POST)]).toEqual([2, 1]);
  await page.tap('Riprova');
  expect([calls(UPLOAD), calls(POST)]).toEqual([2, 2]);
  expect(sent(POST)[1]).toMatchObject({ text: 'Foto', attachmentUrls: ['/api/media/x'] });
  expect(URL.revokeObjectURL).toHaveBeenCalledOnce();
});

it('closes the composer when the server takes no more messages', async () => {
  server.on(POST, CLOSED);
  const page = await open();
  await page.send('Ciao');
  expect(page.typed()).toBeUndefined();
  expect(page.rows()).toEqual(['#1', '#2']);
  expect(page.text()).toContain('Questa conversazione è chiusa.');
});

it('offers the way back instead of another try when there is no such conversation', async () => {
  server.on(READ, 404);
  expect((await open()).text()).toContain('Torna al progetto');
  TestBed.resetTestingModule();
  server.on(READ, 500);
  expect((await open()).text()).toContain('Riprova');
});
