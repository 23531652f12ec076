import { HttpClient, provideHttpClient, withInterceptors } from '@angular/common/http';
import { HttpTestingController, provideHttpClientTesting } from '@angular/common/http/testing';
import { TestBed } from '@angular/core/testing';
import { provideRouter } from '@angular/router';
import { type Observable, firstValueFrom, switchMap } from 'rxjs';
import { beforeEach, expect, it, vi } from 'vitest';
import { StudiosApi } from '../api/studios-api.ts';
import { Uploads } from '../pictures/uploads.ts';
import { Mutation } from '../server-state/mutation.ts';
import { NO_IDEMPOTENCY_KEY } from './http.ts';
import { idempotencyInterceptor } from './idempotency-interceptor.ts';

beforeEach(() => {
  TestBed.configureTestingModule({
    providers: [
      provideRouter([]),
      provideHttpClient(withInterceptors([idempotencyInterceptor])),
      provideHttpClientTesting(),
    ],
  });
});

const api = () => TestBed.inject(HttpClient);
const next = () => TestBed.inject(HttpTestingController).expectOne(() => true);
/** Fails the next request as if its response were lost, and returns its idempotency key. */
const lose = () => {
  const call = next();
  call.error(new ProgressEvent('error'));
  return call.request.headers.get('Idempotency-Key');
};

it('retries a write once with the same idempotency key if there is no response, but not if it was rejected', () => {
  const failed = vi.fn();
  api().put('/api/a', {}).subscribe({ error: failed });
  const key = lose();
  expect(key).toBeTruthy();
  expect(failed).not.toHaveBeenCalled();
  expect(next().request.headers.get('Idempotency-Key')).toBe(key);

  api().delete('/api/a').subscribe({ error: failed });
  next().flush(null, { status: 409, statusText: 'Conflict' });
  expect(failed).toHaveBeenCalledOnce();
  api().post('/api/a', {}, NO_IDEMPOTENCY_KEY).subscribe({ error: failed });
  expect(lose()).toBeNull();
  expect(failed).toHaveBeenCalledTimes(2);
});

it('retries a read once if there is no response, but not after a 502 from an overloaded server', () => {
  const [answered, failed] = [vi.fn(), vi.fn()];
  api().get('/api/a').subscribe(answered);
  lose();
  next().flush('a');
  expect(answered).toHaveBeenCalledWith('a');
  api().get('/api/a').subscribe({ error: failed });
  next().flush(null, { status: 502, statusText: 'Bad Gateway' });
  expect(failed).toHaveBeenCalledOnce();
});

it('reuses the idempotency key when the user repeats a write without a response, until another write is sent', () => {
  const send = (request: Observable<unknown>) =>
    TestBed.runInInjectionContext(() => new Mutation()).send(request, { task: null, fallback: '' });
  const add = (text: string) => api().post('/api/a', { text });
  const loseBoth = () => [lose(), lose()][1];

  // The key is also reused if the write follows another request.
  send(
    api()
      .get('/api/b')
      .pipe(switchMap(() => add('a'))),
  );
  next().flush(null);
  const key = loseBoth();
  const plan = { memberId: 'm', startsAt: '2026-05-04T08:00:00.000Z', durationMin: 60 };
  TestBed.inject(StudiosApi).checkBooking('s', plan).subscribe();
  next().flush({ conflicts: [] });
  send(add('a'));
  expect(loseBoth()).toBe(key);

  // The DELETE may have undone the POST.
  void firstValueFrom(api().delete('/api/a/1'));
  next().flush(null);
  send(add('a'));
  const another = loseBoth();
  expect(another).not.toBe(key);
  // Another write drops the key even if it gets no response itself.
  send(add('b'));
  expect(loseBoth()).not.toBe(another);
  send(add('a'));
  const last = loseBoth();
  expect(last).not.toBe(another);

  // After some minutes, the POST may have been undone on another device.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 6 * 60_000 });
  send(add('a'));
  expect(lose()).not.toBe(last);
  next().flush(null);
  vi.useRealTimers();
});

it('reuses the idempotency key when an upload is retried, even if others succeed in between', () => {
  const put = (url: string) => api().post('/api/photos', { url });
  const uploads = TestBed.runInInjectionContext(
    () => new Uploads({ kind: 'portfolio', put, done: () => undefined }),
  );
  uploads.add([new Blob(['a'])]);
  next().flush({ url: 'a' });
  const key = [lose(), lose()][1];
  uploads.add([new Blob(['b'])]);
  next().flush({ url: 'b' });
  next().flush(null);

  uploads.retry(uploads.pending()[0]);
  expect(lose()).toBe(key);
});
