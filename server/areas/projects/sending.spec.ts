import { and, eq, isNull, like } from 'drizzle-orm';
import { describe, expect, it } from 'vitest';
import type { Project, SendResult } from '../../../contract/projects.ts';
import { linkHash } from '../../auth/tokens.ts';
import { isoNow } from '../../base/clock.ts';
import { outbox, rateCounters, users } from '../../database/schema/accounts.ts';
import { artists, artistSettings, flashDesigns } from '../../database/schema/artists.ts';
import { calendarEntries } from '../../database/schema/calendar.ts';
import { projects, submissions } from '../../database/schema/projects.ts';
import { enterAppointment } from '../../submissions/appointments/appointments.ts';
import { ask } from '../../submissions/proposals/questions.ts';
import { openTestApp } from '../../testing.ts';
import { Browser, PASSWORD, signUp } from '../../testing/people.ts';
import { inDays, newArtist } from '../../testing/submissions.ts';
import { requestDetail } from '../requests/records.ts';

const { app, db } = await openTestApp();
const { app: limited, db: rows } = await openTestApp({ rateLimits: true });
const guest = new Browser(app);
const MARTA = { contactName: 'Marta Rossi', contactEmail: 'Marta@Example.org', contactPhone: '333 1234567' };

async function draft(body: object = {}, browser = guest): Promise<string> {
  const { publicToken } = (await browser.post('/projects', body)).json<Project>();
  const answers = { zoneSlugs: ['sterno'], radiusKm: 50, timeWindow: 'ASAP', sizeCm: 9 };
  await browser.call('PATCH', `/projects/${publicToken}`, answers);
  return publicToken;
}

const requestsOf = async (token: string) =>
  db
    .select({ id: submissions.id, state: submissions.state })
    .from(submissions)
    .innerJoin(projects, eq(projects.id, submissions.projectId))
    .where(eq(projects.publicToken, token));

