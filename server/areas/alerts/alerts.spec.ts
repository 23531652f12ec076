import { and, eq, isNotNull, sql } from 'drizzle-orm';
import { afterEach, describe, expect, it, vi } from 'vitest';
import type { AlertEventPage, AlertRule, Flash } from '../../../contract/discovery.ts';
import { DAY, HOUR, isoNow, MINUTE } from '../../base/clock.ts';
import { outbox, users } from '../../database/schema/accounts.ts';
import { alertEvents, alertRules } from '../../database/schema/alerts.ts';
import {
  artists,
  artistSettings,
  flashDesigns,
  pageSlugs,
  unclaimedProfiles,
  waitlistEntries,
} from '../../database/schema/artists.ts';
import { openSlots, workWindows } from '../../database/schema/calendar.ts';
import { submissions } from '../../database/schema/projects.ts';
import { studioGuests, studioMembers, studios } from '../../database/schema/studios.ts';
import { alertKey } from '../../outbox/alert-links.ts';
import { sendDue } from '../../outbox/send-due.ts';
import type { Letter } from '../../outbox/transport.ts';
import { declineRequests } from '../../submissions/lifecycle/declining.ts';
import { openTestApp } from '../../testing.ts';
import { Browser, signUp } from '../../testing/people.ts';
import { inDays, newArtist, newRequest } from '../../testing/submissions.ts';
import { offerSlot } from '../artist-calendar/slot-offers.ts';
import { changeBooks } from '../artist-work/own-books.ts';
import { fireAlerts } from './firing.ts';

const { app, db, settings } = await openTestApp();
const guest = new Browser(app);

afterEach(async () => {
  await db.delete(outbox);
  await db.delete(alertRules);
});

async function newDesign(artistId: string, values: Partial<typeof flashDesigns.$inferInsert> = {}) {
  const design = { artistId, title: 'Falena', priceCents: 9000, sizeCm: 8, ...values };
  const [{ id }] = await db.insert(flashDesigns).values(design).returning();
  return id;
}

const ask = async (who: Browser, body: object) => (await who.post('/alerts', body)).json<AlertRule>();

/** Recipients of all queued alert mails, without push notifications. */
async function written(): Promise<(string | null)[]> {
  const rows = await db.select().from(outbox).where(eq(outbox.template, 'alert'));
  return rows.flatMap(({ toEmail }) => toEmail ?? []).sort();
}

async function letters(): Promise<Letter[]> {
  const sent: Letter[] = [];
  const sendLetter = async (letter: Letter) => void sent.push(letter);
  const { webOrigin, sessionSecret: secret } = settings;
  await sendDue({ db, webOrigin, secret, sendLetter, log: app.log });
  return sent;
}

