import { DOCUMENT, PLATFORM_ID } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import type { User } from '../../../../contract/auth.ts';
import type { StudioMembership } from '../../../../contract/studios.ts';
import { fakePhone } from '../testing/fake-phone.ts';
import { FakeServer } from '../testing/fake-server.ts';
import { AuthService } from './auth.ts';
import { permissionsForRole } from './studio-permissions.ts';

const studio = {
  id: 's1',
  name: 'Ago Nero',
  role: 'MANAGER',
  permissions: { ...permissionsForRole('MANAGER'), consents: true },
} as StudioMembership;

const ada: User = {
  id: 'u1',
  email: 'ada@example.com',
  name: 'Ada',
  locale: null,
  hasPassword: true,
  role: 'CLIENT',
  artistSlug: null,
  artistOnboarded: false,
  studios: [],
};
const bea: User = { ...ada, id: 'u2', name: 'Bea' };
const artist: User = { ...ada, id: 'u3', role: 'ARTIST', artistSlug: 'noa', artistOnboarded: true };
const tokens = { accessToken: 'access-2', refreshToken: 'refresh-2' };
const phoneSession = { 'vellora.access': 'access-1', 'vellora.refresh': 'refresh-1' };

let server: FakeServer;

beforeEach(() => {
  server = new FakeServer();
  localStorage.clear();
  document.cookie = 'vellora_session=1';
});
afterEach(() => {
  document.cookie = 'vellora_session=; max-age=0';
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

function start(...providers: unknown[]) {
  TestBed.configureTestingModule({ providers: [server.providers, providers] });
  const auth = TestBed.inject(AuthService);
  const events: string[] = [];
  auth.events.subscribe((event) => events.push(event));
  return { auth, events };
}

async function startAs(user: User, ...providers: unknown[]) {
  server.on('GET /auth/session', { user, refreshable: true });
  const session = start(...providers);
  await session.auth.restore();
  session.events.length = 0;
  server.calls.length = 0;
  return session;
}

/** Returns a promise, and a function that resolves it. */
function later<T>() {
  let settle!: (value: T) => void;
  const promise = new Promise<T>((resolve) => (settle = resolve));
  return { promise, settle };
}

describe('looking up the session in a browser', () => {
  it('sends one request for concurrent callers, and emits "signed-in"', async () => {
    server.on('GET /auth/session', { user: ada, refreshable: true });
    const { auth, events } = start();
    expect(auth.state()).toBe('unknown');
    expect(await Promise.all([auth.restore(), auth.restore()])).toEqual([ada, ada]);
    await auth.restore();
    expect(server.calls).toEqual(['GET /auth/session']);
    expect(auth.state()).toBe('authenticated');
    expect(events).toEqual(['signed-in']);
  });

  it('repeats the request if another user signs in on another tab before the response', async () => {
    const late = later<unknown>();
    server.on('GET /auth/session', late.promise, { user: bea, refreshable: true });
    const { auth, events } = start();
    const found = auth.restore();
    await vi.waitFor(() => expect(server.calls).toHaveLength(1));
    window.dispatchEvent(new StorageEvent('storage', { key: 'vellora.signed-in', newValue: bea.id }));
    late.settle({ user: ada, refreshable: true });
    expect([await found, auth.user(), events]).toEqual([bea, bea, ['signed-in']]);
  });

  it('refreshes an expired session once', async () => {
    server.on('GET /auth/session', { refreshable: true }).on('POST /auth/refresh', { user: ada });
    const { auth } = start();
    expect(await auth.restore()).toEqual(ada);
    expect(server.calls).toEqual(['GET /auth/session', 'POST /auth/refresh']);
    expect(server.bodies[1]).toEqual({});
  });

  it('retries the refresh while the server is unavailable', async () => {
    vi.useFakeTimers();
    const lost = later<unknown>().promise;
    server.on('GET /auth/session', { refreshable: true });
    server.on('POST /auth/refresh', 0, lost, 503, { user: ada });
    const restored = start().auth.restore();
    await vi.advanceTimersByTimeAsync(13_900);
    expect(await restored).toEqual(ada);
  });

  it.each([
    { when: 'nobody is signed in', answers: [{ refreshable: false }], tries: 1, user: null },
    { when: 'the server is down for a moment', answers: [503, 0, { user: ada }], tries: 3, user: ada },
    { when: 'the server stays down', answers: [503], tries: 4, user: null },
    { when: 'the probe is refused', answers: [401], tries: 1, user: null },
  ])('retries only while the server is unavailable: $when', async ({ answers, tries, user }) => {
    vi.useFakeTimers();
    server.on('GET /auth/session', ...answers);
    const { auth, events } = start();
    const restored = auth.restore();
    await vi.advanceTimersByTimeAsync(3899);
    expect(auth.state() === 'unknown').toBe(tries === 4);
    await vi.advanceTimersByTimeAsync(1);
    expect(await restored).toEqual(user);
    expect(server.calls).toHaveLength(tries);
    expect(auth.state()).toBe(user ? 'authenticated' : 'anonymous');
    expect(events).toEqual(user ? ['signed-in'] : []);
  });

  it('retries after a 429 only for pages that need an account', async () => {
    vi.useFakeTimers();
    server.on('GET /auth/session', 429, 429, 429, 429, { user: ada, refreshable: true });
    const { auth } = start();
    expect(await auth.restore()).toBeNull();
    const found = auth.findAccount();
    await vi.advanceTimersByTimeAsync(60_000);
    expect(await found).toEqual(ada);
  });

  it('repeats the lookup for pages that need an account if the refresh fails', async () => {
    server.on('GET /auth/session', { refreshable: true }).on('POST /auth/refresh', 429, { user: ada });
    expect(await start().auth.findAccount()).toEqual(ada);
  });

  it.each([
    { known: 'never signed in', greeted: null, calls: [] },
    {
      known: 'signed in before, but has no cookie',
      greeted: '1',
      calls: ['GET /auth/session'],
    },
  ])('sends a request only if the visitor may be signed in: $known', async ({ greeted, calls }) => {
    document.cookie = 'vellora_session=; max-age=0';
    if (greeted) localStorage.setItem('vellora.greeted', greeted);
    server.on('GET /auth/session', { refreshable: false });
    const { auth } = start();
    expect(await auth.restore()).toBeNull();
    expect(server.calls).toEqual(calls);
  });

  it('finds a session without the readable cookie when a page needs an account', async () => {
    document.cookie = 'vellora_session=; max-age=0';
    server.on('GET /auth/session', { user: ada, refreshable: true });
    const { auth } = start();
    expect(await auth.restore()).toBeNull();
    expect(auth.mayRefresh()).toBe(true);
    expect(await auth.findAccount()).toEqual(ada);
    await auth.logout();
    expect([await auth.findAccount(), auth.mayRefresh()]).toEqual([null, false]);
    expect(server.calls).toEqual(['GET /auth/session', 'POST /auth/logout']);
  });

  it('sends no request during server-side rendering', async () => {
    const { auth } = start({ provide: PLATFORM_ID, useValue: 'server' });
    expect([await auth.restore(), await auth.refresh(), auth.mayRefresh()]).toEqual([null, false, false]);
    expect(server.calls).toEqual([]);
  });
});

describe('looking up the session on a phone', () => {
  it.each([
    { when: 'nothing is stored', stored: {}, calls: [], user: null, left: 0 },
    {
      when: 'the access token is valid',
      stored: phoneSession,
      me: [ada],
      calls: ['GET /auth/me'],
      user: ada,
      left: 3,
    },
    {
      when: 'the access token has expired',
      stored: phoneSession,
      me: [401],
      refresh: [{ ...tokens, user: ada }],
      calls: ['GET /auth/me', 'POST /auth/refresh'],
      user: ada,
      left: 3,
    },
    {
      when: 'no network, but a last known user',
      stored: { ...phoneSession, 'vellora.me': JSON.stringify(bea) },
      me: [0],
      refresh: [0],
      calls: ['GET /auth/me', 'POST /auth/refresh'],
      user: bea,
      left: 3,
    },
    {
      when: 'no network, and no readable user',
      stored: { ...phoneSession, 'vellora.me': '{' },
      me: [0],
      refresh: [0],
      calls: ['GET /auth/me', 'POST /auth/refresh'],
      user: null,
      left: 3,
    },
    {
      when: 'the session is over',
      stored: { ...phoneSession, 'vellora.me': JSON.stringify(bea) },
      me: [401],
      refresh: [401],
      calls: ['GET /auth/me', 'POST /auth/refresh'],
      user: null,
      left: 0,
    },
  ])('returns the right user: $when', async ({ stored, me = [], refresh = [], calls, user, left }) => {
    const phone = fakePhone('ios', stored);
    server.on('GET /auth/me', ...me).on('POST /auth/refresh', ...refresh);
    const { auth } = start(phone.providers);
    expect(await auth.restore()).toEqual(user);
    expect(auth.state()).toBe(user ? 'authenticated' : 'anonymous');
    expect(server.calls).toEqual(calls);
    await vi.waitFor(() => expect(phone.values.size).toBe(left));
  });

  it('returns the last known user if requests hang', async () => {
    vi.useFakeTimers();
    const silence = later<unknown>().promise;
    server.on('GET /auth/me', silence).on('POST /auth/refresh', silence).on('GET /studios/mine', silence);
    const { auth } = start(
      fakePhone('android', { ...phoneSession, 'vellora.me': JSON.stringify(bea) }).providers,
    );
    const landing = auth.restore().then(() => auth.landingUrl());
    await vi.advanceTimersByTimeAsync(20_000);
    expect(await Promise.race([landing, 'still waiting'])).toBe('/app/cerca');
    expect(auth.user()).toEqual(bea);
  });

  it('waits for the refresh when the user’s changed record is loaded again', async () => {
    const renamed = { ...ada, name: 'Ada Neri' };
    server.on('GET /auth/me', ada, 0).on('POST /auth/refresh', { ...tokens, user: renamed });
    const { auth } = start(fakePhone('android', phoneSession).providers);
    await auth.restore();
    expect(await auth.refreshSession()).toEqual(renamed);
  });
});

describe('refreshing the session', () => {
  it('sends one request for concurrent callers, and stores the new tokens on a phone', async () => {
    const phone = fakePhone('android', phoneSession);
    server.on('GET /auth/me', ada).on('POST /auth/refresh', { ...tokens, user: ada });
    const { auth } = start(phone.providers);
    await auth.restore();
    expect(await Promise.all([auth.refresh(), auth.refresh()])).toEqual([true, true]);
    expect(server.calls).toEqual(['GET /auth/me', 'POST /auth/refresh']);
    expect(server.bodies[1]).toEqual({ refreshToken: 'refresh-1' });
    expect(auth.authHeaders()).toEqual({ Authorization: 'Bearer access-2' });
    await auth.refresh();
    expect(server.bodies[2]).toEqual({ refreshToken: 'refresh-2' });
  });

  it.each([
    { status: 400, state: 'anonymous' },
    { status: 401, state: 'anonymous' },
    { status: 403, state: 'anonymous' },
    { status: 0, state: 'authenticated' },
    { status: 429, state: 'authenticated' },
    { status: 503, state: 'authenticated' },
  ])('leaves the session $state if the server responds with $status', async ({ status, state }) => {
    const { auth, events } = await startAs(ada);
    server.on('POST /auth/refresh', status);
    vi.useFakeTimers();
    const renewed = auth.refresh();
    await vi.advanceTimersByTimeAsync(3900);
    expect(await renewed).toBe(false);
    expect(auth.state()).toBe(state);
    expect(events).toEqual(state === 'anonymous' ? ['signed-out'] : []);
    expect(auth.mayRefresh()).toBe(state === 'authenticated');
  });

  it('doesn’t restore a session if the user signs out during the request', async () => {
    const phone = fakePhone('android', phoneSession);
    const renewal = later<unknown>();
    server.on('GET /auth/me', ada).on('POST /auth/refresh', renewal.promise);
    const { auth } = start(phone.providers);
    await auth.restore();
    const renewed = auth.refresh();
    await vi.waitFor(() => expect(server.calls).toContain('POST /auth/refresh'));
    await auth.logout();
    renewal.settle({ ...tokens, user: ada });
    expect(await renewed).toBe(false);
    expect(auth.user()).toBeNull();
    expect(auth.authHeaders()).toEqual({});
  });

  it('doesn’t end the session of a user who signs in during the request', async () => {
    const { auth } = await startAs(ada);
    const renewal = later<unknown>();
    server.on('POST /auth/refresh', renewal.promise).on('POST /auth/login', { user: bea });
    const renewed = auth.refresh();
    await auth.login('bea@example.com', 'segretissima');
    renewal.settle(401);
    // With `true`, the pending requests would be retried in the name of the other user.
    expect(await renewed).toBe(false);
    expect(auth.user()).toEqual(bea);
  });
});

describe('a session that ends elsewhere', () => {
  const signedOutInAnotherTab = () => {
    const change = { key: 'vellora.signing-out', newValue: '1' };
    window.dispatchEvent(new StorageEvent('storage', change));
  };

  it.each([
    ['the refresh is rejected', (auth: AuthService) => auth.refresh()],
    ['the user signs out in another tab', signedOutInAnotherTab],
  ])('signs the user out on this page too: %s', async (_, end) => {
    server.on('POST /auth/refresh', 401);
    const { auth, events } = await startAs(ada);
    const ended = vi.fn();
    auth.ended.subscribe(ended);
    await end(auth);
    expect([auth.state(), events, ended.mock.calls.length]).toEqual(['anonymous', ['signed-out'], 1]);
    await end(auth);
    expect(ended).toHaveBeenCalledOnce();
  });

  it('removes the account’s projects from the device, except for the draft in progress', async () => {
    const lists = { tokens: ['draft', 'sent', 'guest'], owned: ['draft', 'sent'] };
    for (const [name, keys] of Object.entries(lists)) {
      localStorage.setItem(`vellora.project.${name}`, JSON.stringify(keys));
    }
    localStorage.setItem('vellora.project.active', 'draft');
    localStorage.setItem('vellora.project.local', '{}');
    const left = () =>
      ['tokens', 'owned', 'active', 'local'].map((name) => localStorage.getItem(`vellora.project.${name}`));
    server.on('POST /auth/refresh', 401).on('POST /auth/logout', null);
    const { auth } = await startAs(ada);
    await auth.refresh();
    expect(left()).toEqual(['["draft","guest"]', '["draft"]', 'draft', '{}']);
    await auth.logout();
    expect(left()).toEqual(['["guest"]', '[]', null, null]);
  });
});

describe('signing in and out', () => {
  it.each([
    ['a sign-out', (auth: AuthService) => auth.logout()],
    ['a sign-in as another user', (auth: AuthService) => auth.login('bea@example.com', 'segretissima')],
  ])('increases `person` after %s, and keeps it after a reload', async (_, change) => {
    server.on('POST /auth/logout', null).on('POST /auth/login', { user: bea });
    const { auth } = await startAs(ada);
    const before = auth.person();
    await change(auth);
    const after = auth.person();
    TestBed.resetTestingModule();
    expect([after > before, start().auth.person()]).toEqual([true, after]);
  });

  it.each([
    ['on this page', (auth: AuthService) => auth.login('bea@example.com', 'segretissima')],
    [
      'on another tab',
      () => {
        const change = { key: 'vellora.signed-in', oldValue: ada.id, newValue: bea.id };
        window.dispatchEvent(new StorageEvent('storage', change));
      },
    ],
  ])(
    'increases `person` after an expired session and a reload if another user signs in %s',
    async (_, change) => {
      server.on('POST /auth/refresh', 401).on('POST /auth/login', { user: bea });
      await (await startAs(ada)).auth.refresh();
      TestBed.resetTestingModule();
      const { auth } = start();
      const before = auth.person();
      await change(auth);
      expect(auth.person()).toBeGreaterThan(before);
    },
  );

  it('opens the session, and remembers that a user has signed in on this device', async () => {
    server.on('POST /auth/login', { user: ada });
    const { auth, events } = start();
    await auth.login('ada@example.com', 'segretissima');
    expect(server.bodies[0]).toEqual({ email: 'ada@example.com', password: 'segretissima', native: false });
    expect(auth.user()).toEqual(ada);
    expect(events).toEqual(['signed-in']);
    expect(localStorage.getItem('vellora.greeted')).toBe('1');
    expect(localStorage.getItem('vellora.access')).toBeNull();

    TestBed.resetTestingModule();
    const next = await startAs(ada);
    expect(next.auth.greeted()).toBe(true);
  });

  it('passes on a rejected sign-in and changes nothing', async () => {
    server.on('POST /auth/login', 401);
    const { auth, events } = start();
    await expect(auth.login('ada@example.com', 'sbagliata')).rejects.toMatchObject({ status: 401 });
    expect([auth.state(), auth.greeted(), events]).toEqual(['unknown', false, []]);
  });

  it('drops the previous user’s studios when another user signs in', async () => {
    server.on('GET /studios/mine', { studios: [studio] }).on('POST /auth/login', { user: bea });
    const { auth, events } = await startAs(ada);
    await auth.loadStudios();
    expect(auth.role()).toBe('studio');
    await auth.login('bea@example.com', 'segretissima');
    expect(auth.studios()).toBeNull();
    expect(auth.role()).toBe('client');
    expect(events).toEqual(['signed-in']);
  });

  it('signs out on an offline phone, and ends the session on the server once online', async () => {
    const phone = fakePhone('ios', phoneSession);
    server.on('GET /auth/me', ada).on('POST /auth/logout', 0);
    const { auth, events } = start(phone.providers);
    await auth.restore();
    await auth.logout();
    expect(server.bodies.at(-1)).toEqual({ refreshToken: 'refresh-1' });
    expect([auth.state(), auth.user(), auth.mayRefresh()]).toEqual(['anonymous', null, false]);
    expect(events).toEqual(['signed-in', 'signed-out']);
    await vi.waitFor(() => expect(phone.values.size).toBe(0));

    // Otherwise the phone would still get push notifications for the user who has signed out.
    server.calls.length = 0;
    window.dispatchEvent(new Event('online'));
    expect(server.calls).toEqual(['POST /auth/logout']);
    expect(server.bodies.at(-1)).toEqual({ refreshToken: 'refresh-1' });
  });

  it('hides and reloads a page from the back/forward cache after a sign-out', async () => {
    server.on('POST /auth/logout', null);
    const { auth: left } = await startAs(ada);
    TestBed.resetTestingModule();

    const kept = new EventTarget();
    const reload = vi.fn();
    const documentElement = { style: { display: '' } };
    const page = { cookie: 'vellora_session=1', defaultView: kept, documentElement, location: { reload } };
    // This also applies to a page without a user: it may have been opened before the sign-in.
    start({ provide: DOCUMENT, useValue: page });
    const comeBack = () => kept.dispatchEvent(Object.assign(new Event('pageshow'), { persisted: true }));
    kept.dispatchEvent(new Event('pagehide'));
    comeBack();
    expect(reload).not.toHaveBeenCalled();
    await left.logout();
    comeBack();
    expect([documentElement.style.display, reload.mock.calls.length]).toEqual(['none', 1]);
  });

  it('keeps an offline browser signed out on later visits, until the server has confirmed it', async () => {
    const { auth } = await startAs(ada);
    server.on('POST /auth/logout', 0, 0, null);
    await auth.logout();

    const visit = async () => {
      TestBed.resetTestingModule();
      server.calls.length = 0;
      const { auth } = start();
      return [await auth.restore(), ...server.calls];
    };
    expect(await visit()).toEqual([null, 'POST /auth/logout']);
    expect(await visit()).toEqual([null, 'POST /auth/logout']);
    expect(await visit()).toEqual([ada, 'GET /auth/session']);
  });

  it('signs in normally after a sign-out that the server didn’t receive', async () => {
    const { auth } = await startAs(ada);
    server.on('POST /auth/logout', 0).on('POST /auth/login', { user: bea });
    await auth.logout();
    await auth.login('bea@example.com', 'segretissima');
    server.on('GET /auth/session', { user: bea, refreshable: true });
    expect(await auth.refreshSession()).toEqual(bea);
  });

  it.each([
    { lost: 'the session request', answers: [0, 0, 0, 0] },
    { lost: 'the refresh request', answers: [{ refreshable: true }] },
  ])('keeps the user signed in if there is no response to $lost', async ({ answers }) => {
    const { auth, events } = await startAs(ada);
    server.on('GET /auth/session', ...answers).on('POST /auth/refresh', 0);
    vi.useFakeTimers();
    const asked = auth.refreshSession();
    await vi.advanceTimersByTimeAsync(3900);
    expect([await asked, auth.state(), events]).toEqual([ada, 'authenticated', []]);
  });

  it('emits an event after a repeated lookup only if the user has changed', async () => {
    const { auth, events } = await startAs(ada);
    const renamed = { ...ada, name: 'Ada B.' };
    server.on('GET /auth/session', { user: renamed }, { user: bea }, { refreshable: false });
    const asked = auth.refreshSession();
    expect([auth.state(), auth.user()]).toEqual(['unknown', ada]);
    expect(await asked).toEqual(renamed);
    expect(events).toEqual([]);
    await auth.refreshSession();
    await auth.refreshSession();
    expect(events).toEqual(['signed-in', 'signed-out']);
  });

  it.each([
    { options: {}, returnTo: '/accedi/smista', rest: '' },
    {
      options: { ritorno: '/artista/richieste' },
      returnTo: '/accedi/smista?ritorno=%2Fartista%2Frichieste',
      rest: '',
    },
    {
      options: { ritorno: 'https://example.com', intent: 'ARTIST' as const },
      returnTo: '/accedi/smista',
      rest: '&intent=ARTIST',
    },
  ])('redirects to Google with the return path $returnTo', async ({ options, returnTo, rest }) => {
    const assign = vi.fn();
    const { auth } = start({ provide: DOCUMENT, useValue: { location: { assign } } });
    await auth.loginWithGoogle(options);
    expect(assign).toHaveBeenCalledWith(
      `/api/auth/google?lang=it&returnTo=${encodeURIComponent(returnTo)}${rest}`,
    );
  });
});

describe('studios', () => {
  it('are loaded once, and again only when forced', async () => {
    const { auth } = await startAs(ada);
    const { permissions, ...bare } = studio;
    server.on('GET /studios/mine', { studios: [studio, { ...bare, id: 's2' }] });
    const [first, second] = await Promise.all([auth.loadStudios(), auth.loadStudios()]);
    await auth.loadStudios();
    expect(second).toBe(first);
    expect(server.calls).toEqual(['GET /studios/mine']);
    expect(auth.membership('s1')?.permissions).toEqual(permissions);
    expect(auth.membership('s2')?.permissions).toEqual(permissionsForRole('MANAGER'));
    await auth.loadStudios(true);
    expect(server.calls).toHaveLength(2);
  });

  it('fall back to those in the user’s record, with their permissions', async () => {
    server.on('GET /studios/mine', 503);
    const { auth } = await startAs({ ...ada, studios: [studio] });
    expect(await auth.loadStudios()).toEqual([studio]);
  });

  it('aren’t overwritten by an older response or one for another user', async () => {
    const { auth } = await startAs(ada);
    const slow = later<unknown>();
    server.on('GET /studios/mine', slow.promise, { studios: [studio] });
    const older = auth.loadStudios();
    const newer = auth.loadStudios(true);
    await newer;
    slow.settle({ studios: [] });
    expect(await older).toEqual([studio]);
    expect(auth.studios()).toEqual([studio]);

    const orphan = later<unknown>();
    server.on('GET /studios/mine', orphan.promise).on('POST /auth/logout', null);
    const abandoned = auth.loadStudios(true);
    await auth.logout();
    orphan.settle({ studios: [studio] });
    expect(await abandoned).toEqual([]);
    expect(auth.studios()).toBeNull();
  });
});

describe('the page after signing in', () => {
  it.each([
    { who: 'a visitor', user: null, options: {}, url: '/app/cerca' },
    { who: 'a visitor with a return path', user: null, options: { ritorno: '/studio' }, url: '/studio' },
    { who: 'a client', user: ada, options: {}, url: '/app/cerca' },
    {
      who: 'a client sent by the sign-in page',
      user: ada,
      options: { ritorno: '/accedi' },
      url: '/app/cerca',
    },
    { who: 'a studio member', user: { ...ada, studios: [studio] }, options: {}, url: '/studio' },
    {
      who: 'a new artist without a page',
      user: ada,
      options: { newArtist: true },
      url: '/artista/benvenuto',
    },
    { who: 'an artist', user: artist, options: {}, url: '/artista' },
    {
      who: 'an artist with a return path',
      user: artist,
      options: { ritorno: '/app/avvisi' },
      url: '/app/avvisi',
    },
    {
      who: 'an artist who isn’t onboarded yet',
      user: { ...artist, artistOnboarded: false },
      options: {},
      url: '/artista/benvenuto',
    },
  ])('is $url for $who', async ({ user, options, url }) => {
    server.on('GET /studios/mine', 503);
    const { auth } = user ? await startAs(user) : start();
    expect(await auth.landingUrl(options)).toBe(url);
  });
});
