import { and, desc, eq, isNull, sql } from 'drizzle-orm';
import { describe, expect, it } from 'vitest';
import { fromNow, HOUR } from '../../base/clock.ts';
import { mailLinks, outbox, users } from '../../database/schema/accounts.ts';
import { calendarEntries } from '../../database/schema/calendar.ts';
import { openTestApp } from '../../testing.ts';
import { inDays, newArtist } from '../../testing/exchange.ts';
import { Browser, PASSWORD, signUp } from '../../testing/people.ts';

const { app, db } = await openTestApp();
const guest = new Browser(app);

/** The token in the last mail to an address, or none. */
async function mailed(email: string): Promise<string | undefined> {
  const [mail] = await db
    .select({ data: outbox.data })
    .from(outbox)
    .where(eq(outbox.toEmail, email))
    .orderBy(desc(outbox.createdAt))
    .limit(1);
  return mail?.data['token'] as string | undefined;
}

async function askForLink(email: string): Promise<string> {
  expect((await guest.post('/auth/password/forgot', { email, locale: 'fr' })).statusCode).toBe(204);
  return (await mailed(email.trim().toLowerCase())) ?? '';
}

const reset = (token: string, password = 'una nuova password') =>
  guest.post('/auth/password/reset', { token, password, native: true });
const statusOf = async (token: string) => (await guest.get(`/auth/password/reset/${token}`)).json().status;

describe('a link for a new password', () => {
  it('works once, ends every session and shows whose address it is', async () => {
    const { browser, user } = await signUp(app);
    const token = await askForLink(` ${user.email.toUpperCase()} `);
    expect(await statusOf(token)).toBe('VALID');
    expect((await reset(token, 'troppo')).json().code).toBe('PASSWORD_WEAK');

    const answers = await Promise.all([reset(token), reset(token)]);
    expect(answers.map((answer) => answer.json().code ?? 'signed in').sort()).toEqual([
      'RESET_USED',
      'signed in',
    ]);
    expect((await browser.get('/me/account')).statusCode).toBe(401);
    const signIn = (password: string) =>
      guest.post('/auth/login', { email: user.email, password, native: true });
    expect((await signIn(PASSWORD)).statusCode).toBe(401);
    expect((await signIn('una nuova password')).statusCode).toBe(200);
    const [{ emailProvenAt }] = await db.select().from(users).where(eq(users.id, user.id));
    expect(emailProvenAt).not.toBeNull();
  });

  const dead: [string, (token: string, email: string) => Promise<unknown> | string][] = [
    ['USED', (token) => reset(token)],
    ['REPLACED', (_token, email) => askForLink(email)],
    ['EXPIRED', () => db.update(mailLinks).set({ expiresAt: sql`now()` })],
    ['INVALID', () => db.delete(mailLinks)],
  ];
  it('isn’t mailed any more once another one was asked for', async () => {
    const { user } = await signUp(app);
    for (let count = 1; count <= 2; count++) await askForLink(user.email);
    const mails = and(eq(outbox.toEmail, user.email), eq(outbox.template, 'reset'), isNull(outbox.droppedAt));
    expect(await db.$count(outbox, mails)).toBe(1);
  });

  it.each(dead)('says why it no longer works: %s', async (status, kill) => {
    const { user } = await signUp(app);
    const token = await askForLink(user.email);
    await kill(token, user.email);
    expect(await statusOf(token)).toBe(status);
    expect((await reset(token)).json()).toMatchObject({ code: `RESET_${status}`, statusCode: 400 });
  });

  it('is not mailed to strangers, whose answer takes as long as every other', async () => {
    const { user } = await signUp(app);
    for (const email of [user.email, 'stranger@example.org']) {
      const start = performance.now();
      await askForLink(email);
      expect(performance.now() - start).toBeGreaterThan(240);
    }
    expect(await mailed('stranger@example.org')).toBeUndefined();
  });
});