describe('an alert rule', () => {
  it('belongs to the signed-in account, or to the email address entered', async () => {
    const artist = await newArtist(db);
    const { browser, user } = await signUp(app);
    const books = { kind: 'ARTIST_BOOKS', artistId: artist.slug };
    const own = await ask(browser, { ...books, email: user.email.toUpperCase() });
    expect(own).toMatchObject({ active: true, artist: { slug: artist.slug, displayName: 'Nina Ferri' } });
    expect((await ask(browser, { ...books, artistId: artist.id })).id).toBe(own.id);
    await ask(browser, { ...books, email: 'friend@example.org' });
    await ask(guest, { ...books, email: 'marta@example.org' });
    const owners = await db.select().from(alertRules).orderBy(alertRules.createdAt);
    expect(owners.map(({ userId, email }) => userId ?? email)).toEqual([
      user.id,
      'friend@example.org',
      'marta@example.org',
    ]);
    expect((await browser.get('/alerts')).json()).toMatchObject([{ id: own.id }]);
  });

  it.each([
    ['a guest without an email address', { kind: 'ARTIST_BOOKS', artistId: 'x' }, 400, 'EMAIL_INVALID'],
    [
      'a guest who wants alerts for a city',
      { kind: 'GUEST_SPOT_CITY', city: 'Roma' },
      401,
      'SIGN_IN_REQUIRED',
    ],
    [
      'the books of an unknown artist',
      { kind: 'ARTIST_BOOKS', artistId: 'nessuno', email: 'a@b.it' },
      404,
      'NOT_FOUND',
    ],
    [
      'an unclaimed page that doesn’t exist',
      { kind: 'ARTIST_CLAIMED', unclaimedSlug: 'x', email: 'a@b.it' },
      404,
      'NOT_FOUND',
    ],
    ['a missing kind', { email: 'a@b.it' }, 400, 'INVALID'],
  ])('is refused for %s', async (_case, body, status, code) => {
    const answer = await guest.post('/alerts', body);
    expect([answer.statusCode, answer.json().code]).toEqual([status, code]);
  });

  it('needs a known city for a style radar, but not for guest spots', async () => {
    const { browser } = await signUp(app);
    const radar = { kind: 'STYLE_RADAR', styleSlug: 'japanese', radiusKm: 50, city: 'milan' };
    expect(await ask(browser, radar)).toMatchObject({ style: { slug: 'giapponese' }, city: 'Milano' });
    expect(await ask(browser, { ...radar, city: 'Atlantide' })).toMatchObject({ code: 'CITY_UNKNOWN' });
    const guests = { kind: 'GUEST_SPOT_CITY', city: 'Quarto Oggiaro' };
    expect(await ask(browser, guests)).toMatchObject({ city: 'Quarto Oggiaro', style: null });
  });

  it('shows its creation date to its owner, but not to guests who enter the same email address', async () => {
    const artist = await newArtist(db);
    const { browser } = await signUp(app);
    const books = { kind: 'ARTIST_BOOKS', artistId: artist.id };
    await ask(browser, books);
    await ask(guest, { ...books, email: 'marta@example.org' });
    const createdAt = isoNow(-9 * DAY);
    await db.update(alertRules).set({ createdAt, activeSince: createdAt, active: false });
    const own = await ask(browser, books);
    expect([own.active, own.createdAt, own.activeSince > createdAt]).toEqual([true, createdAt, true]);
    const foreign = await ask(guest, { ...books, email: 'marta@example.org' });
    expect(foreign.createdAt > isoNow(-MINUTE)).toBe(true);
  });

  it('can only be paused or deleted by its owner, or with the key for its email address', async () => {
    const artist = await newArtist(db);
    const { browser, user } = await signUp(app);
    const stranger = await signUp(app);
    const books = { kind: 'ARTIST_BOOKS', artistId: artist.id };
    const own = await ask(browser, books);
    const left = await ask(guest, { ...books, email: 'marta@example.org' });
    const key = new URLSearchParams({
      email: 'marta@example.org',
      t: alertKey(settings.sessionSecret, 'marta@example.org'),
    });
    const pause = async (who: Browser, id: string, query = '') =>
      (await who.call('PATCH', `/alerts/${id}?${query}`, { active: false })).statusCode;
    expect([
      await pause(stranger.browser, own.id),
      await pause(guest, own.id),
      await pause(browser, own.id),
      // With a key in the URL, the session is ignored.
      await pause(browser, own.id, `${key}`),
      await pause(browser, left.id, `${key}`),
      await pause(browser, own.id, 'email=marta@example.org&t=wrong'),
    ]).toEqual([404, 401, 200, 404, 200, 403]);

    await stranger.browser.call('DELETE', `/alerts/${own.id}`);
    expect(await db.$count(alertRules)).toBe(2);
    expect((await guest.call('DELETE', `/alerts/${left.id}?${key}`)).statusCode).toBe(204);
    expect((await guest.get(`/alerts?${key}`)).json()).toEqual([]);

    // The key also lists rules that a guest created with the account's email address. The session alone doesn't, as the
    // address isn't verified.
    await ask(guest, { ...books, email: user.email });
    const list = async (query = '') => (await browser.get(`/alerts${query}`)).json<AlertRule[]>().length;
    const t = alertKey(settings.sessionSecret, user.email);
    const opened = await browser.get(
      `/alerts/open?${new URLSearchParams({ email: user.email, t, lang: 'de' })}`,
    );
    const { search } = new URL(opened.headers.location ?? '');
    expect(search).toContain('lang=de');
    expect([await list(search), await list()]).toEqual([2, 1]);
  });
});

