import { and, eq, sql } from 'drizzle-orm';
import { afterAll, describe, expect, it } from 'vitest';
import type { AuthResponse } from '../../../contract/auth.ts';
import { linkHash } from '../../auth/tokens.ts';
import { isoNow, MINUTE } from '../../base/clock.ts';
import { mailLinks, outbox, sessions, users } from '../../database/schema/accounts.ts';
import { openTestApp } from '../../testing.ts';
import { GOOGLE_CLIENT, startGoogle, type GoogleUser } from '../../testing/google.ts';
import { Browser, PASSWORD, signUp } from '../../testing/people.ts';

const google = await startGoogle();
afterAll(() => google.close());
const { app, db, settings } = await openTestApp({ google: { ...GOOGLE_CLIENT, issuer: google.issuer } });

const person = (email: string, change: Partial<GoogleUser> = {}): GoogleUser => {
  const known = { email, email_verified: true, hd: 'example.org', name: 'Lia Verdi' };
  return { sub: `subject of ${email}`, ...known, ...change };
};

/** Sends the browser to Google and back. Returns the callback URL. */
async function visitGoogle(browser: Browser, user: GoogleUser | null, query = ''): Promise<string> {
  google.user = user;
  const start = await browser.get(`/auth/google${query}`);
  const back = await fetch(start.headers.location ?? '', { redirect: 'manual' });
  return (back.headers.get('location') ?? '').replace(`${settings.webOrigin}/api`, '');
}

async function signInWithGoogle(user: GoogleUser | null, query = '') {
  const browser = new Browser(app);
  const { headers } = await browser.get(await visitGoogle(browser, user, query));
  return { browser, location: headers.location, user: (await browser.get('/auth/session')).json().user };
}

const TO_APP = `?returnTo=${encodeURIComponent('app.vellora://auth')}`;
const SECRET = 'only the app knows it';

/** Signs in through the phone's browser, which returns to the app. */
async function signInWithApp() {
  const visit = await signInWithGoogle(person('tea@example.org'), `${TO_APP}&secretHash=${linkHash(SECRET)}`);
  const location = visit.location ?? '';
  const code = new URL(location).searchParams.get('code');
  const take = (change = {}) =>
    new Browser(app).post('/auth/google/session', { code, secret: SECRET, ...change });
  return { ...visit, location, take };
}

const RETURN = encodeURIComponent('/accedi/smista?ritorno=%2Fapp%2Fprogetti');