describe('sending a project', () => {
  it('creates one request per artist, and mails the guest a link to the project', async () => {
    const chosen = [await newArtist(db), await newArtist(db)];
    const token = await draft();
    const answer = await guest.post(`/projects/${token}/send`, {
      artistIds: chosen.map(({ id }) => id),
      ...MARTA,
    });
    const result = answer.json<SendResult>();
    // Contact details aren't returned, because the mailed link may be forwarded.
    expect(result).toMatchObject({ sent: 2, project: { status: 'SENT', missing: [], contact: null } });
    const [stored] = await db.select().from(projects).where(eq(projects.publicToken, token));
    expect([stored.contactName, stored.contactEmail, stored.contactPhone]).toEqual([
      ...['Marta Rossi', 'marta@example.org', '333 1234567'],
    ]);
    expect(result.project.sent?.artists).toEqual(result.artists);
    expect((await requestsOf(token)).map(({ state }) => state)).toEqual(['NEW', 'NEW']);
    const mails = await db.select().from(outbox).where(eq(outbox.template, 'project-sent'));
    expect(mails).toMatchObject([
      { toEmail: 'marta@example.org', data: { token, sentTo: 'Nina Ferri · Nina Ferri', isPlain: true } },
    ]);
  });

  it('is idempotent, even for concurrent requests', async () => {
    const { id } = await newArtist(db);
    const token = await draft();
    const send = () => guest.post(`/projects/${token}/send`, { artistIds: [id], ...MARTA });
    const answers = await Promise.all([send(), send(), send()]);
    const bodies = [...answers, await send()].map((answer) => answer.json());
    expect(bodies[0].sent).toBe(1);
    expect(new Set(bodies.map((body) => JSON.stringify(body))).size).toBe(1);
    expect(await requestsOf(token)).toHaveLength(1);
  });

  it('is rate-limited per email address, whoever types it', async () => {
    const { browser: artist } = await signUp(limited, { intent: 'ARTIST' });
    const { browser: client, user } = await signUp(limited);
    const artistIds = [(await newArtist(rows)).id];
    const send = async (who: Browser, contact = {}) => {
      const sent = await who.post(`/projects/${await draft({}, who)}/send`, { artistIds, ...contact });
      return sent.statusCode;
    };
    expect(await send(artist, MARTA)).toBe(200);
    const counted = like(rateCounters.key, 'visitorWrite%marta@example.org%');
    await rows.update(rateCounters).set({ hits: 28 }).where(counted);
    // Failed requests don't count towards the limit.
    for (let turn = 0; turn < 3; turn++) await client.post('/projects/none/send', MARTA);
    expect([await send(client, MARTA), await send(client, MARTA)]).toEqual([200, 200]);
    expect([await send(artist, MARTA), await send(client)]).toEqual([429, 200]);

    // Strangers can't use up the limit for somebody's own email address.
    const own = { ...MARTA, contactEmail: user.email };
    expect(await send(artist, own)).toBe(200);
    await rows
      .update(rateCounters)
      .set({ hits: 30 })
      .where(like(rateCounters.key, `visitorWrite%${user.email}%`));
    expect([await send(artist, own), await send(client, own)]).toEqual([429, 200]);
  });

  it('returns the reason when it fails, and sends nothing', async () => {
    const artist = await newArtist(db);
    const hidden = await newArtist(db);
    await db.update(artists).set({ published: false }).where(eq(artists.id, hidden.id));
    const token = await draft();
    const artistIds = [artist.id];
    const cases: [object, number, string][] = [
      [{ ...MARTA }, 400, 'INVALID'],
      [{ ...MARTA, artistIds: [artist.id, artist.id] }, 400, 'INVALID'],
      [{ ...MARTA, artistIds: [artist.id, hidden.id] }, 409, 'TARGET_CLOSED'],
      [{ artistIds, contactName: 'Marta' }, 400, 'CONTACT_REQUIRED'],
      [{ artistIds, contactName: ' ', contactEmail: 'a@example.org' }, 400, 'CONTACT_REQUIRED'],
      [{ artistIds, contactName: 'Marta', contactEmail: 'marta' }, 400, 'EMAIL_INVALID'],
      [
        { ...MARTA, artistIds, contactPhone: '333 1234567, dopo le 18 oppure su WhatsApp' },
        400,
        'PHONE_TOO_LONG',
      ],
    ];
    for (const [body, status, code] of cases) {
      const answer = await guest.post(`/projects/${token}/send`, body);
      expect([body, answer.statusCode, answer.json().code]).toEqual([body, status, code]);
    }
    await guest.call('PATCH', `/projects/${token}`, { zoneSlugs: [], radiusKm: null });
    const incomplete = await guest.post(`/projects/${token}/send`, { artistIds, ...MARTA });
    expect(incomplete.json()).toMatchObject({ code: 'BRIEF_INCOMPLETE', missing: ['ZONE', 'TRAVEL'] });
    expect(await requestsOf(token)).toEqual([]);
    expect((await guest.get(`/projects/${token}`)).json().status).toBe('DRAFT');
  });

  it('reserves a design for one client only', async () => {
    const artist = await newArtist(db);
    const [{ id }] = await db
      .insert(flashDesigns)
      .values({ artistId: artist.id, title: 'Falena', priceCents: 18_000, sizeCm: 9 })
      .returning();
    const tokens = await Promise.all([1, 2, 3].map(() => draft({ entryMode: 'FLASH', sourceFlashId: id })));
    const answers = await Promise.all(tokens.map((token) => guest.post(`/projects/${token}/send`, MARTA)));
    expect(answers.map(({ statusCode }) => statusCode).sort()).toEqual([200, 409, 409]);
    const winner = answers.find(({ statusCode }) => statusCode === 200)?.json<SendResult>();
    expect(Date.parse(winner?.project.source?.holdUntil ?? '')).toBeGreaterThan(Date.now());
    const refused = answers.filter(({ statusCode }) => statusCode === 409);
    expect(refused.map((answer) => answer.json().code)).toEqual(['FLASH_TAKEN', 'FLASH_TAKEN']);
  });

  it('shows the artist which design is requested', async () => {
    const artist = await newArtist(db);
    const design = { title: 'Falena', imageUrl: '/media/falena.webp', priceCents: 18_000, sizeCm: 9 };
    const [{ id: sourceFlashId }] = await db
      .insert(flashDesigns)
      .values({ artistId: artist.id, ...design })
      .returning();
    const token = await draft({ entryMode: 'FLASH', sourceFlashId });
    await guest.post(`/projects/${token}/send`, MARTA);
    const [{ id }] = await requestsOf(token);
    const { title, conceptText, references, source } = await requestDetail(db, artist.id, id);
    expect([title, conceptText, source?.title, references]).toEqual([
      'Falena',
      'Falena',
      'Falena',
      [{ url: expect.stringContaining('falena.webp'), kind: 'REFERENCE' }],
    ]);
  });

  it('shortens a design’s title to the maximum for projects', async () => {
    const { id: artistId } = await newArtist(db);
    const title = 'Rondine e peonia '.repeat(7).trim();
    const [{ id: sourceFlashId }] = await db
      .insert(flashDesigns)
      .values({ artistId, title, priceCents: 18_000, sizeCm: 9 })
      .returning();
    const token = await draft({ entryMode: 'FLASH', sourceFlashId });
    expect((await guest.post(`/projects/${token}/send`, MARTA)).statusCode).toBe(200);
    const [{ id }] = await requestsOf(token);
    expect((await requestDetail(db, artistId, id)).title).toBe(title.slice(0, 80));
    expect((await guest.post(`/projects/${token}/duplicate`, {})).json<Project>().title).toBeNull();
  });

  it('reaches the artist it is addressed to, even while their books are closed', async () => {
    const artist = await newArtist(db, { booksOpen: false });
    const token = await draft({ entryMode: 'DIRECT', targetArtistSlug: artist.slug });
    expect((await guest.post(`/projects/${token}/send`, MARTA)).json().artists).toMatchObject([
      { slug: artist.slug, booksStatus: 'CLOSED' },
    ]);
  });

  it('uses the account’s name and email address, and makes the account the owner', async () => {
    const { browser, user } = await signUp(app, { name: 'Luca Ferri' });
    const artist = await newArtist(db);
    const token = await draft({}, browser);
    const answer = await browser.post(`/projects/${token}/send`, { artistIds: [artist.id] });
    expect(answer.statusCode).toBe(200);
    const told = and(eq(outbox.toEmail, user.email), eq(outbox.template, 'project-sent'));
    expect(await db.$count(outbox, told)).toBe(0);
    const [stored] = await db.select().from(projects).where(eq(projects.publicToken, token));
    expect(stored).toMatchObject({
      ...{ ownerId: user.id, contactName: 'Luca Ferri', contactEmail: user.email, contactPhone: null },
    });
  });

  it('closes an artist’s books when they reach their limit', async () => {
    const artist = await newArtist(db, { requestLimit: 1, closeAtLimit: true });
    await guest.post(`/projects/${await draft()}/send`, { artistIds: [artist.id], ...MARTA });
    const [settings] = await db.select().from(artistSettings).where(eq(artistSettings.artistId, artist.id));
    expect(settings).toMatchObject({ booksOpen: false, booksClosedBy: 'LIMIT' });
  });
});

