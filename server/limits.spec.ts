import { eq, like } from 'drizzle-orm';
import { expect, it } from 'vitest';
import { DAY, fromNow } from './clock.ts';
import { outbox, rateCounters, users } from './database/schema/accounts.ts';
import { artists } from './database/schema/artists.ts';
import { openSlots, workWindows } from './database/schema/calendar.ts';
import { TEMPLATES, type TemplateData } from './outbox/templates.ts';
import { openTestApp } from './testing.ts';
import { newArtist, newProject, newRequest } from './testing/exchange.ts';
import { signUp } from './testing/people.ts';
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

  const { browser } = await signUp(app);
  const claim = async (note: string) => {
    const body = { name: 'Leo', email: 'leo@example.org', note };
    return (await browser.post(`/walk-ins/${day.id}/claim`, body)).statusCode;
  };
  expect(await claim('Passo')).toBe(200);
  await db.update(rateCounters).set({ hits: 59 }).where(like(rateCounters.key, 'accountWrite%'));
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
  await db.update(rateCounters).set({ hits: 100 }).where(like(rateCounters.key, 'invitation%'));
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
  await db.update(rateCounters).set({ hits: 299 }).where(like(rateCounters.key, 'signIn % 127.0.0.1'));
  await db.delete(rateCounters).where(like(rateCounters.key, '%@%'));
  expect([await signIn('second@example.org'), await signIn('third@example.org')]).toEqual([401, 429]);
});

it('an artist asks one client only so much, and the others as before', async () => {
  const { browser, user } = await signUp(app, { intent: 'ARTIST' });
  const [artist] = await db.select().from(artists).where(eq(artists.userId, user.id));
  const [one, other] = [await newRequest(db, artist), await newRequest(db, artist)];
  const ask = async ({ id }: { id: string }, question: string) =>
    (await browser.post(`/studio/requests/${id}/ask`, { question, preset: 'CUSTOM' })).statusCode;
  expect(await ask(one, 'Dove?')).toBe(200);
  await db.update(rateCounters).set({ hits: 19 }).where(like(rateCounters.key, 'mailToClient%'));
  expect([await ask(one, 'Quando?'), await ask(one, 'Allora?'), await ask(other, 'Dove?')]).toEqual([
    200, 429, 200,
  ]);
});
