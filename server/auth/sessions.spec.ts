import { setTimeout as wait } from 'node:timers/promises';
import { eq, sql } from 'drizzle-orm';
import { describe, expect, it } from 'vitest';
import { ERRORS } from '../../contract/shared.ts';
import { isoNow, MINUTE } from '../base/clock.ts';
import { pushDevices, sessions, users } from '../database/schema/accounts.ts';
import { openTestApp } from '../testing.ts';
import { Browser, PASSWORD, signUp } from '../testing/people.ts';
import { writeToken } from './tokens.ts';

const { app, db, settings } = await openTestApp();

const sessionOf = (browser: Browser) => browser.cookies.get('vellora_access')?.split('.')[0] ?? '';
const copyOf = (browser: Browser) => {
  const copy = new Browser(app);
  for (const [name, value] of browser.cookies) copy.cookies.set(name, value);
  return copy;
};
/** Expires the browser's access token, but keeps its cookie. */
const runOut = (browser: Browser) =>
  browser.cookies.set(
    'vellora_access',
    writeToken(settings.sessionSecret, 'access', sessionOf(browser), Date.now() - 1),
  );
const letPass = (browser: Browser, seconds: number) =>
  db
    .update(sessions)
    .set({
      rotatedAt: sql`${sessions.rotatedAt} - make_interval(secs => ${seconds})`,
      lastUsedAt: sql`${sessions.lastUsedAt} - make_interval(secs => ${seconds})`,
    })
    .where(eq(sessions.id, sessionOf(browser)));

it.each([
  { page: 'de', account: 'de' },
  { page: 'it', account: null },
])('an account created on a page in $page gets the locale $account', async ({ page, account }) => {
  const email = `${page}@example.org`;
  const form = { name: 'Jonas Brandt', email, password: PASSWORD, intent: 'CLIENT', native: false };
  const answer = await new Browser(app, { 'accept-language': page }).post('/auth/register', form);
  expect(answer.json().user.locale).toBe(account);
});