describe('a client’s projects', () => {
  it('are those of the account and the device, but nobody else’s', async () => {
    const owner = await signUp(app);
    const other = await signUp(app);
    const [own, foreign, free] = [
      await draft({}, owner.browser),
      await draft({}, other.browser),
      await draft(),
    ];
    const list = async (browser: Browser, tokens: string[]) => {
      const answer = await browser.get(`/me/projects?tokens=${tokens}`);
      return answer.json<Project[]>().map(({ publicToken }) => publicToken);
    };
    expect(await list(guest, [])).toEqual([]);
    expect(await list(guest, [own, free, 'nessuno'])).toEqual([free, own]);
    expect(await list(owner.browser, [foreign, free])).toEqual([free, own]);
  });

  it('include those sent as a guest, even without their link, once the email address is verified', async () => {
    const artistIds = [(await newArtist(db)).id];
    const contact = { contactName: 'Ida', contactEmail: 'ida@example.org' };
    const other = await signUp(app);
    const [lost, foreign] = [await draft(), await draft({}, other.browser)];
    await guest.post(`/projects/${lost}/send`, { artistIds, ...contact });
    await other.browser.post(`/projects/${foreign}/send`, { artistIds, ...contact });

    const { browser, user } = await signUp(app, { email: contact.contactEmail });
    expect((await browser.get('/me/projects')).json()).toEqual([]);
    await db.update(users).set({ emailProvenAt: isoNow() }).where(eq(users.id, user.id));
    expect((await browser.get('/me/projects')).json()).toMatchObject([{ publicToken: lost }]);
  });

  it('are claimed at sign-in: drafts by whoever signs in, sent projects only by their sender', async () => {
    const artist = await newArtist(db);
    const [begun, sent] = [await draft(), await draft()];
    await guest.post(`/projects/${sent}/send`, { artistIds: [artist.id], ...MARTA });
    const [{ id }] = await requestsOf(sent);
    await db.insert(calendarEntries).values({
      personId: artist.userId,
      kind: 'BOOKING',
      submissionId: id,
      calendarKey: `key-${id}`,
      startsAt: inDays(3, 10),
      endsAt: inDays(3, 12),
      notes: 'Segreto',
      clientName: 'Marta',
    });

    const claim = async (who: Browser) =>
      (await who.post('/me/projects/claim', { tokens: [begun, sent, 'nessuno'] })).json();
    expect((await guest.post('/me/projects/claim', { tokens: [sent] })).statusCode).toBe(401);
    const { browser: artistAccount } = await signUp(app, { intent: 'ARTIST' });
    expect(await claim(artistAccount)).toEqual({ claimed: 0, tokens: [] });
    const { browser: borrower } = await signUp(app);
    for (const claimed of [1, 0]) expect(await claim(borrower)).toEqual({ claimed, tokens: [begun] });
    expect((await borrower.get('/me/appointments')).json().next).toBeNull();

    const { browser: marta } = await signUp(app, { email: 'marta@example.org' });
    expect(await claim(marta)).toEqual({ claimed: 1, tokens: [sent] });
    const { next } = (await marta.get('/me/appointments')).json();
    expect(next).toMatchObject({
      durationMin: 120,
      project: { token: sent },
      artist: { displayName: 'Nina Ferri' },
    });
    expect(JSON.stringify(next)).not.toContain('Segreto');
  });

  it('can be opened by their link in any session once they are sent', async () => {
    const artist = await newArtist(db);
    const { browser: owner, user } = await signUp(app);
    const token = await draft({}, owner);
    const { browser: other } = await signUp(app);
    const { browser: artistAccount } = await signUp(app, { intent: 'ARTIST' });
    const open = () =>
      Promise.all(
        [guest, other, artistAccount].map(async (who) => (await who.get(`/me/projects/${token}`)).statusCode),
      );
    expect(await open()).toEqual([200, 403, 403]);
    await owner.post(`/projects/${token}/send`, { artistIds: [artist.id], contactPhone: '333 555' });
    expect(await open()).toEqual([200, 200, 200]);
    expect((await other.get(`/me/projects?tokens=${token}`)).json()).toEqual([]);
    const contactOfCopy = async (who: Browser) =>
      (await who.post(`/projects/${token}/duplicate`)).json<Project>().contact;
    expect([await contactOfCopy(other), await contactOfCopy(owner)]).toEqual([null, null]);
    await db.update(users).set({ emailProvenAt: isoNow() }).where(eq(users.id, user.id));
    expect(await contactOfCopy(owner)).toMatchObject({ email: user.email });

    // If the session ends while a draft is being written, the draft stays on the phone for whoever uses it next.
    const [{ publicToken: copy }] = (await owner.get('/me/projects')).json<Project[]>();
    const contactFor = async (who: Browser) => (await who.get(`/projects/${copy}`)).json<Project>().contact;
    expect([await contactFor(owner), await contactFor(guest)]).toMatchObject([{ phone: '333 555' }, null]);
    await guest.post(`/projects/${copy}/send`, { artistIds: [artist.id], ...MARTA, contactPhone: '' });
    const [sent] = await db.select().from(projects).where(eq(projects.publicToken, copy));
    expect(sent).toMatchObject({ status: 'SENT', contactPhone: null, ownerId: null, sentAsGuest: true });
    expect(JSON.stringify((await owner.get('/me/export')).json())).not.toContain(MARTA.contactEmail);

    await owner.post('/me/artist-profile', { displayName: 'Nora' });
    expect(await contactOfCopy(owner)).toBeNull();
  });

  it('get replies at the account’s current email address, unless the client entered a different one', async () => {
    const artist = await newArtist(db);
    const { browser, user } = await signUp(app);
    const send = async (contact: object) => {
      const token = await draft({}, browser);
      await browser.post(`/projects/${token}/send`, { artistIds: [artist.id], ...contact });
      return (await requestsOf(token))[0].id;
    };
    const ids = [await send({}), await send({ contactEmail: 'lavoro@example.org' })];
    await browser.post('/me/email', { newEmail: 'nuova@example.org', password: PASSWORD });
    const [change] = await db.select().from(outbox).where(eq(outbox.template, 'email-change'));
    await browser.post('/auth/email/confirm', change.data);

    const mails = [];
    for (const id of ids) {
      await ask(db, artist, id, { question: 'Quando?', preset: 'CUSTOM' });
      mails.push(...(await db.select().from(outbox).where(eq(outbox.template, 'question'))));
      await db.delete(outbox).where(eq(outbox.template, 'question'));
    }
    const letters = mails.filter(({ channel }) => channel === 'MAIL');
    expect(letters).toMatchObject([
      { toEmail: 'nuova@example.org', userId: user.id },
      { toEmail: 'lavoro@example.org', userId: user.id },
    ]);
  });

  it('don’t reveal the sender’s contact details or file names to a stranger with a forwarded link', async () => {
    const SARA = { contactName: 'Sara Blu', contactEmail: 'sara@example.org', contactPhone: '333 7654321' };
    const artist = await newArtist(db);
    const sent = await draft();
    const photo = { url: '/img/rose.webp', name: 'Sara.jpg', kind: 'REFERENCE' };
    await guest.post(`/projects/${sent}/references`, photo);
    await guest.post(`/projects/${sent}/send`, { artistIds: [artist.id], ...SARA });
    const { browser: stranger } = await signUp(app, { email: SARA.contactEmail });
    await stranger.post('/me/projects/claim', { tokens: [sent] });
    await stranger.post('/me/email', { newEmail: 'altra@example.org', password: PASSWORD });
    const [change] = await db.select().from(outbox).where(eq(outbox.toEmail, 'altra@example.org'));
    await stranger.post('/auth/email/confirm', change.data);

    const [{ id }] = await requestsOf(sent);
    const startsAt = inDays(3, 10);
    const entered = { clientName: 'Sara Blu', clientEmail: null, clientPhone: null, submissionId: id };
    await enterAppointment(db, artist, { ...entered, startsAt, durationMin: 120, status: 'CONFIRMED' });
    const record = (await stranger.get('/me/export')).json();
    expect([record.projects.length, record.appointments.length]).toEqual([1, 1]);
    expect(JSON.stringify(record)).not.toMatch(/Sara|333 7654321/);
    for (const reader of [stranger, guest]) {
      expect((await reader.get(`/projects/${sent}`)).body).not.toContain('Sara');
    }
    expect((await stranger.post(`/projects/${sent}/duplicate`)).json<Project>().contact).toBeNull();
    const [told] = await db.select().from(outbox).where(eq(outbox.template, 'booked'));
    expect(told.toEmail).toBe(SARA.contactEmail);
  });

  it('send their emails to the guest even if a stranger has claimed them and switched emails off', async () => {
    const artist = await newArtist(db);
    const sent = await draft();
    const contactEmail = 'lea@example.org';
    await guest.post(`/projects/${sent}/send`, { artistIds: [artist.id], ...MARTA, contactEmail });
    const { browser: stranger, user } = await signUp(app, { email: contactEmail });
    await stranger.post('/me/projects/claim', { tokens: [sent] });
    await stranger.call('PUT', '/me/notifications', { off: ['INFO_REQUESTED'] });
    const [{ id }] = await requestsOf(sent);
    const questions = and(eq(outbox.template, 'question'), eq(outbox.userId, user.id));
    const askAgain = async (question: string) => {
      await ask(db, artist, id, { question, preset: 'CUSTOM' });
      const mails = await db.select().from(outbox).where(questions);
      return mails.map(({ channel, toEmail }) => [channel, toEmail]);
    };
    expect(await askAgain('Quanto grande?')).toEqual([['MAIL', contactEmail]]);
    await db.update(users).set({ emailProvenAt: isoNow() }).where(eq(users.id, user.id));
    expect(await askAgain('Quando?')).toHaveLength(1);
  });

  it('can be taken back after a typo in the email address and sent again, which disables the old links', async () => {
    const artist = await newArtist(db);
    const falena = { artistId: artist.id, title: 'Falena', priceCents: 18_000, sizeCm: 9 };
    const [design] = await db.insert(flashDesigns).values(falena).returning();
    const flash = { entryMode: 'FLASH', sourceFlashId: design.id };
    const { publicToken: token } = (await guest.post('/projects', flash)).json<Project>();
    await guest.call('PATCH', `/projects/${token}`, { zoneSlugs: ['polso-dx'], timeWindow: 'ASAP' });
    const send = async (project: string, contactEmail: string) =>
      (await guest.post(`/projects/${project}/send`, { ...MARTA, contactEmail })).statusCode;
    expect(await send(token, 'matra@example.org')).toBe(200);
    const [asked] = await requestsOf(token);
    await ask(db, artist, asked.id, { question: 'Quanto grande?', preset: 'CUSTOM' });

    const secret = 'known-to-the-device-before-it-asks';
    await guest.post(`/me/projects/${token}/take-back`, { secret });
    const copy = (await guest.get(`/projects/${linkHash(secret)}`)).json<Project>();
    expect(copy).toMatchObject({ entryMode: 'FLASH', source: { id: design.id }, contact: null });
    const opened = await Promise.all(
      [`/projects/${token}`, `/me/projects/${token}`].map(async (path) => (await guest.get(path)).statusCode),
    );
    expect(opened).toEqual([404, 404]);
    const toStranger = and(eq(outbox.toEmail, 'matra@example.org'), isNull(outbox.droppedAt));
    expect(await db.$count(outbox, toStranger)).toBe(0);
    expect(await send(copy.publicToken, MARTA.contactEmail)).toBe(200);
    expect((await requestsOf(copy.publicToken)).map(({ state }) => state)).toEqual(['NEW']);

    const [{ id: submissionId }] = await requestsOf(copy.publicToken);
    const time = { startsAt: inDays(3, 10), durationMin: 120, status: 'CONFIRMED' } as const;
    const client = { clientName: 'Marta', clientEmail: null, clientPhone: null };
    await enterAppointment(db, artist, { ...client, ...time, submissionId });
    const refusal = async () =>
      (await guest.post(`/me/projects/${copy.publicToken}/take-back`)).json<{ code: string }>().code;
    expect(await refusal()).toBe('DATE_CHOSEN');
    // The appointment is cancelled, but the artist still has the client's deposit.
    const paid = { status: 'CANCELLED', depositState: 'PAID_VERIFIED', depositCents: 5000 } as const;
    await db.update(calendarEntries).set(paid).where(eq(calendarEntries.submissionId, submissionId));
    expect(await refusal()).toBe('STATE_CHANGED');
  });
});
