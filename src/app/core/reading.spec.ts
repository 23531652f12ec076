import { HttpErrorResponse, HttpRequest } from '@angular/common/http';
import { Component, ErrorHandler, inject, input } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { Router } from '@angular/router';
import { EMPTY, Subject, throwError } from 'rxjs';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { showCatalogue } from './language/locale.ts';
import { BY_ITSELF } from './http.ts';
import { LastShown } from './last-shown.ts';
import { MissedFailures } from './missed-failures.ts';
import { onceInterceptor } from './once-interceptor.ts';
import { Outdated } from './outdated.ts';
import { Reading } from './reading.ts';
import { Sending } from './sending.ts';
import { SENDER_LEFT } from './session/auth.ts';

const refused = (status: number, code?: string) =>
  new HttpErrorResponse({ status, error: code ? { code, statusCode: status, message: code } : null });

/** What was asked for, the newest last: each is answered when the test says so. */
let asked: { id: string; answer: Subject<string> }[] = [];
const faults = vi.fn();

@Component({ template: '{{ record.state() }} {{ record.value() }} {{ record.error() }}' })
class RecordPage {
  readonly id = input('a');
  readonly record = new Reading(() => {
    const answer = new Subject<string>();
    asked.push({ id: this.id(), answer });
    return answer;
  }, 'Controlla la connessione e riprova.');
  readonly sending = new Sending();
  readonly outdated = inject(Outdated);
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

it('shows only what belongs to the address, whichever answer comes last', () => {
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

it('tries again by itself once the device is online', () => {
  const { text } = open();
  asked[0].answer.error(refused(0));
  expect(text()).toContain('error');
  window.dispatchEvent(new Event('online'));
  expect(text()).toBe('loading');
  asked[1].answer.next('Anna');
  expect(text()).toBe('ready Anna');
});

it('keeps what is shown when a quiet refresh fails, and says why there is nothing otherwise', () => {
  const { record, outdated, text } = open();
  asked[0].answer.error(refused(404));
  expect(text()).toContain('missing');
  record.load();
  asked[1].answer.next('Anna');
  record.refresh();
  asked[2].answer.error(refused(0));
  expect(text()).toBe('ready Anna');
  outdated.next();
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

it('asks again for what nobody has answered, less and less often, while somebody looks', () => {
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

it('reads for whoever is there now what somebody asked for who has signed out since', () => {
  const { text } = open();
  asked[0].answer.error(SENDER_LEFT);
  asked[1].answer.next('Anna');
  expect(text()).toBe('ready Anna');
});

it('gives no connection the blame for a fault of the page', () => {
  const { text } = open();
  const fault = new TypeError('undefined is not an object');
  asked[0].answer.error(fault);
  expect(text()).toBe('error Qualcosa non ha funzionato. Riprova.');
  expect(faults).toHaveBeenCalledWith(fault);
});

it('sends one thing at a time and goes on after the page is left', () => {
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

it('reads what is shown again when something was refused because it had changed', () => {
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
])('names elsewhere what came to nothing, as far as anybody knows (%d %s)', (status, code, told) => {
  const { page, sending } = open();
  const answer = new Subject<string>();
  const fallback = 'Riprova: quello che hai scritto resta qui.';
  sending.send(answer, { task: 'spostare {name}', values: { name: 'Anna B.' }, fallback });
  page.destroy();
  answer.error(refused(status, code));
  expect(TestBed.inject(MissedFailures).shown()?.text()).toBe(told);
});

it.each([
  ['/b', 'Non siamo riusciti a spostare Anna B.'],
  ['/?vista=giorno', undefined],
])('names in the frame what fails while %s is still on its way', async (url, told) => {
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
  expect(TestBed.inject(MissedFailures).shown()?.text()).toBe(told);
});

it('asks what has become of something that got no answer', () => {
  const { sending } = open();
  asked[0].answer.next('Anna');
  sending.send(
    throwError(() => refused(0)),
    { task: 'spostare', fallback: 'Non è andata.' },
  );
  expect(asked).toHaveLength(2);
});

it('keeps a change that an answer under way does not know of', () => {
  const { record, text } = open();
  asked[0].answer.next('Anna');
  record.refresh();
  record.update((name) => `${name} B.`);
  asked[1].answer.next('Anna');
  expect(text()).toBe('ready Anna B.');
  asked[2].answer.next('Anna B.');
  expect([text(), asked.length]).toEqual(['ready Anna B.', 3]);
});

it('shows at once what was there on the last visit, until something is written', () => {
  @Component({ template: '{{ record.state() }} {{ record.value() }}' })
  class NamedPage {
    readonly record = new Reading(
      () => {
        const answer = new Subject<string>();
        asked.push({ id: '', answer });
        return answer;
      },
      '',
      inject(LastShown).of('record'),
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
    TestBed.runInInjectionContext(() => onceInterceptor(request, () => EMPTY).subscribe());
  send(new HttpRequest('POST', '/api/claim', null, BY_ITSELF));
  expect(visit()()).toBe('ready Anna B.');

  // An answer that was on its way when something was written is from before.
  send(new HttpRequest('POST', '/api/record', null));
  asked[2].answer.next('Anna B.');
  expect(visit()()).toBe('loading');
});