describe('a radar', () => {
  const RADAR = { kind: 'STYLE_RADAR', styleSlug: 'blackwork', radiusKm: 50, city: 'Milano' };
  afterEach(async () => {
    for (const news of [flashDesigns, workWindows, studioGuests]) await db.delete(news);
  });

  /** Signs up a user whose rules have been active for an hour. */
  async function watcher(...rules: object[]) {
    const { browser, user } = await signUp(app);
    for (const rule of rules) await ask(browser, rule);
    await db
      .update(alertRules)
      .set({ activeSince: isoNow(-HOUR) })
      .where(eq(alertRules.userId, user.id));
    const events = async () => (await browser.get('/me/alert-events')).json<AlertEventPage>().items;
    return { browser, user, events };
  }

  async function artistIn(citySlug: string, styleSlugs = ['blackwork']) {
    const artist = await newArtist(db);
    await db.update(artists).set({ city: citySlug, citySlug, styleSlugs }).where(eq(artists.id, artist.id));
    return artist;
  }

  it('sends one alert for a new design in its style and range', async () => {
    const { browser, user, events } = await watcher(RADAR, { ...RADAR, radiusKm: 100 });
    const near = await artistIn('monza');
    await newDesign(near.id, { styleSlug: 'fineline' });
    await newDesign(near.id, { styleSlug: 'blackwork', createdAt: isoNow(-2 * HOUR) });
    await newDesign(near.id, { styleSlug: 'blackwork', status: 'SOLD' });
    await newDesign((await artistIn('roma')).id, { styleSlug: 'blackwork' });
    await fireAlerts(db);
    expect(await written()).toEqual([]);

    await newDesign(near.id, { styleSlug: 'blackwork' });
    await fireAlerts(db);
    await fireAlerts(db);
    expect(await written()).toEqual([user.email]);
    const [event, ...others] = await events();
    expect(others).toEqual([]);
    expect(event).toMatchObject({ kind: 'NEW_FLASH', target: { kind: 'FLASH' } });
    expect(event.data).toEqual({ style: { slug: 'blackwork', name: 'Blackwork' }, km: expect.any(Number) });

    // The mail's unsubscribe link needs no session, and paused rules send no more alerts.
    const [letter] = (await letters()).slice(-1);
    expect(letter).toMatchObject({ to: user.email, subject: 'Nuovo flash blackwork di Nina Ferri' });
    const { location = '' } = (await guest.get(/\/api(\/alerts\/open\S+)/.exec(letter.text)?.[1] ?? ''))
      .headers;
    const [, key] = String(location).split('?');
    for (const { id } of (await guest.get(`/alerts?${key}`)).json<AlertRule[]>()) {
      await guest.call('PATCH', `/alerts/${id}?${key}`, { active: false });
    }
    expect((await browser.get('/alerts')).json()).toMatchObject([{ active: false }, { active: false }]);
    await newDesign(near.id, { styleSlug: 'blackwork' });
    await fireAlerts(db);
    expect(await events()).toHaveLength(1);
  });

  it('mails at most ten designs per artist a day, but lists all of them', async () => {
    const { browser } = await watcher(RADAR);
    const artist = await artistIn('monza');
    for (let count = 0; count < 12; count++) await newDesign(artist.id, { styleSlug: 'blackwork' });
    await fireAlerts(db);
    expect(await written()).toHaveLength(10);
    const listed = (await browser.get('/me/alert-events')).json<AlertEventPage>().items;
    expect(listed).toHaveLength(12);
    await newDesign((await artistIn('monza')).id, { styleSlug: 'blackwork' });
    await fireAlerts(db);
    expect(await written()).toHaveLength(11);
  });

  it('finds a design whose style is added later', async () => {
    const { user } = await watcher(RADAR);
    const id = await newDesign((await artistIn('monza')).id);
    await fireAlerts(db);
    await db.update(flashDesigns).set({ styleSlug: 'blackwork' }).where(eq(flashDesigns.id, id));
    await fireAlerts(db);
    expect(await written()).toEqual([user.email]);
  });

  it('still finds new designs when the search for open slots fails', async () => {
    const { user } = await watcher(RADAR);
    await newDesign((await artistIn('monza')).id, { styleSlug: 'blackwork' });
    await db.execute(sql`ALTER TABLE open_slots RENAME TO mislaid`);
    const fault = await fireAlerts(db).catch(String);
    await db.execute(sql`ALTER TABLE mislaid RENAME TO open_slots`);
    expect(fault).toContain('open_slots');
    expect(await written()).toEqual([user.email]);
  });

  it('still alerts other users when one deletes their account during the run', async () => {
    const [leaving, { user }] = [await watcher(RADAR), await watcher(RADAR)];
    await newDesign((await artistIn('monza')).id, { styleSlug: 'blackwork' });
    const { transaction } = db;
    const between = vi.spyOn(db, 'transaction').mockImplementationOnce(async (work) => {
      await db.delete(users).where(eq(users.id, leaving.user.id));
      return transaction(work);
    });
    await fireAlerts(db);
    between.mockRestore();
    expect(await written()).toEqual([user.email]);
  });

  it('is switched off by the mail program’s unsubscribe button, with all other rules that matched', async () => {
    const { browser } = await watcher(
      RADAR,
      { ...RADAR, radiusKm: 100 },
      { ...RADAR, styleSlug: 'fineline' },
    );
    await newDesign((await artistIn('monza')).id, { styleSlug: 'blackwork' });
    await fireAlerts(db);
    const [{ headers }] = (await letters()).slice(-1);
    expect(headers).toMatchObject({ 'List-Unsubscribe-Post': 'List-Unsubscribe=One-Click' });
    const link =
      /^<https?:.*(\/api\/alerts\/open\?.*)>$/.exec(Object(headers)['List-Unsubscribe'])?.[1] ?? '';
    const active = async () =>
      (await browser.get('/alerts')).json<AlertRule[]>().filter((rule) => rule.active).length;
    const press = async (url: string, type: string, payload: string) =>
      (await app.inject({ method: 'POST', url, payload, headers: { 'content-type': type } })).statusCode;

    const field = 'List-Unsubscribe=One-Click';
    const urlEncoded = 'application/x-www-form-urlencoded';
    expect((await app.inject(link)).statusCode).toBe(302);
    expect(await press(link.replace('&t=', '&t=x'), urlEncoded, field)).toBe(403);
    expect(await active()).toBe(3);
    expect(await press(link, urlEncoded, field)).toBe(204);
    expect(await active()).toBe(1);
    const parts = `--x\r\nContent-Disposition: form-data; name="List-Unsubscribe"\r\n\r\nOne-Click\r\n--x--`;
    expect(await press(link, 'multipart/form-data; boundary=x', parts)).toBe(204);
  });

  it('sends one alert per guest spot, even if artist and studio both announce it', async () => {
    const ofStyle = await watcher(RADAR, { kind: 'GUEST_SPOT_CITY', city: 'Milano' });
    const ofCity = await watcher({ kind: 'GUEST_SPOT_CITY', city: 'milan' });
    const elsewhere = await watcher({ ...RADAR, city: 'Roma' }, { kind: 'GUEST_SPOT_CITY', city: 'Monza' });
    const dates = { startsAt: inDays(20, 0), endsAt: inDays(23, 0) };
    const blackwork = await artistIn('palermo');
    const fineline = await artistIn('palermo', ['fineline']);
    for (const { id: artistId } of [blackwork, fineline]) {
      const stay = {
        artistId,
        kind: 'GUEST_SPOT',
        title: 'Da Ago',
        city: 'Milano',
        citySlug: 'milano',
      } as const;
      await db.insert(workWindows).values({ ...stay, ...dates });
    }
    await fireAlerts(db);
    const place = { city: 'Milano', citySlug: 'milano' };
    const [studio] = await db
      .insert(studios)
      .values({ slug: 'ago', name: 'Ago', published: true, ...place })
      .returning();
    const [member] = await db
      .insert(studioMembers)
      .values({
        studioId: studio.id,
        userId: blackwork.userId,
        email: 'n@example.org',
        name: 'Nina',
        role: 'GUEST',
        status: 'ACTIVE',
      })
      .returning();
    const guestOfStudio = { studioId: studio.id, memberId: member.id, name: 'Nina' };
    await db.insert(studioGuests).values([
      { ...guestOfStudio, ...dates },
      { ...guestOfStudio, startsAt: inDays(60, 0), endsAt: inDays(61, 0) },
    ]);
    await fireAlerts(db);

    expect(await elsewhere.events()).toEqual([]);
    const told = (await ofCity.events()).map(({ kind, artist, data }) => [
      kind,
      artist?.slug,
      data?.startsAt,
    ]);
    expect(told.sort()).toEqual(
      [
        ['GUEST_SPOT', blackwork.slug, dates.startsAt],
        ['GUEST_SPOT', fineline.slug, dates.startsAt],
        ['GUEST_SPOT', blackwork.slug, inDays(60, 0)],
      ].sort(),
    );
    expect(await ofStyle.events()).toHaveLength(3);
    // Emails to different recipients are sent in any order.
    const texts = (await letters()).map(({ text }) => text);
    expect(texts).toContainEqual(expect.stringContaining('Dove: Ago, Milano'));
  });

  it('finds an open slot in the city where the artist works that day, unless it was withdrawn at once', async () => {
    const { events } = await watcher(RADAR);
    const artist = await artistIn('palermo');
    const stay = {
      artistId: artist.id,
      kind: 'CONVENTION',
      title: 'Expo',
      city: 'Monza',
      citySlug: 'monza',
    } as const;
    await db.insert(workWindows).values({ ...stay, startsAt: inDays(5, 0), endsAt: inDays(7, 0) });
    const slot = (day: number) => ({
      artistId: artist.id,
      startsAt: inDays(day, 10),
      endsAt: inDays(day, 13),
    });
    await db
      .insert(openSlots)
      .values([
        slot(6),
        { ...slot(4), createdAt: isoNow(-5 * MINUTE) },
        { ...slot(5), createdAt: isoNow(-5 * MINUTE), status: 'CLOSED' },
      ]);
    await fireAlerts(db);
    expect(await events()).toEqual([]);
    await db.update(openSlots).set({ createdAt: isoNow(-3 * MINUTE) });
    await fireAlerts(db);
    expect(await events()).toMatchObject([{ kind: 'SLOT_OPEN', data: { startsAt: inDays(6, 10) } }]);
  });

  it('skips users to whom the artist has already offered the slot', async () => {
    const [waiting, other] = [await watcher(RADAR), await watcher(RADAR)];
    const artist = await artistIn('monza');
    const { email, id: userId } = waiting.user;
    const [{ id: entry }] = await db
      .insert(waitlistEntries)
      .values({ artistId: artist.id, userId, email, name: 'Marta' })
      .returning();
    const slot = { artistId: artist.id, startsAt: inDays(6, 10), endsAt: inDays(6, 13) };
    const [{ id }] = await db
      .insert(openSlots)
      .values({ ...slot, createdAt: isoNow(-3 * MINUTE) })
      .returning();
    await offerSlot(db, artist.id, id, { submissionIds: [], waitlistIds: [entry] });
    await fireAlerts(db);
    expect(await written()).toEqual([other.user.email]);
  });
});

