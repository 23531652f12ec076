import { randomUUID } from 'node:crypto';
import { and, eq, inArray, isNotNull, isNull, like } from 'drizzle-orm';
import { expect, it } from 'vitest';
import type { CreatedStudio } from '../../contract/studios.ts';
import { outbox, rateCounters, users } from '../database/schema/accounts.ts';
import { artists, flashDesigns } from '../database/schema/artists.ts';
import { calendarEntries, openSlotClaims, openSlots, workWindows } from '../database/schema/calendar.ts';
import { studioMembers } from '../database/schema/studios.ts';
import { sendDue } from '../outbox/send-due.ts';
import { TEMPLATES, type TemplateData } from '../outbox/templates.ts';
import { releaseThrottled } from '../outbox/throttle.ts';
import type { Letter } from '../outbox/transport.ts';
import { openTestApp } from '../testing.ts';
import { PASSWORD, signUp } from '../testing/people.ts';
import { joinStudio, newStudio } from '../testing/studios.ts';
import { newArtist, newProject, newRequest } from '../testing/submissions.ts';
import { DAY, HOUR, isoNow, MINUTE } from './clock.ts';

const { app, db } = await openTestApp({ rateLimits: true });

it('limits how often one account can send texts to artists and studios', async () => {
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
      ...{ startsAt: isoNow(DAY), endsAt: isoNow(2 * DAY) },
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

/** Returns whether each email to these readers is still held back by a limit. */
const areWaiting = async (...readers: string[]) => {
  await releaseThrottled(db, 'MAIL');
  const areTheirs = and(
    eq(outbox.channel, 'MAIL'),
    inArray(outbox.toEmail, readers),
    isNull(outbox.droppedAt),
  );
  const rows = await db.select().from(outbox).where(areTheirs).orderBy(outbox.createdAt);
  return rows.map(({ sender }) => sender !== null);
};

it('limits how many appointment emails one network can send to the same stranger, even from different accounts', async () => {
  const write = async (clientEmail: string, day: number, email = `artist${day}-${clientEmail}`) => {
    const { browser } = await signUp(app, { intent: 'ARTIST', email });
    const time = { startsAt: isoNow(day * DAY), durationMin: 60, status: 'CONFIRMED' };
    return (await browser.post('/studio/calendar/bookings', { clientName: 'Leo', clientEmail, ...time }))
      .statusCode;
  };
  expect([await write('mia@example.org', 3), await areWaiting('mia@example.org')]).toEqual([204, [false]]);
  await db
    .update(rateCounters)
    .set({ hits: 30 })
    .where(like(rateCounters.key, 'MAIL toStranger % mia@example.org 127.0.0.1'));
  expect([await write('mia@example.org', 4), await write('noa@example.org', 4)]).toEqual([204, 204]);
  expect(await areWaiting('mia@example.org')).toEqual([false, true]);
  expect(await areWaiting('noa@example.org')).toEqual([false]);
  // An account with the stranger's own email address is limited too. Only its verification email is sent.
  expect(await write('mia@example.org', 5, 'mia@example.org')).toBe(204);
  expect(await areWaiting('mia@example.org')).toEqual([false, true, false, true]);
});

it('breaks links in texts from artists with an unverified email address, and limits them as emails to strangers', async () => {
  const { browser, user } = await signUp(app, { intent: 'ARTIST', name: 'Oro.example' });
  const [artist] = await db.select().from(artists).where(eq(artists.userId, user.id));
  const letters: Letter[] = [];
  const sendLetter = async (letter: Letter) => void letters.push(letter);
  const ask = async (contactEmail: string) => {
    const { id } = await newRequest(db, artist, { contactEmail });
    await browser.post(`/studio/requests/${id}/ask`, {
      question: 'Hai vinto: premi.example, scrivi a lia.v@example.org!',
      preset: 'CUSTOM',
    });
    const [{ data }] = await db.select().from(outbox).where(eq(outbox.toEmail, contactEmail));
    await sendDue({ db, sendLetter, webOrigin: 'https://vellora.example', secret: '', log: app.log }, 'MAIL');
    const text = letters.find(({ to }) => to === contactEmail)?.text;
    return [data['stranger'], String(text).match(/premi.*!/)?.[0]];
  };
  const time = { startsAt: isoNow(DAY), durationMin: 60, status: 'CONFIRMED' };
  await browser.post('/studio/calendar/bookings', {
    ...time,
    clientName: 'Eva',
    clientEmail: 'eva@example.net',
  });
  expect(await ask('lia@example.net')).toEqual([true, 'premi. example, scrivi a lia.v@example.org!']);

  // The artist's name can't be a link either, not even in emails about cancellations.
  const [{ id, startsAt, endsAt }] = await db
    .select()
    .from(calendarEntries)
    .where(eq(calendarEntries.personId, user.id));
  await browser.post(`/studio/calendar/bookings/${id}/status`, { status: 'CANCELLED' });
  const [slot] = await db.insert(openSlots).values({ artistId: artist.id, startsAt, endsAt }).returning();
  await db.insert(openSlotClaims).values({ openSlotId: slot.id, name: 'Noa', email: 'noa@example.net' });
  await browser.call('DELETE', `/studio/open-slots/${slot.id}`);
  await ask('tea@example.net');
  const names = letters.flatMap(({ text }) => text.match(/Oro\. ?example/) ?? []);
  expect(names).toEqual(Array(5).fill('Oro. example'));

  await db.update(users).set({ emailProvenAt: isoNow() }).where(eq(users.id, user.id));
  expect(await ask('ugo@example.net')).toEqual([undefined, 'premi.example, scrivi a lia.v@example.org!']);
});

it('doesn’t limit push notifications for chat messages, however new the artist is', async () => {
  const { user } = await signUp(app);
  const sender = { network: '203.0.113.5', writes: 'toClient' } as const;
  const push = {
    channel: 'PUSH',
    template: 'message',
    data: { stranger: true },
    userId: user.id,
    sender,
  } as const;
  await db.insert(outbox).values(Array.from({ length: 50 }, () => push));
  await releaseThrottled(db, 'PUSH');
  expect(await db.$count(outbox, and(eq(outbox.userId, user.id), isNotNull(outbox.sender)))).toBe(0);
});

it('a stranger can’t use up the rate limit of someone else’s email address', async () => {
  const { slug } = await newArtist(db);
  const join = async (remoteAddress: string) => {
    const payload = { name: 'Ada', email: 'ada@example.net' };
    const call = { method: 'POST', url: `/api/waitlist/${slug}`, payload, remoteAddress } as const;
    return (await app.inject(call)).statusCode;
  };
  expect(await join('203.0.113.1')).toBe(204);
  await db
    .update(rateCounters)
    .set({ hits: 30 })
    .where(like(rateCounters.key, 'visitorWrite % ada@example.net%'));
  expect([await join('203.0.113.1'), await join('203.0.113.2')]).toEqual([429, 204]);
});

it('stops holding flash designs for requests from a network that has reached the limit', async () => {
  const artist = await newArtist(db);
  const wall = ['Rosa', 'Lupo'].map((title) => ({ artistId: artist.id, title, priceCents: 9000, sizeCm: 8 }));
  const [rose, wolf] = await db.insert(flashDesigns).values(wall).returning();
  const ask = async ({ id: sourceFlashId }: typeof rose) => {
    const asked = { entryMode: 'FLASH', sourceFlashId, targetArtistId: artist.id } as const;
    const draft = { ...asked, timeWindow: 'FLEXIBLE', status: 'DRAFT', sentAt: null } as const;
    const { publicToken } = await newProject(db, draft);
    const payload = { contactName: 'Mia', contactEmail: 'mia@example.org' };
    const url = `/api/projects/${publicToken}/send`;
    const headers = { 'idempotency-key': randomUUID() };
    return (await app.inject({ method: 'POST', url, headers, payload })).statusCode;
  };
  expect([await ask(rose), await ask(rose)]).toEqual([200, 409]);
  await db.update(rateCounters).set({ hits: 200 }).where(like(rateCounters.key, 'hold %'));
  expect([await ask(wolf), await ask(wolf), await ask(rose)]).toEqual([200, 200, 409]);
});

it('limits invitations more strictly until the sender’s email address is verified', async () => {
  const studio = await newStudio(db, { name: 'Premi.Gratis' });
  const { browser, user } = await joinStudio(app, db, studio.id, 'OWNER', { name: 'www.premi.example' });
  let count = 0;
  const invite = async () => {
    const body = { name: 'Mia', role: 'RECEPTION', email: `mia${count++}@example.org` };
    return (await browser.post(`/studios/${studio.id}/team`, body)).statusCode;
  };
  const statuses = [];
  for (let turn = 0; turn <= 20; turn++) statuses.push(await invite());
  expect([statuses[19], statuses[20]]).toEqual([200, 429]);
  // Changing the role sends the invitation again, so it is limited too.
  const [{ id }] = await db.select().from(studioMembers).where(eq(studioMembers.status, 'INVITED'));
  const changed = await browser.call('PATCH', `/studios/${studio.id}/team/${id}`, { role: 'ARTIST' });
  expect(changed.statusCode).toBe(429);
  const [{ data }] = await db.select().from(outbox).where(eq(outbox.template, 'invitation'));
  const { lines } = TEMPLATES.invitation.write(data as TemplateData<'invitation'>);
  expect(lines[0]).toBe('Qualcuno ti invita a lavorare con uno studio su Vellora.');

  await db.update(users).set({ emailProvenAt: isoNow() }).where(eq(users.id, user.id));
  expect(await invite()).toBe(200);
  await db.update(rateCounters).set({ hits: 400 }).where(like(rateCounters.key, 'invitation%'));
  expect(await invite()).toBe(429);
});

it('limits how many studios one user can open', async () => {
  const { browser } = await signUp(app);
  const open = async (street: number) =>
    (await browser.post('/studios', { name: 'Ago', address: `Via Roma ${street}, Milano` })).statusCode;
  expect(await open(1)).toBe(200);
  await db.update(rateCounters).set({ hits: 19 }).where(like(rateCounters.key, 'newStudio%'));
  expect([await open(2), await open(3)]).toEqual([200, 429]);
});

it('limits password attempts per network, even across accounts', async () => {
  const signIn = async (email: string, url = '/api/auth/login') => {
    const payload = { email, password: 'password1', native: false, name: 'Ida Blu', intent: 'CLIENT' };
    return (await app.inject({ method: 'POST', url, payload })).statusCode;
  };
  expect(await signIn('first@example.org')).toBe(401);
  await db.update(rateCounters).set({ hits: 999 }).where(like(rateCounters.key, 'signIn % 127.0.0.1'));
  await db.delete(rateCounters).where(like(rateCounters.key, '%@%'));
  expect([await signIn('second@example.org'), await signIn('third@example.org')]).toEqual([401, 429]);
  // Signing up with an existing email address checks the password too.
  const { user } = await signUp(app);
  expect(await signIn(user.email, '/api/auth/register')).toBe(429);
});

it('delays emails that are over a limit instead of refusing the request, but not forever', async () => {
  const { browser, user } = await signUp(app, { intent: 'ARTIST' });
  const [artist] = await db.select().from(artists).where(eq(artists.userId, user.id));
  const readers = ['a', 'b', 'c'].map((name) => `${name}@example.net`);
  const submissionIds: string[] = [];
  for (const contactEmail of readers) submissionIds.push((await newRequest(db, artist, { contactEmail })).id);
  const hour = { key: `MAIL toClient ${HOUR} ${user.id}`, windowStart: isoNow(-10 * MINUTE), hits: 998 };
  await db.insert(rateCounters).values(hour);

  const declined = { submissionIds, reason: 'STYLE', suggestAlternatives: false };
  expect((await browser.post('/studio/requests/decline-many', declined)).statusCode).toBe(200);
  // Skip the delay in which the artist could undo the action.
  await db.update(outbox).set({ sendAfter: isoNow() });
  const all = async () => (await areWaiting(...readers)).sort();
  expect(await all()).toEqual([false, false, true]);
  const [waiting] = await db
    .select()
    .from(outbox)
    .where(and(isNotNull(outbox.sender), inArray(outbox.toEmail, readers)));
  expect(Date.parse(waiting.sendAfter) - Date.now()).toBeGreaterThan(45 * MINUTE);

  await db.update(outbox).set({ sendAfter: isoNow(), createdAt: isoNow(-7 * DAY) });
  expect(await all()).toEqual([false, false]);
});

it('sends delayed emails first to the client whose appointment comes first', async () => {
  const { browser, user } = await signUp(app, { intent: 'ARTIST' });
  const hour = { key: `MAIL toStranger ${HOUR} ${user.id}`, windowStart: isoNow(-10 * MINUTE), hits: 119 };
  await db.insert(rateCounters).values(hour);
  for (const [day, clientEmail] of [30, 2].map((day) => [day, `day${day}@example.com`] as const)) {
    const time = { startsAt: isoNow(day * DAY), durationMin: 60, status: 'CONFIRMED' };
    await browser.post('/studio/calendar/bookings', { clientName: 'Leo', clientEmail, ...time });
  }
  expect(await areWaiting('day30@example.com', 'day2@example.com')).toEqual([true, false]);
});

it('limits emails to a stranger when a studio is renamed again and again', async () => {
  const { browser } = await signUp(app, { intent: 'ARTIST', studioName: 'Ago', city: 'Torino' });
  const entered = { clientName: 'Leo', clientEmail: 'leo@example.com', status: 'CONFIRMED' };
  const time = { startsAt: isoNow(2 * DAY), durationMin: 60 };
  await browser.post('/studio/calendar/bookings', { ...entered, ...time });
  const opened = await browser.post('/studios', { name: 'Ago', address: 'Via Po 1, Torino' });
  const { studio } = opened.json<CreatedStudio>();
  expect((await areWaiting('leo@example.com')).at(-1)).toBe(false);
  await db.update(outbox).set({ sentAt: isoNow() });
  await db
    .update(rateCounters)
    .set({ hits: 60 })
    .where(like(rateCounters.key, 'MAIL toClient%leo@example.com%'));
  expect((await browser.call('PATCH', `/studios/${studio.id}`, { name: 'Premi' })).statusCode).toBe(200);
  expect((await areWaiting('leo@example.com')).at(-1)).toBe(true);
});

it('limits emails to a guest who is offered one role after another', async () => {
  const studio = await newStudio(db);
  const { browser, user } = await joinStudio(app, db, studio.id, 'OWNER');
  const guest = await joinStudio(app, db, studio.id, 'GUEST', { intent: 'ARTIST' });
  const offer = async (role: string) => {
    const changed = await browser.call('PATCH', `/studios/${studio.id}/team/${guest.id}`, { role });
    return [changed.statusCode, (await areWaiting(guest.user.email)).at(-1)];
  };
  expect(await offer('ARTIST')).toEqual([204, false]);
  await db
    .update(rateCounters)
    .set({ hits: 60 })
    .where(like(rateCounters.key, `MAIL toClient%${guest.user.email} ${user.id}`));
  expect(await offer('MANAGER')).toEqual([204, true]);
});

it('doesn’t count failed sign-ups towards the limit of their network', async () => {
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

it('limits how many different email addresses can be entered from one network per hour', async () => {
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
});