describe('a browser session', () => {
  it('uses HttpOnly, SameSite cookies for its tokens, and a marker cookie that scripts can read', async () => {
    const browser = new Browser(app);
    const answer = await browser.post('/auth/register', {
      name: 'Ada Rossi',
      email: 'ada@example.org',
      password: PASSWORD,
      intent: 'CLIENT',
      native: false,
    });
    expect(Object.keys(answer.json())).toEqual(['user']);
    const options = { httpOnly: true, sameSite: 'Lax', path: '/api', maxAge: expect.closeTo(60 * 86400, -1) };
    expect(answer.cookies).toEqual([
      expect.objectContaining({ name: 'vellora_access', ...options }),
      expect.objectContaining({ name: 'vellora_refresh', ...options }),
      { name: 'vellora_session', value: '1', sameSite: 'Lax', path: '/', maxAge: options.maxAge },
    ]);
  });

  it('survives several tabs refreshing it at the same time', async () => {
    const { browser } = await signUp(app);
    const tabs = [browser, copyOf(browser), copyOf(browser)];
    const answers = await Promise.all(tabs.map((tab) => tab.post('/auth/refresh')));
    expect(answers.map(({ statusCode }) => statusCode)).toEqual([200, 200, 200]);
    expect(new Set(tabs.map((tab) => tab.cookies.get('vellora_refresh'))).size).toBe(1);
    for (const tab of tabs) expect((await tab.post('/auth/refresh')).statusCode).toBe(200);
  });

  it('ends when an outdated refresh token is reused', async () => {
    const { browser } = await signUp(app);
    const thief = copyOf(browser);
    await browser.post('/auth/refresh');
    await browser.get('/me/account');
    await letPass(browser, 61);
    const refused = await thief.post('/auth/refresh');
    expect([refused.statusCode, thief.cookies.size]).toEqual([401, 0]);
    expect((await browser.get('/me/account')).statusCode).toBe(401);
  });

  it('accepts the old refresh token for as long as the new one is unused', async () => {
    const { browser } = await signUp(app);
    const asleep = copyOf(browser);
    await browser.post('/auth/refresh');
    await letPass(browser, 3600);
    // The first request of a newly opened page, still with the old tokens.
    runOut(asleep);
    await asleep.get('/auth/session');
    const delayed = copyOf(asleep);
    expect((await asleep.post('/auth/refresh')).statusCode).toBe(200);
    expect((await asleep.get('/me/account')).statusCode).toBe(200);
    // An earlier refresh with the same token, delayed on the way.
    expect((await delayed.post('/auth/refresh')).statusCode).toBe(200);
    expect((await asleep.get('/me/account')).statusCode).toBe(200);
  });

  it('doesn’t take a request in flight during a refresh as proof that the new tokens arrived', async () => {
    const { browser } = await signUp(app);
    const asleep = copyOf(browser);
    await letPass(browser, 3600);
    const rotatedAt = isoNow();
    let call: Promise<unknown> = Promise.resolve();
    await db.transaction(async (tx) => {
      await tx
        .update(sessions)
        .set({ rotatedAt, lastUsedAt: rotatedAt, generation: sql`${sessions.generation} + 1` })
        .where(eq(sessions.id, sessionOf(browser)));
      call = Promise.all([browser.get('/me/account')]);
      await wait(500);
    });
    await call;
    await letPass(browser, 3600);
    expect((await asleep.post('/auth/refresh')).statusCode).toBe(200);
  });

  it('returns 401 when the access token has expired, even on routes that need no sign-in', async () => {
    const { browser, user } = await signUp(app);
    runOut(browser);
    const refused = await browser.post('/auth/locale', { locale: 'de' });
    expect(refused.json().code).toBe('SIGN_IN_REQUIRED');
    expect((await browser.get('/auth/session')).json()).toEqual({ refreshable: true });

    expect((await browser.post('/auth/refresh')).json()).toEqual({ user });
    expect((await browser.post('/auth/locale', { locale: 'de' })).statusCode).toBe(204);
    expect((await browser.get('/auth/session')).json()).toEqual({
      user: { ...user, locale: 'de' },
      refreshable: true,
    });
  });

  it('clears its cookies once it no longer exists, so that the browser can continue signed out', async () => {
    const { browser } = await signUp(app);
    await db.delete(sessions).where(eq(sessions.id, sessionOf(browser)));
    const other = copyOf(browser);
    expect((await browser.post('/auth/locale', { locale: 'de' })).statusCode).toBe(401);
    expect((await browser.post('/auth/refresh')).statusCode).toBe(401);
    expect((await other.get('/auth/session')).json()).toEqual({ refreshable: false });
    for (const { cookies } of [browser, other]) expect(cookies.size).toBe(0);
    expect((await browser.post('/auth/locale', { locale: 'de' })).statusCode).toBe(204);
  });

  it('replaces the previous session of the same browser', async () => {
    const { browser, user } = await signUp(app);
    await browser.post('/auth/login', { email: user.email, password: PASSWORD, native: false });
    expect((await browser.get('/me/account')).json().activeSessions).toBe(1);
  });

  it('ends at sign-out, which succeeds even with an invalid refresh token', async () => {
    const { browser } = await signUp(app);
    const stolen = copyOf(browser);
    expect((await browser.post('/auth/logout')).statusCode).toBe(204);
    expect(browser.cookies.size).toBe(0);
    expect((await stolen.get('/auth/session')).json()).toEqual({ refreshable: false });
    for (const refreshToken of ['', 'nonsense', 'a.1.b']) {
      expect((await browser.post('/auth/logout', { refreshToken })).statusCode).toBe(204);
    }
  });
});

describe('the native app', () => {
  it('signs in without cookies, and its Authorization header takes precedence over them', async () => {
    const { browser, user } = await signUp(app);
    const signedIn = await new Browser(app).post('/auth/login', {
      email: user.email.toUpperCase(),
      password: PASSWORD,
      native: true,
    });
    const { accessToken, refreshToken } = signedIn.json();
    expect(signedIn.cookies).toEqual([]);

    const me = (authorization: string, cookies = {}) =>
      app.inject({ url: '/api/auth/me', headers: { authorization }, cookies });
    expect((await me(`Bearer ${accessToken}`)).json()).toEqual(user);
    for (const wrong of [`Bearer ${refreshToken}`, 'Bearer ', '', 'Basic YTpi']) {
      expect((await me(wrong, Object.fromEntries(browser.cookies))).statusCode).toBe(401);
    }

    const phone = { platform: 'IOS', token: 'push/token 1' };
    const register = (token = phone.token) =>
      app.inject({
        method: 'POST',
        url: '/api/auth/devices',
        payload: { ...phone, token },
        headers: { authorization: `Bearer ${accessToken}` },
      });
    for (const token of ['another', phone.token, phone.token]) {
      expect((await register(token)).statusCode).toBe(204);
      expect(await db.$count(pushDevices)).toBe(1);
    }
    const renewed = await new Browser(app).post('/auth/refresh', { refreshToken });
    expect([renewed.json().user, renewed.cookies]).toEqual([user, []]);

    await new Browser(app).post('/auth/logout', { refreshToken: renewed.json().refreshToken });
    expect((await register()).statusCode).toBe(401);
    expect(await db.$count(pushDevices)).toBe(0);
    const gone = await new Browser(app).call('DELETE', `/auth/devices/${encodeURIComponent(phone.token)}`);
    expect(gone.statusCode).toBe(204);
  });
});