it('a slot offer says why it was sent, and lets guests leave the waiting list without an account', async () => {
  const artist = await newArtist(db);
  const [email, yearAgo] = ['marta@example.org', isoNow(-400 * DAY)];
  const entry = { artistId: artist.id, name: 'Marta', email, createdAt: yearAgo };
  const place = { artistId: artist.id, startsAt: inDays(6, 10), endsAt: inDays(6, 13) };
  const [{ id: slotId }] = await db.insert(openSlots).values(place).returning();
  const t = alertKey(settings.sessionSecret, email);
  const link = new URLSearchParams({ email, t });
  const lists = async () => (await guest.get(`/alerts?${link}&waitlists=true`)).json<AlertRule[]>();

  const join = async () => (await db.insert(waitlistEntries).values(entry).returning())[0].id;
  const id = await join();
  await offerSlot(db, artist.id, slotId, { submissionIds: [], waitlistIds: [id] });
  const [{ text, headers }] = await letters();
  expect(text).toContain('nella lista d’attesa di Nina Ferri');
  expect(text).toContain(`Togliti dalla lista d’attesa\n${settings.webOrigin}/api/alerts/open?`);
  expect(await lists()).toMatchObject([{ id, kind: 'WAITLIST', activeSince: yearAgo }]);
  expect((await guest.get(`/alerts?${link}`)).json()).toEqual([]);
  const [, button] = /(\/api\/alerts\/open\?.*)>/.exec(Object(headers)['List-Unsubscribe']) ?? [];
  await app.inject({ method: 'POST', url: button });
  expect(await lists()).toEqual([]);

  await guest.call('DELETE', `/alerts/${await join()}?${link}`);
  expect(await lists()).toEqual([]);
});

