import { TestBed } from '@angular/core/testing';
import { provideRouter } from '@angular/router';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { ArtistRequest, RequestList } from '../../../../../contract/requests.ts';
import { BackNavigationService } from '../../../core/navigation/back-navigation.ts';
import { FakeServer } from '../../../core/testing/fake-server.ts';
import { ArtistRequestsStore } from '../artist-requests-store.ts';
import { DECLINE, fakeRequest } from '../fake-request.ts';
import { ArtistRequestsPage } from './requests.ts';

const counts = { nuove: 2, inCorso: 0, prenotate: 0, declinate: 1 };
const listOf = (...items: Partial<ArtistRequest>[]): RequestList => ({
  items: items.map((item) => fakeRequest({ title: item.id, ...item })),
  counts,
});
const TWO_NEW = listOf({ id: 'a' }, { id: 'b' });

beforeEach(() => vi.useFakeTimers());
afterEach(() => vi.useRealTimers());

async function open(server: FakeServer, stato?: string) {
  TestBed.configureTestingModule({
    providers: [server.providers, provideRouter([{ path: '**', children: [] }])],
  });
  const page = TestBed.createComponent(ArtistRequestsPage);
  if (stato) page.componentRef.setInput('stato', stato);
  const element: HTMLElement = page.nativeElement;
  const wait = async (ms = 20) => {
    page.detectChanges();
    await vi.advanceTimersByTimeAsync(ms);
    page.detectChanges();
  };
  await wait();
  /** Compares `name` with a row's title, or with a tab's label without its count. */
  const isCalled = (name: string, control: HTMLElement) => {
    const label = (control.querySelector('.title') ?? control).textContent?.trim();
    return label?.split(' · ')[0] === name;
  };
  const find = (name: string, selector = 'button, a') =>
    [...element.querySelectorAll<HTMLElement>(selector)].find((control) => isCalled(name, control));
  return {
    wait,
    find,
    text: () => element.textContent ?? '',
    titles: () => [...element.querySelectorAll('.title')].map((title) => title.textContent),
    ticked: () => element.querySelectorAll('[role=checkbox][aria-checked=true]').length,
    async tap(name: string) {
      const target = find(name);
      if (!target) throw new Error(`No ${name}`);
      target.click();
      await wait();
    },
    async press(name: string, moveBy = 0) {
      const row = find(name, 'vl-request-row');
      const fire = (type: string, clientY = 0) =>
        row?.dispatchEvent(new MouseEvent(type, { bubbles: true, cancelable: true, detail: 1, clientY }));
      fire('pointerdown');
      fire('pointermove', moveBy);
      await wait(480);
      fire('pointerup');
      row
        ?.querySelector('[role=checkbox]')
        ?.dispatchEvent(new MouseEvent('click', { bubbles: true, detail: 1 }));
      await wait();
    },
  };
}

async function declineAll(page: Awaited<ReturnType<typeof open>>) {
  await page.tap('Seleziona');
  await page.tap('Seleziona tutte');
  await page.tap('Declina');
  page.find('Declina', 'vl-decline-sheet button[vl-button]')?.click();
  await page.wait();
}

const ALL = { left: [] };
const sentBy = (server: FakeServer, what: string) =>
  server.bodies.filter((_, index) => server.calls[index] === `POST /studio/requests/${what}`);
const callsOf = (server: FakeServer, verb: string) => server.calls.filter((call) => call.startsWith(verb));

it('selects a request by long press without opening it, and ends the selection with the back button', async () => {
  const page = await open(new FakeServer().on('GET /studio/requests', TWO_NEW));
  await page.press('a', 11);
  expect(page.text()).not.toContain('selezionat');
  await page.press('a', 10);
  expect(page.text()).toContain('1 selezionata');
  expect(page.ticked()).toBe(1);

  expect(TestBed.inject(BackNavigationService).back('hardware')).toBe(true);
  await page.wait();
  expect(page.text()).not.toContain('selezionat');
});