describe('signing in with Google', () => {
  it('creates an account, recognises it later, and returns to the requested page', async () => {
    const first = await signInWithGoogle(person('lia@example.org'), `?returnTo=${RETURN}&intent=ARTIST`);
    expect(first.location).toBe('/accedi/smista?ritorno=%2Fapp%2Fprogetti');
    expect(first.user).toMatchObject({
      email: 'lia@example.org',
      hasPassword: false,
      artistSlug: 'lia-verdi',
    });
    expect([...first.browser.cookies.keys()].sort()).toEqual([
      'vellora_access',
      'vellora_refresh',
      'vellora_session',
    ]);

    const german = await signInWithGoogle(person('jonas@example.org'), '?lang=de');
    expect([first.user.locale, german.user.locale]).toEqual([null, 'de']);

    const moved = person('lia@example.org', { email: 'moved@example.org' });
    expect((await signInWithGoogle(moved)).user).toEqual(first.user);
  });

  it('takes over an unverified account and locks out its creator', async () => {
    const squatter = await signUp(app, { email: 'mia@example.org' });
    const owner = await signInWithGoogle(person('Mia@example.org'));
    expect(owner.user).toMatchObject({ id: squatter.user.id, hasPassword: false });
    expect((await squatter.browser.get('/me/account')).statusCode).toBe(401);
  });

  it('links a verified account and leaves it unchanged', async () => {
    const before = await signUp(app, { email: 'pia@example.org' });
    await db
      .update(users)
      .set({ emailProvenAt: new Date().toISOString() })
      .where(eq(users.id, before.user.id));
    expect((await signInWithGoogle(person('pia@example.org'))).user).toEqual({
      ...before.user,
      emailProven: true,
    });
    expect((await before.browser.get('/me/account')).statusCode).toBe(200);
    const signIn = { email: 'pia@example.org', password: PASSWORD, native: true };
    expect((await new Browser(app).post('/auth/login', signIn)).statusCode).toBe(200);
  });

  it('doesn’t open an existing account if Google doesn’t host its mailbox, which may have changed hands', async () => {
    const former = (email: string) =>
      signInWithGoogle(person(email, { hd: undefined }), `?returnTo=${RETURN}`);
    const owner = await signUp(app, { email: 'info@example.org' });
    await db.update(users).set({ emailProvenAt: isoNow() }).where(eq(users.id, owner.user.id));
    const { location, user } = await former('info@example.org');
    expect([location, user]).toEqual(['/accedi?errore=account&ritorno=%2Fapp%2Fprogetti', undefined]);
    // If the email address has no account yet, this creates an unverified one.
    expect((await former('ida@example.org')).user).toMatchObject({ emailProven: false });
    expect((await former('ida@example.org')).user).toMatchObject({ email: 'ida@example.org' });
    const asked = and(eq(outbox.toEmail, 'ida@example.org'), eq(outbox.template, 'email-proof'));
    expect(await db.$count(outbox, asked)).toBe(1);
    await db.update(mailLinks).set({ expiresAt: isoNow(-MINUTE) });
    await former('ida@example.org');
    expect(await db.$count(outbox, asked)).toBe(2);
  });

  it('gives a phone app its session once, and only for its secret', async () => {
    const { take, location, browser } = await signInWithApp();
    expect([location.replace(/=.*/, ''), browser.cookies.size]).toEqual(['app.vellora://auth?code', 0]);
    for (const other of [{ secret: 'another' }, { secret: linkHash(SECRET) }, { code: 'another' }]) {
      expect((await take(other)).json().code).toBe('SIGN_IN_REQUIRED');
    }
    const taken = (await take()).json<AuthResponse>();
    const headers = { authorization: `Bearer ${taken.accessToken}` };
    const me = () => app.inject({ url: '/api/auth/me', headers });
    expect((await me()).json()).toEqual(taken.user);
    // An immediate retry gets the same session, because the response may have been lost. A later one counts as theft.
    expect((await take()).json().refreshToken).toBe(taken.refreshToken);
    await db.update(sessions).set({ rotatedAt: isoNow(-2 * MINUTE) });
    expect([(await take()).statusCode, (await me()).statusCode]).toEqual([401, 401]);
  });

  it('drops the session if the app collects it too late', async () => {
    const { take } = await signInWithApp();
    const { expiresAt } = sessions;
    await db.update(sessions).set({ expiresAt: sql`${expiresAt} - interval '2 minutes'` });
    expect((await take()).statusCode).toBe(401);
  });

  it('still sends tokens in the URL to older apps', async () => {
    const { location, browser } = await signInWithGoogle(person('tea@example.org'), TO_APP);
    const tokens = new URL(location ?? '').searchParams;
    expect([location?.split('?')[0], browser.cookies.size]).toEqual(['app.vellora://auth', 0]);
    const headers = { authorization: `Bearer ${tokens.get('access')}` };
    expect((await app.inject({ url: '/api/auth/me', headers })).json().email).toBe('tea@example.org');
    expect((await signInWithGoogle(null, TO_APP)).location).toBe('app.vellora://auth?error=google');

    // The phone's own browser stays signed in.
    const phone = (await signUp(app)).browser;
    await phone.get(await visitGoogle(phone, person('tea@example.org'), TO_APP));
    expect((await phone.get('/me/account')).statusCode).toBe(200);
  });

  it.each([
    ['the user refuses', null],
    ['Google hasn’t verified the email address', person('zoe@example.org', { email_verified: false })],
    ['the response has no account id', person('zoe@example.org', { sub: '' })],
  ])('returns to the sign-in page when %s', async (_case, user) => {
    const refused = await signInWithGoogle(user, `?returnTo=${RETURN}`);
    expect(refused.location).toBe('/accedi?errore=google&ritorno=%2Fapp%2Fprogetti');
    expect(refused.user).toBeUndefined();
  });

  it('accepts a response only from the browser that started the sign-in, and only once', async () => {
    const browser = new Browser(app);
    const answer = await visitGoogle(browser, person('eva@example.org'));
    const other = new Browser(app);
    await visitGoogle(other, person('ivo@example.org'));
    for (const victim of [new Browser(app), other]) {
      expect((await victim.get(answer)).headers.location).toBe('/accedi?errore=google');
      expect((await victim.get('/auth/session')).json()).toEqual({ refreshable: false });
    }
    expect((await browser.get(answer)).headers.location).toBe('/accedi/smista');
    expect((await browser.get(answer)).headers.location).toBe('/accedi?errore=google');
  });
});