describe('an alert for a reserved design', () => {
  it('is sent once after the request for the design is declined, unless that is undone', async () => {
    const artist = await newArtist(db);
    const flashId = await newDesign(artist.id);
    const request = await newRequest(db, artist, { sourceFlashId: flashId, targetArtistId: artist.id });
    const { browser, user } = await signUp(app);
    const rule = await ask(browser, { kind: 'FLASH_AVAILABLE', flashId });
    await ask(guest, { kind: 'FLASH_AVAILABLE', flashId, email: 'marta@example.org' });
    // The user also asked as a guest, before signing up.
    await ask(guest, { kind: 'FLASH_AVAILABLE', flashId, email: user.email });

    await fireAlerts(db);
    await declineRequests(db, artist, [request.id], { reason: 'STYLE', suggestAlternatives: false });
    await fireAlerts(db);
    expect(await written()).toEqual([]);
    await db
      .update(submissions)
      .set({ closedAt: isoNow(-MINUTE) })
      .where(request.where);
    await Promise.all([fireAlerts(db), fireAlerts(db)]);
    await fireAlerts(db);
    expect(await written()).toEqual([user.email, 'marta@example.org'].sort());

    const { items } = (await browser.get('/me/alert-events')).json<AlertEventPage>();
    expect(items).toMatchObject([
      { kind: 'FLASH_AVAILABLE', artist: { slug: artist.slug }, target: { kind: 'FLASH' } },
    ]);
    expect((await browser.get('/alerts')).json()).toMatchObject([{ id: rule.id, active: false }]);
    const [toGuest] = (await letters()).filter(({ to }) => to === 'marta@example.org');
    expect(toGuest.text).toContain(`/app/progetti/brief?flash=${flashId}`);
    const end = /\/api(\/alerts\/open\S+)/.exec(toGuest.text)?.[1] ?? '';
    const { location = '' } = (await guest.get(end)).headers;
    expect((await guest.get(`/alerts?${String(location).split('?')[1]}`)).json()).toHaveLength(1);

    await db.update(flashDesigns).set({ status: 'SOLD' }).where(eq(flashDesigns.id, flashId));
    const again = await browser.call('PATCH', `/alerts/${rule.id}`, { active: true });
    expect(again.json().code).toBe('ALERT_POINTLESS');
  });

  it('is sent when a client’s hold expires, but not while the artist reserves the design', async () => {
    const artist = await newArtist(db);
    const [held, reserved, expired] = [
      await newDesign(artist.id),
      await newDesign(artist.id),
      await newDesign(artist.id),
    ];
    await newRequest(db, artist, { sourceFlashId: held, targetArtistId: artist.id });
    const over = { status: 'RESERVED', reservedUntil: isoNow(-HOUR) } as const;
    await db.update(flashDesigns).set(over).where(eq(flashDesigns.id, held));
    await db.update(flashDesigns).set(over).where(eq(flashDesigns.id, reserved));
    const ended = { availableUntil: isoNow(-HOUR) };
    await db.update(flashDesigns).set(ended).where(eq(flashDesigns.id, expired));
    for (const flashId of [held, reserved]) {
      await ask(guest, { kind: 'FLASH_AVAILABLE', flashId, email: `${flashId}@example.org` });
    }
    const states = [held, reserved, expired].map(async (id) => {
      const { status, reservedUntil } = (await guest.get(`/flash/${id}`)).json<Flash>();
      return [status, reservedUntil];
    });
    expect(await Promise.all(states)).toEqual([
      ['AVAILABLE', null],
      ['RESERVED', over.reservedUntil],
      ['ARCHIVED', null],
    ]);
    await fireAlerts(db);
    expect(await written()).toEqual([`${held}@example.org`]);
  });
});

