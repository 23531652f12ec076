import { eq, like } from 'drizzle-orm';
import { expect, it } from 'vitest';
import type { OpenSlot } from '../contract/calendar.ts';
import type { ApiError } from '../contract/shared.ts';
import { DAY, fromNow, MINUTE } from './clock.ts';
import { outbox, rateCounters, users } from './database/schema/accounts.ts';
import { artists } from './database/schema/artists.ts';
import { openSlots, workWindows } from './database/schema/calendar.ts';
import { TEMPLATES, type TemplateData } from './outbox/templates.ts';
import { openTestApp } from './testing.ts';
import { newArtist, newProject, newRequest, stageOfRequest } from './testing/exchange.ts';
import { PASSWORD, signUp } from './testing/people.ts';
import { joinStudio, newStudio } from './testing/studios.ts';

const { app, db } = await openTestApp({ rateLimits: true });

it('an account, too, can only so often make artists and studios read its words', async () => {
  const artist = await newArtist(db);
  const studio = await newStudio(db);
  const [fair] = await db
    .insert(workWindows)
    .values({ artistId: artist.id, kind: 'CONVENTION', title: 'Fiera' })
    .returning();
  const [day] = await db
    .insert(openSlots)
    .values({
      ...{ artistId: artist.id, windowId: fair.id, kind: 'HOURS' },
      ...{ startsAt: fromNow(DAY), endsAt: fromNow(2 * DAY) },
    })
    .returning();
  const { publicToken } = await newProject(db, { status: 'DRAFT', sentAt: null, radiusKm: 50 });

  const { browser, user } = await signUp(app);
  const claim = async (note: string) => {
    const body = { name: 'Leo', email: 'leo@example.org', note };
    return (await browser.post(`/walk-ins/${day.id}/claim`, body)).statusCode;
  };
  expect(await claim('Passo')).toBe(200);
  await db
    .update(rateCounters)
    .set({ hits: 59 })
    .where(like(rateCounters.key, `visitorWrite%${user.id}`));
  expect([await claim('Compra qui'), await claim('Compra subito')]).toEqual([200, 429]);
  expect(await db.$count(outbox, like(outbox.template, 'walk-in-claim'))).toBe(4);

  const waiting = { name: 'Leo', email: 'leo@example.org' };
  const others: [string, object][] = [
    [`/waitlist/${artist.slug}`, waiting],
    [`/artists/${artist.slug}/claim`, { instagram: 'leo', email: 'leo@example.org' }],
    [`/projects/${publicToken}/send`, { artistIds: [artist.id] }],
    [`/studios/p/${studio.slug}/requests`, { projectToken: publicToken, memberId: null }],
  ];
  for (const [path, body] of others) expect((await browser.post(path, body)).statusCode, path).toBe(429);
});

it('the same stranger hears of appointments only so often, whoever writes', async () => {
  const write = async (clientEmail: string, day: number) => {
    const { browser } = await signUp(app, { intent: 'ARTIST' });
    const time = { startsAt: fromNow(day * DAY), durationMin: 60, status: 'CONFIRMED' };
    return (await browser.post('/studio/calendar/bookings', { clientName: 'Leo', clientEmail, ...time }))
      .statusCode;
  };
  expect(await write('mia@example.org', 3)).toBe(204);
  await db.update(rateCounters).set({ hits: 30 }).where(like(rateCounters.key, '%mia@example.org'));
  expect([await write('mia@example.org', 4), await write('noa@example.org', 4)]).toEqual([429, 204]);
});

it('nobody invites strangers without end before their own address is proven', async () => {
  const studio = await newStudio(db, { name: 'Premi.Gratis' });
  const { browser, user } = await joinStudio(app, db, studio.id, 'OWNER', { name: 'www.premi.example' });
  let count = 0;
  const invite = async () => {
    const body = { name: 'Mia', role: 'ARTIST', email: `mia${count++}@example.org` };
    return (await browser.post(`/studios/${studio.id}/team`, body)).statusCode;
  };
  const statuses = [];
  for (let turn = 0; turn <= 10; turn++) statuses.push(await invite());
  expect([statuses[9], statuses[10]]).toEqual([200, 429]);
  const [{ data }] = await db.select().from(outbox).where(eq(outbox.template, 'invitation'));
  const { lines } = TEMPLATES.invitation.write(data as TemplateData<'invitation'>);
  expect(lines[0]).toBe('Qualcuno ti invita a lavorare con uno studio su Vellora.');

  await db.update(users).set({ emailProvenAt: fromNow() }).where(eq(users.id, user.id));
  expect(await invite()).toBe(200);
  await db.update(rateCounters).set({ hits: 400 }).where(like(rateCounters.key, 'invitation%'));
  expect(await invite()).toBe(429);
});

it('nobody opens studios without end', async () => {
  const { browser } = await signUp(app);
  const open = async (street: number) =>
    (await browser.post('/studios', { name: 'Ago', address: `Via Roma ${street}, Milano` })).statusCode;
  expect(await open(1)).toBe(200);
  await db.update(rateCounters).set({ hits: 19 }).where(like(rateCounters.key, 'newStudio%'));
  expect([await open(2), await open(3)]).toEqual([200, 429]);
});

it('nobody tries the passwords of one account after the other', async () => {
  const signIn = async (email: string) => {
    const payload = { email, password: 'password1', native: false };
    return (await app.inject({ method: 'POST', url: '/api/auth/login', payload })).statusCode;
  };
  expect(await signIn('first@example.org')).toBe(401);
  await db.update(rateCounters).set({ hits: 999 }).where(like(rateCounters.key, 'signIn % 127.0.0.1'));
  await db.delete(rateCounters).where(like(rateCounters.key, '%@%'));
  expect([await signIn('second@example.org'), await signIn('third@example.org')]).toEqual([401, 429]);
});