describe('a link for a new address', () => {
  const move = async (newEmail: string) => {
    const { browser, user } = await signUp(app);
    const answer = await browser.post('/me/email', { newEmail, password: PASSWORD });
    expect(answer.json()).toEqual({ pendingEmail: newEmail });
    return { browser, user, token: (await mailed(newEmail)) ?? '' };
  };
  const confirm = (browser: Browser, token: string) => browser.post('/auth/email/confirm', { token });

  it('moves the account only when it is opened there, and kills what lies in the old mailbox', async () => {
    const { browser, user, token } = await move('new@example.org');
    const old = await askForLink(user.email);
    expect((await browser.get('/me/account')).json()).toMatchObject({
      email: user.email,
      pendingEmail: 'new@example.org',
    });
    // Whoever has the new address may never have asked for anything.
    const owner = await signUp(app);
    expect((await confirm(guest, token)).statusCode).toBe(401);
    expect((await confirm(owner.browser, token)).json()).toMatchObject({ code: 'LINK_OTHER' });

    expect((await confirm(browser, token)).json()).toEqual({
      ...user,
      email: 'new@example.org',
      emailProven: true,
    });
    expect((await browser.get('/me/account')).json()).toMatchObject({
      email: 'new@example.org',
      pendingEmail: null,
    });
    expect(await statusOf(old)).toBe('REPLACED');

    // Opened again it says the same, as long as the account is there.
    expect((await confirm(browser, token)).json().email).toBe('new@example.org');
    await browser.post('/me/email', { newEmail: 'newer@example.org', password: PASSWORD });
    await confirm(browser, (await mailed('newer@example.org')) ?? '');
    expect((await confirm(browser, token)).json()).toMatchObject({ code: 'LINK_INVALID', statusCode: 400 });
  });

  it('takes along what an artist has written down with a proven address', async () => {
    const { browser, user, token } = await move('moved@example.org');
    const { userId: personId } = await newArtist(db);
    const time = { startsAt: inDays(3, 12), endsAt: inDays(3, 14) };
    await db.insert(calendarEntries).values({ personId, kind: 'BOOKING', ...time, clientEmail: user.email });
    await db.update(users).set({ emailProvenAt: fromNow() }).where(eq(users.id, user.id));
    await confirm(browser, token);
    expect((await browser.get('/me/appointments')).json().next).toMatchObject(time);
  });

  it('does not take an address that somebody else has by now', async () => {
    const { browser, user, token } = await move('wanted@example.org');
    await signUp(app, { email: 'wanted@example.org' });
    expect((await confirm(browser, token)).json()).toMatchObject({ code: 'EMAIL_TAKEN', statusCode: 409 });
    expect((await browser.get('/me/account')).json().email).toBe(user.email);
  });
});

describe('a link that shows whose address it is', () => {
  const isProven = async ({ id }: { id: string }) =>
    (await db.select().from(users).where(eq(users.id, id)))[0].emailProvenAt !== null;
  const mailsTo = (email: string) => db.$count(outbox, eq(outbox.toEmail, email));
  const proof = async (browser: Browser) => (await browser.post('/me/email/proof')).json();

  it('is mailed to whoever signs up, waits for a while, and can be asked for again', async () => {
    const { browser, user } = await signUp(app);
    const first = (await mailed(user.email)) ?? '';
    expect((await browser.get('/me/account')).json().pendingEmail).toBeNull();
    await new Browser(app).post('/auth/login', { email: user.email, password: PASSWORD, native: false });
    expect([await proof(browser), await mailsTo(user.email)]).toEqual([{ waits: true }, 1]);

    await db.update(mailLinks).set({ createdAt: fromNow(-2 * HOUR) });
    expect([await proof(browser), await mailsTo(user.email)]).toEqual([{ waits: true }, 2]);
    const confirm = async (token = '') =>
      (await browser.post('/auth/email/confirm', { token })).json().code ?? 'confirmed';
    expect([await confirm(first), await isProven(user)]).toEqual(['LINK_INVALID', false]);
    expect([await confirm(await mailed(user.email)), await isProven(user)]).toEqual(['confirmed', true]);
    expect([await proof(browser), await mailsTo(user.email)]).toEqual([{ waits: false }, 2]);
  });

  it('leaves the one to a new address alone', async () => {
    const { browser } = await signUp(app);
    await browser.post('/me/email', { newEmail: 'typo@example.org', password: PASSWORD });
    expect(await proof(browser)).toEqual({ waits: false });
    expect((await browser.get('/me/account')).json().pendingEmail).toBe('typo@example.org');
  });
});