describe('an alert for an artist’s books', () => {
  it('is sent to accounts on every opening, but to guests only once', async () => {
    const artist = await newArtist(db, { booksOpen: false, booksClosedAt: isoNow(-DAY) });
    const { browser, user } = await signUp(app);
    const quiet = await signUp(app);
    await db
      .update(users)
      .set({ notificationsOff: ['ALERT_MATCH'] })
      .where(eq(users.id, quiet.user.id));
    const books = { kind: 'ARTIST_BOOKS', artistId: artist.id };
    for (const who of [browser, quiet.browser]) await ask(who, books);
    await ask(guest, { ...books, email: 'marta@example.org' });
    const set = (values: Partial<typeof artistSettings.$inferInsert>) =>
      db.update(artistSettings).set(values).where(eq(artistSettings.artistId, artist.id));

    await fireAlerts(db);
    expect(await written()).toEqual([]);
    await set({ booksOpen: true });
    await fireAlerts(db);
    await fireAlerts(db);
    expect(await written()).toEqual([user.email, 'marta@example.org'].sort());
    expect(await db.$count(alertEvents, eq(alertEvents.userId, quiet.user.id))).toBe(1);

    // Until the artist's email address is verified, links are removed from the mail's texts.
    const plain = and(isNotNull(outbox.toEmail), sql`(${outbox.data} ->> 'isPlain')::boolean`);
    expect(await db.$count(outbox, plain)).toBe(2);
    await db.update(users).set({ emailProvenAt: isoNow() }).where(eq(users.id, artist.userId));

    // The books close on their end date, then reopen.
    await set({ booksUntil: isoNow(-1), booksOpenedAt: isoNow(-HOUR) });
    await fireAlerts(db);
    await set({ booksUntil: isoNow(DAY) });
    await fireAlerts(db);
    expect(await written()).toEqual([user.email, user.email, 'marta@example.org'].sort());
    expect(await db.$count(outbox, plain)).toBe(2);

    await set({ smartRulesOff: ['BOOKS_OPENING'], booksClosedAt: isoNow() });
    await fireAlerts(db);
    expect(await written()).toHaveLength(3);
  });

  it('isn’t sent when the books were closed by mistake and reopened at once', async () => {
    const artist = await newArtist(db, { booksClosedAt: isoNow(-DAY) });
    const toggle = async () => {
      for (const status of ['CLOSED', 'OPEN'] as const) await changeBooks(db, artist, { status });
      await fireAlerts(db);
    };
    await ask((await signUp(app)).browser, { kind: 'ARTIST_BOOKS', artistId: artist.id });
    // The previous opening hadn't been announced yet, so this run announces it.
    await toggle();
    expect(await written()).toHaveLength(1);
    await toggle();
    expect(await written()).toHaveLength(1);

    await newRequest(db, artist);
    await changeBooks(db, artist, { requestLimit: 1, closeAtLimit: true });
    await changeBooks(db, artist, { status: 'OPEN', closeAtLimit: false });
    await fireAlerts(db);
    expect(await written()).toHaveLength(1);
  });

  it('isn’t sent to users who ask for it while the books are open', async () => {
    const artist = await newArtist(db);
    await ask(guest, { kind: 'ARTIST_BOOKS', artistId: artist.id, email: 'marta@example.org' });
    await fireAlerts(db);
    expect(await written()).toEqual([]);
  });
});