describe('signing in', () => {
  it.each([
    ['a wrong password', { password: 'sbagliata' }],
    ['an unknown email address', { email: 'nobody@example.org' }],
    ['a password without its leading and trailing spaces', { password: PASSWORD.trim() }],
  ])('returns the same error for %s', async (_case, wrong) => {
    const email = `${crypto.randomUUID()}@example.org`;
    const password = ` ${PASSWORD} `;
    const person = { name: 'Ida Blu', intent: 'CLIENT', native: false };
    await new Browser(app).post('/auth/register', { ...person, email, password });
    const signIn = (change = {}) =>
      new Browser(app).post('/auth/login', { email, password, native: false, ...change });
    expect((await signIn()).statusCode).toBe(200);
    expect((await signIn(wrong)).json().code).toBe('LOGIN_FAILED');
  });
});

it('quickly rejects a password crafted to be slow to compare', async () => {
  const password = `a${'\u0301\u0316'.repeat(200_000)}`;
  const answer = await new Browser(app).post('/auth/login', { email: 'a@b.it', password, native: false });
  expect(answer.json().code).toBe('LOGIN_FAILED');
});

describe('signing up', () => {
  const register = (change: object) =>
    new Browser(app).post('/auth/register', {
      name: 'Ugo Re',
      email: 'ugo@example.org',
      password: PASSWORD,
      intent: 'CLIENT',
      native: false,
      ...change,
    });

  it('gives an artist an unpublished page with a unique slug', async () => {
    const artist = {
      name: 'Zoë Àlvarez',
      intent: 'ARTIST' as const,
      studioName: 'Ago & Filo',
      city: 'milan',
    };
    const first = await signUp(app, artist);
    const second = await signUp(app, { ...artist, email: "zoe.d'angelo@example.org" });
    expect(first.user).toMatchObject({ role: 'ARTIST', artistSlug: 'zoe-alvarez', artistOnboarded: false });
    expect(second.user.artistSlug).toBe('zoe-alvarez-2');
  });

  it.each([
    ['NAME_INVALID', { name: ' U ' }],
    ['EMAIL_INVALID', { email: 'ugo@example' }],
    ['EMAIL_INVALID', { email: 'ugo@ex@ample.org' }],
    ['EMAIL_INVALID', { email: 'ugo@example.org?cc=x' }],
    ['EMAIL_INVALID', { email: 'group:ugo@example.org' }],
    ['EMAIL_INVALID', { email: `${'u'.repeat(150)}@example.org` }],
    ['PASSWORD_WEAK', { password: '7 chars' }],
    ['EMAIL_TAKEN', { email: ' Taken@Example.org ', password: 'another password' }],
  ] as const)('returns %s for %o', async (code, change) => {
    await register({ email: 'taken@example.org' });
    const { statusCode, message } = { statusCode: ERRORS[code].status, message: ERRORS[code].message };
    expect((await register(change)).json()).toEqual({ code, statusCode, message });
  });

  it('signs the user in when the same form is resubmitted, but only within minutes', async () => {
    const email = 'eva@example.org';
    const made = (await register({ email })).json();
    expect((await register({ email: 'Eva@example.org ' })).json()).toEqual(made);
    await db
      .update(users)
      .set({ createdAt: isoNow(-20 * MINUTE) })
      .where(eq(users.email, email));
    expect((await register({ email })).json().code).toBe('EMAIL_TAKEN');
  });
});