it('opens the browser’s context menu from the keyboard, but not after a long press', async () => {
  const page = await open(new FakeServer().on('GET /studio/requests', TWO_NEW));
  const menu = new MouseEvent('contextmenu', { bubbles: true, cancelable: true });
  page.find('a', 'vl-request-row')?.dispatchEvent(menu);
  expect(menu.defaultPrevented).toBe(false);
  await page.press('a');
  page.find('a', 'vl-request-row')?.dispatchEvent(menu);
  expect(menu.defaultPrevented).toBe(true);
});

it('declines several requests, and offers undo for ten seconds', async () => {
  const server = new FakeServer()
    .on('GET /studio/requests', TWO_NEW)
    .on('POST /studio/requests/decline-many', ALL)
    .on('POST /studio/requests/reopen-many', ALL);
  const page = await open(server);
  const decline = async () => {
    await page.tap('Seleziona');
    await page.tap('Seleziona tutte');
    await page.tap('Declina');
    expect(page.text()).not.toContain('Passala a un collega dello studio');
    const answer = Promise.withResolvers<RequestList>();
    server.on('GET /studio/requests', answer.promise);
    page.find('Declina', 'vl-decline-sheet button[vl-button]')?.click();
    await page.wait();
    return answer;
  };

  const reload = await decline();
  expect(page.titles()).toEqual([]);
  expect(page.text()).toContain('Declinate · 3');
  expect(page.text()).toContain('2 richieste declinate');
  reload.resolve({ items: [], counts: { ...counts, nuove: 0, declinate: 3 } });
  server.on('GET /studio/requests', TWO_NEW);
  await page.tap('Annulla');
  expect(sentBy(server, 'reopen-many')).toEqual([{ submissionIds: ['a', 'b'] }]);
  expect(page.titles()).toEqual(['a', 'b']);

  await decline();
  await page.wait(9_900);
  expect(page.text()).toContain('2 richieste declinate');
  await page.wait(100);
  expect(page.text()).not.toContain('2 richieste declinate');
  expect(callsOf(server, 'POST')).toHaveLength(3);
});

it('selects requests that aren’t loaded yet, declines up to 250 at once, and keeps the rest selected', async () => {
  const many = Array.from({ length: 251 }, (_, index) => ({ id: `r${index}` }));
  const server = new FakeServer()
    .on('GET /studio/requests', listOf(...many.slice(0, 100)), listOf(...many), listOf({ id: 'r250' }))
    .on('POST /studio/requests/decline-many', ALL);
  const page = await open(server);
  await declineAll(page);
  expect(sentBy(server, 'decline-many')).toMatchObject([{ submissionIds: { length: 250 } }]);
  const read = server.queries.filter((_, index) => server.calls[index] === 'GET /studio/requests');
  expect(read).toEqual(['tab=nuove&take=100', ...Array(2).fill('tab=nuove&take=10000')]);
  expect(page.text()).toContain('250 richieste declinate');
  expect(page.text()).toContain('1 selezionata');
});

it('names the client whose request has changed since the list was loaded', async () => {
  const server = new FakeServer()
    .on('GET /studio/requests', TWO_NEW, listOf())
    .on('POST /studio/requests/decline-many', { left: ['b'] });
  const page = await open(server);
  await declineAll(page);
  expect(page.text()).toContain('La richiesta di Marta R. è cambiata nel frattempo');
  expect(page.text()).toContain('Richiesta declinata');
});

it('returns the focus to “Seleziona” when the selection is cancelled', async () => {
  const page = await open(new FakeServer().on('GET /studio/requests', TWO_NEW));
  await page.tap('Seleziona');
  await page.tap('Annulla');
  expect(document.activeElement?.textContent?.trim()).toBe('Seleziona');
});