it('an alert for a claimed page is sent once, when the artist publishes it', async () => {
  const owner = await newArtist(db);
  await db.update(artists).set({ published: false }).where(eq(artists.id, owner.id));
  await db.insert(pageSlugs).values({ slug: 'ada' });
  const page = { slug: 'ada', displayName: 'Ada', whereText: 'Lecce', artistId: owner.id };
  await db.insert(unclaimedProfiles).values(page);
  await ask(guest, { kind: 'ARTIST_CLAIMED', unclaimedSlug: 'ada', email: 'marta@example.org' });
  await fireAlerts(db);
  expect(await written()).toEqual([]);
  await db
    .update(artists)
    .set({ published: true, firstPublishedAt: isoNow() })
    .where(eq(artists.id, owner.id));
  await fireAlerts(db);
  await fireAlerts(db);
  expect(await written()).toEqual(['marta@example.org']);
});

it('alert events can be paged without gaps, even if several happened at once', async () => {
  const { browser, user } = await signUp(app);
  const artist = await newArtist(db);
  for (let count = 0; count < 5; count++) {
    await ask(browser, { kind: 'FLASH_AVAILABLE', flashId: await newDesign(artist.id) });
  }
  await fireAlerts(db);
  const read = async (query: string) =>
    (await browser.get(`/me/alert-events?limit=2&${query}`)).json<AlertEventPage>();
  const seen = new Set<string>();
  let page = await read('');
  for (; page.hasMore; page = await read(`before=${page.items[1].occurredAt}`)) {
    for (const { id } of page.items) seen.add(id);
  }
  expect([seen.size, page.items.length]).toEqual([4, 1]);
  expect(await db.$count(alertEvents, eq(alertEvents.userId, user.id))).toBe(5);
});
