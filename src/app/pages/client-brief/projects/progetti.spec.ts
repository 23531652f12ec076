import { TestBed } from '@angular/core/testing';
import { provideRouter, Router } from '@angular/router';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { STORAGE_KEYS } from '../../../core/device/storage.ts';
import { FakeServer } from '../../../core/testing/fake-server.ts';
import { emptyAnswers } from '../brief-answers.ts';
import { fakeProject } from '../fake-project.ts';
import { ProgettiPage } from './progetti.ts';

const draft = (publicToken: string) => fakeProject({ publicToken, title: `Bozza ${publicToken}` });

let server: FakeServer;

beforeEach(() => {
  vi.useFakeTimers();
  localStorage.clear();
  localStorage.setItem(STORAGE_KEYS.projectTokens, '["a","b"]');
  server = new FakeServer()
    .on('GET /me/projects', [draft('a'), draft('b'), fakeProject({ publicToken: 's', status: 'SENT' })])
    .on('DELETE /projects/a', null)
    .on('DELETE /projects/b', null);
});
afterEach(() => {
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

async function open() {
  TestBed.configureTestingModule({
    providers: [server.providers, provideRouter([{ path: '**', children: [] }])],
  });
  const page = TestBed.createComponent(ProgettiPage);
  const element: HTMLElement = page.nativeElement;
  const wait = async (ms = 20) => {
    await vi.advanceTimersByTimeAsync(ms);
    page.detectChanges();
  };
  await wait();
  return {
    wait,
    destroy: () => page.destroy(),
    text: () => element.textContent ?? '',
    buttons: () => [...element.querySelectorAll('button')].map(({ textContent }) => textContent?.trim()),
    titles: () => [...element.querySelectorAll('.title')].map((title) => title.textContent),
    async tap(name: string) {
      const buttons = [...element.querySelectorAll('button')];
      buttons.find(({ textContent }) => textContent?.includes(name))?.click();
      await wait();
    },
  };
}

const deletions = () => server.calls.filter((call) => call.startsWith('DELETE'));

it('deletes a draft only when it can no longer be undone', async () => {
  const page = await open();
  await page.tap('Elimina bozza: Bozza a');
  expect(page.titles()).not.toContain('Bozza a');
  await page.tap('Annulla');
  expect(page.titles()).toContain('Bozza a');
  await page.wait(20_000);
  expect(deletions()).toEqual([]);

  await page.tap('Elimina bozza: Bozza a');
  await page.wait(9_000);
  expect(deletions()).toEqual([]);
  await page.tap('Elimina bozza: Bozza b');
  expect(deletions()).toEqual(['DELETE /projects/a']);
  await page.wait(10_000);
  expect(deletions()).toEqual(['DELETE /projects/a', 'DELETE /projects/b']);
});

it('deletes a draft at once when the page is left or closed', async () => {
  const page = await open();
  await page.tap('Elimina bozza: Bozza a');
  window.dispatchEvent(new Event('pagehide'));
  expect(deletions()).toEqual(['DELETE /projects/a']);
  expect(localStorage.getItem(STORAGE_KEYS.projectTokens)).toBe('["b"]');

  await page.tap('Elimina bozza: Bozza b');
  page.destroy();
  await vi.advanceTimersByTimeAsync(0);
  expect(deletions()).toEqual(['DELETE /projects/a', 'DELETE /projects/b']);
});

it.each([
  [400, 'Questa bozza è stata inviata nel frattempo', false],
  [500, 'La bozza non si è eliminata', true],
])('restores a draft if deleting it fails with status %s', async (status, text, canRetry) => {
  server.on('DELETE /projects/a', status);
  const page = await open();
  await page.tap('Elimina bozza: Bozza a');
  await page.wait(10_000);
  expect(page.titles()).toContain('Bozza a');
  expect(page.text()).toContain(text);
  expect(page.buttons().includes('Riprova')).toBe(canRetry);
});

it('opens a draft at the first missing answer, or reloads the list if it was sent', async () => {
  server.on('GET /projects/a', fakeProject({ publicToken: 'a', missing: ['TRAVEL'] }));
  server.on('GET /projects/b', fakeProject({ publicToken: 'b', status: 'SENT' }));
  const page = await open();
  await page.tap('Bozza b');
  expect(server.calls.filter((call) => call === 'GET /me/projects')).toHaveLength(2);
  await page.tap('Bozza a');
  expect(TestBed.inject(Router).url).toBe('/app/progetti/brief');
  expect(localStorage.getItem(STORAGE_KEYS.projectLocal)).toContain('"step":5');
});

it('doesn’t start a new project while the current answers can’t be saved', async () => {
  const copy = { v: 2, dirty: true, answers: { ...emptyAnswers(), notes: 'offline' } };
  localStorage.setItem(STORAGE_KEYS.projectLocal, JSON.stringify(copy));
  server.on('POST /projects', 0);
  const page = await open();
  await page.tap('Nuovo progetto');
  expect(page.text()).toContain('le risposte restano su questo dispositivo');
  expect(localStorage.getItem(STORAGE_KEYS.projectLocal)).toContain('offline');
});