it('reports requests that couldn’t be removed from the list, and retries only those', async () => {
  const server = new FakeServer()
    .on('GET /studio/requests', TWO_NEW, listOf({ id: 'b' }), listOf())
    .on('POST /studio/requests/remove-many', { left: ['b'] }, ALL)
    .on('POST /studio/requests/restore-many', ALL);
  const page = await open(server, 'prenotate');
  await page.tap('Seleziona');
  await page.tap('Seleziona tutte');
  await page.tap('Togli dalla lista');
  expect(page.text()).toContain('Non siamo riusciti a toglierle tutte dalla lista. Riprova.');
  expect(page.text()).toContain('1 selezionata');
  expect(page.text()).toContain('Tolta dalla lista');

  await page.tap('Togli dalla lista');
  expect(sentBy(server, 'remove-many')).toMatchObject([
    { submissionIds: ['a', 'b'] },
    { submissionIds: ['b'] },
  ]);
  await page.tap('Annulla');
  expect(sentBy(server, 'restore-many')).toEqual([{ submissionIds: ['b'] }]);
});

it('keeps a selection that was started while an earlier bulk action was in progress', async () => {
  const reopened = Promise.withResolvers<unknown>();
  const server = new FakeServer()
    .on('GET /studio/requests', listOf({ id: 'x', state: 'DECLINED' }), TWO_NEW, 0)
    .on('POST /studio/requests/reopen-many', reopened.promise);
  const page = await open(server, 'declinate');
  await page.tap('Seleziona');
  await page.tap('x');
  await page.tap('Riapri');
  await page.tap('Nuove');
  await page.tap('Seleziona');
  await page.tap('b');

  reopened.resolve(409);
  await page.wait();
  expect(page.text()).toContain('1 selezionata');
  expect(page.text()).toContain('Non siamo riusciti a riaprirle tutte. Riprova.');
  expect(page.titles()).toEqual(['a', 'b']);
});

it('reopens requests that the artist has declined, but not those that the client has withdrawn', async () => {
  const server = new FakeServer()
    .on(
      'GET /studio/requests',
      listOf(
        { id: 'x', state: 'DECLINED', decline: DECLINE },
        { id: 'y', state: 'DECLINED', decline: { ...DECLINE, byClient: true } },
      ),
    )
    .on('POST /studio/requests/reopen-many', ALL);
  const page = await open(server, 'declinate');
  await page.tap('Seleziona');
  await page.tap('y');
  expect(page.find('Riapri')?.ariaDisabled).toBe('true');
  await page.tap('x');
  await page.tap('Riapri');
  expect(sentBy(server, 'reopen-many')).toEqual([{ submissionIds: ['x'] }]);
});

it('deletes only declined requests permanently, and doesn’t take a double tap for a confirmation', async () => {
  const server = new FakeServer()
    .on('GET /studio/requests', listOf({ id: 'x', state: 'DECLINED' }, { id: 'y', state: 'PASSED' }))
    .on('POST /studio/requests/remove-many', ALL);
  const page = await open(server, 'declinate');
  await page.tap('Seleziona');
  await page.tap('Seleziona tutte');
  expect(page.find('Elimina per sempre')).toBeUndefined();
  await page.tap('y');
  await page.tap('Elimina per sempre');
  expect(page.text()).toContain('non si recupera.');
  await page.tap('x');
  await page.tap('x');
  expect(page.text()).not.toContain('non si recupera.');
  await page.tap('Elimina per sempre');
  await page.tap('Sì, eliminala');
  expect(callsOf(server, 'POST')).toEqual([]);
  await page.wait(600);
  await page.tap('Sì, eliminala');
  expect(sentBy(server, 'remove-many')).toEqual([{ submissionIds: ['x'], definitivo: true }]);
  expect(page.text()).toContain('Richiesta eliminata');
  expect(page.find('Annulla')).toBeUndefined();
});

it('ignores an unknown tab in the URL, and keeps a tab’s cached rows if loading fails', async () => {
  const server = new FakeServer().on('GET /studio/requests', 500);
  const page = await open(server, 'altro');
  const store = TestBed.inject(ArtistRequestsStore);
  expect(store.lastTab()).toBe('nuove');
  expect(page.text()).toContain('Non riesco a leggere le richieste.');
  store.remember('declinate', TWO_NEW);
  await page.tap('Declinate');
  expect(page.text()).toContain('Non riesco a leggere le richieste.');
  expect(page.titles()).toEqual(['a', 'b']);
});
