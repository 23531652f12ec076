import { HttpErrorResponse, HttpRequest } from '@angular/common/http';
import { Component, ErrorHandler, inject, input } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { Router } from '@angular/router';
import { EMPTY, Subject, throwError } from 'rxjs';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { showCatalogue } from '../language/locale.ts';
import { BACKGROUND_REQUEST } from '../http/http.ts';
import { ResponseCache } from './response-cache.ts';
import { GlobalErrors } from '../frame/global-errors.ts';
import { idempotencyInterceptor } from '../http/idempotency-interceptor.ts';
import { RefetchTrigger } from './refetch-trigger.ts';
import { ServerResource } from './server-resource.ts';
import { Mutation } from './mutation.ts';
import { USER_CHANGED } from '../session/auth.ts';

const refused = (status: number, code?: string) =>
  new HttpErrorResponse({ status, error: code ? { code, statusCode: status, message: code } : null });

/** The requests sent so far, newest last. The test responds to each one itself. */
let asked: { id: string; answer: Subject<string> }[] = [];
const faults = vi.fn();

@Component({ template: '{{ record.state() }} {{ record.value() }} {{ record.error() }}' })
class RecordPage {
  readonly id = input('a');
  readonly record = new ServerResource(() => {
    const answer = new Subject<string>();
    asked.push({ id: this.id(), answer });
    return answer;
  }, 'Controlla la connessione e riprova.');
  readonly sending = new Mutation();
  readonly refetch = inject(RefetchTrigger);
}

beforeEach(() => {
  asked = [];
  faults.mockClear();
  TestBed.configureTestingModule({
    providers: [{ provide: ErrorHandler, useValue: { handleError: faults } }],
  });
});
afterEach(() => showCatalogue('it'));

function open() {
  const page = TestBed.createComponent(RecordPage);
  page.detectChanges();
  const text = () => {
    page.detectChanges();
    return (page.nativeElement as HTMLElement).textContent?.trim().replace(/\s+/g, ' ');
  };
  return { page, text, ...page.componentInstance };
}

it('ignores the response for the previous record after the URL has changed', () => {
  const { page, text } = open();
  asked[0].answer.next('Anna');
  expect(text()).toBe('ready Anna');
  page.componentRef.setInput('id', 'b');
  expect(text()).toBe('loading');
  asked[0].answer.next('Anna');
  expect(text()).toBe('loading');
  asked[1].answer.next('Bruno');
  expect(text()).toBe('ready Bruno');
  expect(asked.map(({ id }) => id)).toEqual(['a', 'b']);
});

it('retries automatically when the device is back online', () => {
  const { text } = open();
  asked[0].answer.error(refused(0));
  expect(text()).toContain('error');
  window.dispatchEvent(new Event('online'));
  expect(text()).toBe('loading');
  asked[1].answer.next('Anna');
  expect(text()).toBe('ready Anna');
});

it('keeps the value when a background refresh fails, and shows an error when loading fails', () => {
  const { record, refetch, text } = open();
  asked[0].answer.error(refused(404));
  expect(text()).toContain('missing');
  record.load();
  asked[1].answer.next('Anna');
  record.refresh();
  asked[2].answer.error(refused(0));
  expect(text()).toBe('ready Anna');
  refetch.next();
  record.set('Anna B.');
  asked[3].answer.next('Anna');
  expect(text()).toBe('ready Anna B.');

  record.load();
  asked[4].answer.error(refused(0));
  expect(text()).toBe('error Anna B. Controlla la connessione e riprova.');
  showCatalogue(
    'en',
    new Map([['Controlla la connessione e riprova.', 'Check your connection and try again.']]),
  );
  expect(text()).toContain('Check your connection and try again.');
});

it('retries a refresh without a response, with increasing delays, while the page is visible', () => {
  vi.useFakeTimers();
  const { record, text } = open();
  asked[0].answer.next('Anna');
  record.refresh();
  asked[1].answer.error(refused(0));
  vi.advanceTimersByTime(3000);
  expect(asked).toHaveLength(3);
  asked[2].answer.error(refused(502));
  vi.advanceTimersByTime(3900);
  expect(asked).toHaveLength(3);
  const look = vi.spyOn(document, 'hidden', 'get').mockReturnValue(true);
  vi.advanceTimersByTime(60_000);
  expect(asked).toHaveLength(3);
  look.mockRestore();
  document.dispatchEvent(new Event('visibilitychange'));
  asked[3].answer.next('Anna B.');
  expect(text()).toBe('ready Anna B.');
  vi.advanceTimersByTime(600_000);
  expect(asked).toHaveLength(4);
  vi.useRealTimers();
});

it('loads again for the current user if the previous one signs out during the request', () => {
  const { text } = open();
  asked[0].answer.error(USER_CHANGED);
  asked[1].answer.next('Anna');
  expect(text()).toBe('ready Anna');
});

it('reports a bug in the page as such, and doesn’t blame the connection', () => {
  const { text } = open();
  const fault = new TypeError('undefined is not an object');
  asked[0].answer.error(fault);
  expect(text()).toBe('error Qualcosa non ha funzionato. Riprova.');
  expect(faults).toHaveBeenCalledWith(fault);
});

