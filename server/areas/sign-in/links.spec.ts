import { and, desc, eq, isNull, sql } from 'drizzle-orm';
import { describe, expect, it } from 'vitest';
import { HOUR, isoNow } from '../../base/clock.ts';
import { mailLinks, outbox, users } from '../../database/schema/accounts.ts';
import { calendarEntries } from '../../database/schema/calendar.ts';
import { openTestApp } from '../../testing.ts';
import { Browser, PASSWORD, signUp } from '../../testing/people.ts';
import { inDays, newArtist } from '../../testing/submissions.ts';

const { app, db } = await openTestApp();
const guest = new Browser(app);

/** Token from the last mail to this email address, if any. */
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

describe('a password reset link', () => {
  it('works once, ends every session and verifies the email address', async () => {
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
  it('isn’t sent if a newer one is requested first', async () => {
    const { user } = await signUp(app);
    for (let count = 1; count <= 2; count++) await askForLink(user.email);
    const mails = and(eq(outbox.toEmail, user.email), eq(outbox.template, 'reset'), isNull(outbox.droppedAt));
    expect(await db.$count(outbox, mails)).toBe(1);
  });

  it.each(dead)('returns why it no longer works: %s', async (status, kill) => {
    const { user } = await signUp(app);
    const token = await askForLink(user.email);
    await kill(token, user.email);
    expect(await statusOf(token)).toBe(status);
    expect((await reset(token)).json()).toMatchObject({ code: `RESET_${status}`, statusCode: 400 });
  });

  it('isn’t sent to unknown email addresses, but the response takes as long', async () => {
    const { user } = await signUp(app);
    for (const email of [user.email, 'stranger@example.org']) {
      const start = performance.now();
      await askForLink(email);
      expect(performance.now() - start).toBeGreaterThan(240);
    }
    expect(await mailed('stranger@example.org')).toBeUndefined();
  });
});

describe('a link to a new email address', () => {
  const move = async (newEmail: string) => {
    const { browser, user } = await signUp(app);
    const answer = await browser.post('/me/email', { newEmail, password: PASSWORD });
    expect(answer.json()).toEqual({ pendingEmail: newEmail });
    return { browser, user, token: (await mailed(newEmail)) ?? '' };
  };
  const confirm = (browser: Browser, token: string) => browser.post('/auth/email/confirm', { token });

  it('moves the account only when its owner opens it, and invalidates reset links sent to the old address', async () => {
    const { browser, user, token } = await move('new@example.org');
    const old = await askForLink(user.email);
    expect((await browser.get('/me/account')).json()).toMatchObject({
      email: user.email,
      pendingEmail: 'new@example.org',
    });
    // The new email address may belong to somebody who never asked for this mail.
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

    // Opening the link again returns the same result, as long as the account keeps this address.
    expect((await confirm(browser, token)).json().email).toBe('new@example.org');
    await browser.post('/me/email', { newEmail: 'newer@example.org', password: PASSWORD });
    await confirm(browser, (await mailed('newer@example.org')) ?? '');
    expect((await confirm(browser, token)).json()).toMatchObject({ code: 'LINK_INVALID', statusCode: 400 });
  });

  it('keeps appointments that artists entered with the old, verified address', async () => {
    const { browser, user, token } = await move('moved@example.org');
    const { userId: personId } = await newArtist(db);
    const time = { startsAt: inDays(3, 12), endsAt: inDays(3, 14) };
    await db.insert(calendarEntries).values({ personId, kind: 'BOOKING', ...time, clientEmail: user.email });
    await db.update(users).set({ emailProvenAt: isoNow() }).where(eq(users.id, user.id));
    await confirm(browser, token);
    expect((await browser.get('/me/appointments')).json().next).toMatchObject(time);
  });

  it('fails if somebody else has taken the address meanwhile', async () => {
    const { browser, user, token } = await move('wanted@example.org');
    await signUp(app, { email: 'wanted@example.org' });
    expect((await confirm(browser, token)).json()).toMatchObject({ code: 'EMAIL_TAKEN', statusCode: 409 });
    expect((await browser.get('/me/account')).json().email).toBe(user.email);
  });
});

describe('an email verification link', () => {
  const isProven = async ({ id }: { id: string }) =>
    (await db.select().from(users).where(eq(users.id, id)))[0].emailProvenAt !== null;
  const mailsTo = (email: string) => db.$count(outbox, eq(outbox.toEmail, email));
  const proof = async (browser: Browser) => (await browser.post('/me/email/proof')).json();

  it('is sent at sign-up, isn’t repeated for an hour, and can then be requested again', async () => {
    const { browser, user } = await signUp(app);
    const first = (await mailed(user.email)) ?? '';
    expect((await browser.get('/me/account')).json().pendingEmail).toBeNull();
    await new Browser(app).post('/auth/login', { email: user.email, password: PASSWORD, native: false });
    expect([await proof(browser), await mailsTo(user.email)]).toEqual([{ waits: true }, 1]);

    await db.update(mailLinks).set({ createdAt: isoNow(-2 * HOUR) });
    expect([await proof(browser), await mailsTo(user.email)]).toEqual([{ waits: true }, 2]);
    const confirm = async (token = '') =>
      (await browser.post('/auth/email/confirm', { token })).json().code ?? 'confirmed';
    expect([await confirm(first), await isProven(user)]).toEqual(['LINK_INVALID', false]);
    expect([await confirm(await mailed(user.email)), await isProven(user)]).toEqual(['confirmed', true]);
    expect([await proof(browser), await mailsTo(user.email)]).toEqual([{ waits: false }, 2]);
  });

  it('doesn’t replace a pending link to a new email address', async () => {
    const { browser } = await signUp(app);
    await browser.post('/me/email', { newEmail: 'typo@example.org', password: PASSWORD });
    expect(await proof(browser)).toEqual({ waits: false });
    expect((await browser.get('/me/account')).json().pendingEmail).toBe('typo@example.org');
  });
});