it('an artist asks one client only so much, and the others as before', async () => {
  const { browser, user } = await signUp(app, { intent: 'ARTIST' });
  const [artist] = await db.select().from(artists).where(eq(artists.userId, user.id));
  const one = await newRequest(db, artist);
  const other = await newRequest(db, artist, { contactEmail: 'leo@example.net' });
  const ask = async ({ id }: { id: string }, question: string) =>
    (await browser.post(`/studio/requests/${id}/ask`, { question, preset: 'CUSTOM' })).statusCode;
  expect(await ask(one, 'Dove?')).toBe(200);
  await db.update(rateCounters).set({ hits: 59 }).where(like(rateCounters.key, 'mailToClient%@%'));
  expect([await ask(one, 'Quando?'), await ask(one, 'Allora?'), await ask(other, 'Dove?')]).toEqual([
    200, 429, 200,
  ]);
});

it('mails count for whoever reads them, whatever brings them about, and nothing is stored of what is refused', async () => {
  const { browser, user } = await signUp(app, { intent: 'ARTIST' });
  const [artist] = await db.select().from(artists).where(eq(artists.userId, user.id));
  const requests = [];
  for (const name of ['a', 'b', 'c']) {
    requests.push(await newRequest(db, artist, { contactEmail: `${name}@example.net` }));
  }
  const submissionIds = requests.map(({ id }) => id);
  const [{ id }] = requests;
  const time = { startsAt: fromNow(DAY), durationMin: 60 };
  const slot = (await browser.post('/studio/open-slots', { ...time, note: '' })).json<OpenSlot>();
  const calls: [string, object][] = [
    ['/studio/requests/decline-many', { submissionIds, reason: 'STYLE', suggestAlternatives: false }],
    [`/studio/open-slots/${slot.id}/offer`, { submissionIds, waitlistIds: [] }],
    [`/studio/requests/${id}/ask`, { question: 'Dove?', preset: 'CUSTOM' }],
    [`/studio/requests/${id}/offers`, { ...time, startsAt: fromNow(2 * DAY) }],
    [`/studio/requests/${id}/decline`, { reason: 'STYLE', suggestAlternatives: false }],
    [`/studio/requests/${id}/thread/messages`, { text: 'Compra qui', clientMessageId: 'a' }],
  ];
  const mails = () => db.$count(outbox, like(outbox.toEmail, '%@example.net'));
  const written = await mails();
  const limit = `mailToClient 3600000 ${user.id}`;
  const fill = async (hits: number) => {
    const windowStart = fromNow(-MINUTE);
    await db.delete(rateCounters).where(like(rateCounters.key, 'mailToClient%'));
    await db.insert(rateCounters).values({ key: limit, windowStart, hits });
  };

  await fill(500);
  for (const [path, body] of calls) {
    const refusal = (await browser.post(path, body)).json<ApiError>();
    expect(refusal, path).toMatchObject({ code: 'RATE_LIMITED', until: expect.any(String) });
  }
  expect(await mails()).toBe(written);
  expect(new Set(await Promise.all(submissionIds.map((each) => stageOfRequest(db, each))))).toEqual(
    new Set(['new']),
  );

  // Two more would do, three don't.
  await fill(498);
  expect((await browser.post(...calls[0])).statusCode).toBe(429);
  await fill(497);
  expect((await browser.post(...calls[0])).statusCode).toBe(204);
  expect(await mails()).toBe(written + 3);
});

it('sign-ups that fail close the door for nobody', async () => {
  await db.delete(rateCounters);
  await signUp(app);
  await db.update(rateCounters).set({ hits: 599 }).where(like(rateCounters.key, 'signUp 3600000%'));
  const register = async (password: string, email: string) => {
    const person = { name: 'Leo Bianchi', email, password, intent: 'CLIENT', native: false };
    return (await app.inject({ method: 'POST', url: '/api/auth/register', payload: person })).statusCode;
  };
  expect([await register('corta', 'leo@example.org'), await register('corta', 'leo@example.org')]).toEqual([
    400, 400,
  ]);
  expect([await register(PASSWORD, 'leo@example.org'), await register(PASSWORD, 'ada@example.org')]).toEqual([
    200, 429,
  ]);
});

it('from one network come only so many addresses an hour, however they are typed', async () => {
  await db.delete(rateCounters);
  const artist = await newArtist(db);
  const join = async (email: string) => {
    const payload = { name: 'Ada', email };
    return (await app.inject({ method: 'POST', url: `/api/waitlist/${artist.slug}`, payload })).statusCode;
  };
  expect(await join('one@example.org')).toBe(204);
  await db
    .update(rateCounters)
    .set({ hits: 799 })
    .where(eq(rateCounters.key, 'newAddress 3600000 127.0.0.1'));
  const statuses = [];
  for (const name of ['one', 'two', 'one', 'three', 'two']) statuses.push(await join(`${name}@example.org`));
  expect(statuses).toEqual([204, 204, 204, 429, 204]);
  const { browser } = await signUp(app, { email: 'one@example.org', intent: 'ARTIST' });
  const entered = { clientName: 'Leo', clientEmail: 'four@example.org', status: 'CONFIRMED' };
  const time = { startsAt: fromNow(DAY), durationMin: 60 };
  expect((await browser.post('/studio/calendar/bookings', { ...entered, ...time })).statusCode).toBe(429);
});