it('sends one request at a time, and completes it after the page is left', () => {
  const { page, sending } = open();
  const told: string[] = [];
  const [first, second] = [new Subject<string>(), new Subject<string>()];
  const options = (name: string) => ({
    task: null,
    fallback: 'Non è andata.',
    stored: () => told.push(`${name} stored`),
    done: () => told.push(`${name} done`),
  });
  sending.send(first, options('first'));
  sending.send(second, options('second'));
  expect([sending.busy(), second.observed]).toEqual([true, false]);

  sending.reset();
  sending.send(second, options('second'));
  first.next('');
  expect([sending.busy(), told]).toEqual([true, ['first stored']]);
  page.destroy();
  second.next('');
  expect(told).toEqual(['first stored', 'second stored']);
});

it('reloads the data on screen when a write is rejected because the record has changed', () => {
  const { sending } = open();
  asked[0].answer.next('Anna');
  sending.send(
    throwError(() => refused(409, 'STATE_CHANGED')),
    { task: null, fallback: 'Non è andata.' },
  );
  expect([sending.busy(), sending.error(), asked.length]).toEqual([false, 'STATE_CHANGED', 2]);
});

it.each([
  [500, undefined, 'Non siamo riusciti a spostare Anna B.'],
  [409, 'Già presa.', 'Non siamo riusciti a spostare Anna B. Già presa.'],
  [0, undefined, 'Non sappiamo se siamo riusciti a spostare Anna B.: controlla prima di riprovare.'],
])('shows which task failed after the page is left (%d %s)', (status, code, told) => {
  const { page, sending } = open();
  const answer = new Subject<string>();
  const fallback = 'Riprova: quello che hai scritto resta qui.';
  sending.send(answer, { task: 'spostare {name}', values: { name: 'Anna B.' }, fallback });
  page.destroy();
  answer.error(refused(status, code));
  expect(TestBed.inject(GlobalErrors).shown()?.text()).toBe(told);
});

it.each([
  ['/b', 'Non siamo riusciti a spostare Anna B.'],
  ['/?vista=giorno', undefined],
])('shows an error in the app frame only while another page is opening: %s', async (url, told) => {
  const router = TestBed.inject(Router);
  const next = Promise.withResolvers<typeof RecordPage>();
  router.resetConfig([{ path: '**', loadComponent: () => next.promise }]);
  const { sending } = open();
  const answer = new Subject<string>();
  sending.send(answer, { task: 'spostare {name}', values: { name: 'Anna B.' }, fallback: 'Non è andata.' });
  const arrival = router.navigateByUrl(url);
  await vi.waitFor(() => expect(router.currentNavigation()).not.toBeNull());
  answer.error(refused(500));
  next.resolve(RecordPage);
  await arrival;
  expect(TestBed.inject(GlobalErrors).shown()?.text()).toBe(told);
});

it('reloads the data on screen when a write gets no response', () => {
  const { sending } = open();
  asked[0].answer.next('Anna');
  sending.send(
    throwError(() => refused(0)),
    { task: 'spostare', fallback: 'Non è andata.' },
  );
  expect(asked).toHaveLength(2);
});

it('keeps a local change when an older response arrives, and loads again', () => {
  const { record, text } = open();
  asked[0].answer.next('Anna');
  record.refresh();
  record.update((name) => `${name} B.`);
  asked[1].answer.next('Anna');
  expect(text()).toBe('ready Anna B.');
  asked[2].answer.next('Anna B.');
  expect([text(), asked.length]).toEqual(['ready Anna B.', 3]);
});

it('shows the cached response of the last visit, unless something has been written since', () => {
  @Component({ template: '{{ record.state() }} {{ record.value() }}' })
  class NamedPage {
    readonly record = new ServerResource(
      () => {
        const answer = new Subject<string>();
        asked.push({ id: '', answer });
        return answer;
      },
      '',
      inject(ResponseCache).of('record'),
    );
  }
  const visit = () => {
    const page = TestBed.createComponent(NamedPage);
    page.detectChanges();
    const element: HTMLElement = page.nativeElement;
    return () => {
      page.detectChanges();
      return element.textContent?.trim();
    };
  };
  const first = visit();
  asked[0].answer.next('Anna');
  expect(first()).toBe('ready Anna');
  const second = visit();
  expect(second()).toBe('ready Anna');
  asked[1].answer.next('Anna B.');
  expect([second(), visit()()]).toEqual(['ready Anna B.', 'ready Anna B.']);

  const send = (request: HttpRequest<unknown>) =>
    TestBed.runInInjectionContext(() => idempotencyInterceptor(request, () => EMPTY).subscribe());
  send(new HttpRequest('POST', '/api/claim', null, BACKGROUND_REQUEST));
  expect(visit()()).toBe('ready Anna B.');

  // The response was already in flight when the write was sent, so it may be outdated.
  send(new HttpRequest('POST', '/api/record', null));
  asked[2].answer.next('Anna B.');
  expect(visit()()).toBe('loading');
});
