import {
  HttpClient,
  type HttpErrorResponse,
  provideHttpClient,
  withInterceptors,
} from '@angular/common/http';
import { HttpTestingController, provideHttpClientTesting } from '@angular/common/http/testing';
import { PLATFORM_ID } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { authInterceptor } from './auth-interceptor.ts';
import { fakePhone } from '../testing/fake-phone.ts';
import { Environment } from '../device/platform.ts';
import { idempotencyInterceptor } from '../http/idempotency-interceptor.ts';
import { AuthService, USER_CHANGED } from './auth.ts';
import { STORAGE_KEYS, StorageService } from '../device/storage.ts';

const EXPIRED = { status: 401, statusText: 'Unauthorized' };
const user = { id: 'u1', email: 'a@example.org', name: 'Anna', studios: [] };

let server: HttpTestingController;

function start(...providers: unknown[]): void {
  TestBed.configureTestingModule({
    providers: [
      provideHttpClient(withInterceptors([idempotencyInterceptor, authInterceptor])),
      provideHttpClientTesting(),
      providers,
    ],
  });
  server = TestBed.inject(HttpTestingController);
}

/** Sends a GET request and records its outcome: the response, or the status and code of the error. */
function ask(url: string): { outcome?: unknown } {
  const asked: { outcome?: unknown } = {};
  TestBed.inject(HttpClient)
    .get(url)
    .subscribe({
      next: (answer) => (asked.outcome = answer),
      error: ({ status, error }: HttpErrorResponse) => (asked.outcome = [status, error?.code]),
    });
  return asked;
}

const refuse = (url: string, code = 'SIGN_IN_REQUIRED') => server.expectOne(url).flush({ code }, EXPIRED);

/** Waits until the interceptor has reacted to a response. */
const settle = () => new Promise((resolve) => setTimeout(resolve));

afterEach(() => server.verify());

describe('an API request in a browser', () => {
  beforeEach(() => start());

  it('is retried after an expired session, with one refresh for all concurrent requests', async () => {
    const urls = ['/api/me/account', '/api/auth/locale', '/api/studio/today'];
    const asked = urls.map(ask);
    urls.forEach((url) => refuse(url));
    await settle();
    server.expectOne('/api/auth/refresh').flush({ user });
    await settle();
    urls.forEach((url) => server.expectOne(url).flush({ from: url }));
    expect(asked.map(({ outcome }) => outcome)).toEqual(urls.map((url) => ({ from: url })));
  });

  it('fails with its own error if the session has ended, and doesn’t refresh it again', async () => {
    const asked = [ask('/api/me/account'), ask('/api/me/sessions')];
    refuse('/api/me/account', 'FIRST');
    refuse('/api/me/sessions', 'SECOND');
    await settle();
    refuse('/api/auth/refresh');
    await settle();
    expect(asked.map(({ outcome }) => outcome)).toEqual([
      [401, 'FIRST'],
      [401, 'SECOND'],
    ]);
    expect(TestBed.inject(AuthService).state()).toBe('anonymous');

    const later = ask('/api/me/account');
    refuse('/api/me/account');
    await settle();
    expect(later.outcome).toEqual([401, 'SIGN_IN_REQUIRED']);
  });

  it('fails with 503 instead of 401 if the refresh is neither accepted nor rejected', async () => {
    const signedIn = TestBed.inject(AuthService).login('a@example.org', 'segretissima');
    server.expectOne('/api/auth/login').flush({ user });
    await signedIn;
    const asked = ask('/api/me/account');
    refuse('/api/me/account');
    await settle();
    server.expectOne('/api/auth/refresh').flush(null, { status: 429, statusText: '' });
    await settle();
    expect(asked.outcome).toEqual([503, undefined]);
  });

  it('refreshes the session at most once', async () => {
    const asked = ask('/api/me/account');
    refuse('/api/me/account');
    await settle();
    server.expectOne('/api/auth/refresh').flush({ user });
    await settle();
    refuse('/api/me/account', 'AGAIN');
    await settle();
    expect(asked.outcome).toEqual([401, 'AGAIN']);
  });

  it.each([
    { how: 'without a response', failure: { status: 0, statusText: '' } },
    { how: 'because the session had expired', failure: EXPIRED },
  ])('isn’t retried as another user who has signed in since: failed $how', async ({ failure }) => {
    const auth = TestBed.inject(AuthService);
    const signIn = async (id: string) => {
      const signedIn = auth.login('a@example.org', 'segretissima');
      server.expectOne('/api/auth/login').flush({ user: { ...user, id } });
      await signedIn;
    };
    await signIn('u1');
    const told = vi.fn();
    const booking = TestBed.inject(HttpClient).post('/api/studio/bookings', { client: 'Giulia' });
    booking.subscribe({ error: told });
    const hanging = server.expectOne('/api/studio/bookings');
    void auth.logout();
    server.expectOne('/api/auth/logout').flush(null);
    await signIn('u2');
    hanging.flush(null, failure);
    await settle();
    server.expectNone(() => true);
    expect(told).toHaveBeenCalledExactlyOnceWith(USER_CHANGED);
  });

  it.each([
    ['a wrong password', '/api/me/password', 'WRONG_PASSWORD'],
    ['a failed sign-in', '/api/auth/login', 'LOGIN_FAILED'],
    ['the session probe', '/api/auth/session', 'X'],
    ['a link to reset the password', '/api/auth/password/reset/t0', 'X'],
    ['another server', 'https://elsewhere.example/api/me', 'X'],
  ])('passes on a 401 without refreshing the session: %s', async (_, url, code) => {
    const asked = ask(url);
    refuse(url, code);
    await settle();
    expect(asked.outcome).toEqual([401, code]);
  });

  it('doesn’t set withCredentials, so that server-rendered responses are reused', () => {
    ask('/api/artists/anna');
    expect(server.expectOne('/api/artists/anna').request.withCredentials).toBe(false);
  });
});

describe('an API request in the native app', () => {
  const api = `${Environment.apiOrigin}/api`;

  beforeEach(async () => {
    start(fakePhone('android').providers);
    await TestBed.inject(StorageService).init();
  });

  afterEach(() => vi.unstubAllGlobals());

  it('is retried with the new access token after a refresh', async () => {
    const storage = TestBed.inject(StorageService);
    storage.set(STORAGE_KEYS.access, 'old');
    storage.set(STORAGE_KEYS.refresh, 'r1');
    const asked = ask(`${api}/me/account`);

    const first = server.expectOne(`${api}/me/account`);
    expect(first.request.headers.get('Authorization')).toBe('Bearer old');
    first.flush({}, EXPIRED);
    await settle();
    const renewal = server.expectOne(`${api}/auth/refresh`);
    expect(renewal.request.body).toEqual({ refreshToken: 'r1' });
    renewal.flush({ accessToken: 'new', refreshToken: 'r2', user });
    await settle();
    const second = server.expectOne(`${api}/me/account`);
    expect(second.request.headers.get('Authorization')).toBe('Bearer new');
    second.flush('done');
    expect(asked.outcome).toBe('done');
  });

  it('has no Authorization header and isn’t retried if there is no token', async () => {
    const asked = ask(`${api}/wanted`);
    const request = server.expectOne(`${api}/wanted`);
    expect(request.request.headers.has('Authorization')).toBe(false);
    request.flush({ code: 'X' }, EXPIRED);
    await settle();
    expect(asked.outcome).toEqual([401, 'X']);
  });

  it('carries the access token only if it goes to the API', () => {
    TestBed.inject(StorageService).set(STORAGE_KEYS.access, 'secret');
    ask(`${Environment.apiOrigin}/img/a.webp`);
    const { request } = server.expectOne(`${Environment.apiOrigin}/img/a.webp`);
    expect(request.headers.has('Authorization')).toBe(false);
  });
});

it('doesn’t refresh the session during server-side rendering', async () => {
  start({ provide: PLATFORM_ID, useValue: 'server' });
  const asked = ask('/api/artists/anna');
  refuse('/api/artists/anna', 'X');
  await settle();
  expect(asked.outcome).toEqual([401, 'X']);
});
