import { and, eq, isNull } from 'drizzle-orm';
import { expect, it } from 'vitest';
import type { Consent, ConsentList, ConsentQuestionnaire, ConsentTab } from '../../../contract/consents.ts';
import type { UrlAnswer } from '../../../contract/shared.ts';
import type { Studio } from '../../../contract/studios.ts';
import { REFRESH_COOKIE } from '../../auth/cookies.ts';
import { DAY, addMinutes, isoNow } from '../../base/clock.ts';
import { outbox } from '../../database/schema/accounts.ts';
import { artists } from '../../database/schema/artists.ts';
import { calendarEntries, workWindows } from '../../database/schema/calendar.ts';
import { studioMembers } from '../../database/schema/studios.ts';
import { consentCause } from '../../submissions/appointments/appointment-mails.ts';
import { openTestApp } from '../../testing.ts';
import { joinStudio, newStudio } from '../../testing/studios.ts';
import { inDays, newArtist, newRequest } from '../../testing/submissions.ts';

const { app, db } = await openTestApp();
let count = 0;

async function openDesk(name = 'Ago Nero') {
  const studio = await newStudio(db, { name });
  const { browser, user } = await joinStudio(app, db, studio.id, 'RECEPTION');
  const artist = await joinStudio(app, db, studio.id, 'ARTIST', { name: 'Nina Ferri', intent: 'ARTIST' });
  const at = (id = '', action = '') =>
    `/studios/${studio.id}/consents${id && `/${id}`}${action && `/${action}`}`;
  return {
    at,
    browser,
    user,
    artist,
    /** Adds an appointment that wasn't booked by the desk. */
    async book(day: number, changes: Partial<typeof calendarEntries.$inferInsert> = {}): Promise<string> {
      const startsAt = inDays(day, 10 + (count++ % 8));
      const person = { personId: artist.user.id, studioId: studio.id, kind: 'BOOKING' as const };
      const client = { clientName: 'Marta De Rossi', clientEmail: 'marta@example.org' };
      const [{ id }] = await db
        .insert(calendarEntries)
        .values({ ...person, ...client, startsAt, endsAt: addMinutes(startsAt, 60), ...changes })
        .returning();
      return id;
    },
    list: async (tab: ConsentTab, piece = '') =>
      (await browser.get(`${at()}?tab=${tab}${piece}`)).json<ConsentList>().items.map(({ id }) => id),
    read: async (id: string) => (await browser.get(at(id))).json<Consent>(),
    move: async (id: string, action: string) => (await browser.post(at(id, action))).statusCode,
    async counts() {
      const { counts } = (await browser.get(`/studios/${studio.id}`)).json<Studio>();
      return [counts.consentsToSend, counts.consentsToPrint, counts.consentsToSign];
    },
  };
}
async function mailedLinks(): Promise<string[]> {
  const mails = await db
    .select()
    .from(outbox)
    .where(and(eq(outbox.template, 'consent'), isNull(outbox.droppedAt)));
  return mails.map(({ data }) => (data as { path: string }).path);
}
const open = (path: string) => app.inject(`/api${path.replace('consenso', 'consents')}`);

it('lists a consent form for every appointment in the studio until it is cancelled', async () => {
  const desk = await openDesk();
  const { id: submissionId } = await newRequest(db, await newArtist(db), { zoneSlugs: ['polso-sx'] });
  const past = await desk.book(-1);
  const today = await desk.book(0, { submissionId });
  const entered = { clientName: 'Leo', clientEmail: null, startsAt: inDays(3, 10), durationMin: 60 };
  await desk.artist.browser.post('/studio/calendar/bookings', { ...entered, status: 'PENDING' });
  const [first, , own] = await desk.list('da-stampare');
  expect(first).toBe(past);
  expect(await desk.list('oggi')).toEqual([today]);
  expect(await desk.read(today)).toMatchObject({
    state: 'TO_SEND',
    canSend: true,
    client: { firstName: 'Marta', lastInitial: 'D' },
    zones: ['Polso sx'],
    style: 'Fineline',
    artistName: 'Nina Ferri',
  });
  expect(await desk.read(own)).toMatchObject({ client: { firstName: 'Leo' }, canSend: false });
  expect(await desk.move(own, 'send')).toBe(409);
  expect(await desk.counts()).toEqual([2, 0, 1]);

  const { url } = (await desk.browser.get(desk.at(own, 'fill-link'))).json<{ url: string }>();
  const { pathname } = new URL(url);
  expect(await desk.counts()).toEqual([1, 1, 1]);
  expect((await open(pathname)).statusCode).toBe(200);
  await desk.artist.browser.post(`/studio/calendar/bookings/${own}/status`, { status: 'CANCELLED' });
  expect((await open(pathname)).statusCode).toBe(404);
  expect([await desk.list('da-stampare'), await desk.counts()]).toEqual([
    [past, today],
    [1, 0, 1],
  ]);

  const elsewhere = await newStudio(db);
  const { id: userId, email, name } = desk.user;
  const member = { studioId: elsewhere.id, userId, email, name, status: 'ACTIVE' as const };
  await db.insert(studioMembers).values({ ...member, role: 'OWNER' });
  expect((await desk.browser.get(`/studios/${elsewhere.id}/consents`)).json()).toEqual({ items: [] });
  expect((await desk.browser.get(`/studios/${elsewhere.id}/consents/${today}`)).statusCode).toBe(404);
});

it('accepts a signature on paper for a month after the appointment', async () => {
  const desk = await openDesk();
  await desk.book(-32);
  const id = await desk.book(-29);
  expect([await desk.list('da-stampare'), await desk.counts()]).toEqual([[id], [0, 0, 1]]);
  // After the appointment, the client can't fill in the questionnaire any more.
  expect(await desk.read(id)).toMatchObject({ canSend: false, canFill: false });
  expect(await desk.move(id, 'signed')).toBe(409);
  await desk.browser.get(desk.at(id, 'print'));
  expect([await desk.move(id, 'signed'), await desk.counts()]).toEqual([200, [0, 0, 0]]);
});

it('prints the form in the client’s language, with only the client’s first name', async () => {
  const desk = await openDesk();
  const printed = async (id: string) => (await desk.browser.get(desk.at(id, 'print'))).body;
  const sheet = await printed(await desk.book(0, { clientName: 'Ugo Testa (non paga mai)' }));
  expect(sheet).toMatch(/<dd>\s*Ugo\s*<\/dd>/);
  const sender = { contactLocale: 'fr', contactEmail: 'lea@example.org' } as const;
  const { id: submissionId } = await newRequest(db, await newArtist(db), sender);
  expect(await printed(await desk.book(0, { submissionId }))).toContain('<html lang="fr"');
  // The same client comes again, without a request.
  expect(await printed(await desk.book(0, { clientEmail: sender.contactEmail }))).toContain(
    '<html lang="fr"',
  );
});

it('prints from a single-use link in a browser without a session, as on a phone', async () => {
  const desk = await openDesk();
  const [id, other] = [await desk.book(0), await desk.book(0)];
  const { url } = (await desk.browser.post(desk.at(id, 'print/link'))).json<{ url: string }>();
  const { pathname, search } = new URL(url);
  expect((await app.inject(pathname.replace(id, other) + search)).statusCode).toBe(302);
  expect((await desk.read(id)).printedAt).toBeNull();
  const sheet = await app.inject(pathname + search);
  expect(sheet.body).toContain('print()');
  expect((await desk.read(id)).printedAt).not.toBeNull();
  expect((await app.inject(pathname + search)).statusCode).toBe(302);
});

it('marks the client as a minor at later sessions too, until the desk changes that', async () => {
  const desk = await openDesk();
  const { id: submissionId } = await newRequest(db, await newArtist(db));
  const [first, second, third] = [
    await desk.book(0, { submissionId }),
    await desk.book(7, { submissionId }),
    await desk.book(14, { submissionId }),
  ];
  const other = await desk.book(7);
  const areMinors = async () =>
    Promise.all([first, second, third, other].map(async (id) => (await desk.read(id)).isMinor));
  // This form has been opened before the desk marks the client as a minor.
  await desk.browser.get(desk.at(third, 'fill-link'));
  await desk.browser.call('PATCH', desk.at(first), { isMinor: true });
  expect(await areMinors()).toEqual([true, true, true, false]);

  await desk.browser.get(desk.at(second, 'fill-link'));
  expect(await areMinors()).toEqual([true, true, true, false]);
  await desk.browser.call('PATCH', desk.at(second), { isMinor: false });
  expect(await areMinors()).toEqual([true, false, false, false]);
});

it('tracks a consent form from the emailed questionnaire to the signature on paper', async () => {
  const desk = await openDesk('Filo & Nero');
  const id = await desk.book(0);
  expect([await desk.move(id, 'send'), await desk.move(id, 'send')]).toEqual([200, 200]);
  const [link, ...others] = await mailedLinks();
  expect(others).toEqual([]);
  const filled = (await desk.browser.get(desk.at(id, 'fill-link'))).json<{ url: string }>();
  expect(filled.url).toMatch(new RegExp(`${link}$`));

  await desk.browser.call('PATCH', desk.at(id), { isMinor: true });
  const questionnaire = (await open(link)).json<ConsentQuestionnaire>();
  expect(questionnaire).toEqual({
    studioName: 'Filo & Nero',
    artistName: 'Nina Ferri',
    startsAt: expect.any(String),
    client: { firstName: 'Marta' },
    questions: ['READ_RISKS', 'NO_ANTICOAGULANTS', 'NO_ALLERGIES', 'PHOTO_CONSENT'],
    isMinor: true,
  });

  await desk.browser.get(desk.at(id, 'print'));
  const { printedAt } = await desk.read(id);
  expect(printedAt).not.toBeNull();
  await desk.browser.get(desk.at(id, 'print'));
  expect(await desk.read(id)).toMatchObject({ state: 'SENT', printedAt });
  expect(await desk.counts()).toEqual([0, 0, 1]);

  expect([await desk.move(id, 'signed'), await desk.move(id, 'signed')]).toEqual([200, 200]);
  expect(await desk.move(id, 'send')).toBe(409);
  expect((await desk.browser.call('PATCH', desk.at(id), { isMinor: false })).statusCode).toBe(409);
  expect([await desk.list('oggi'), await desk.list('da-stampare'), await desk.list('archivio')]).toEqual([
    [id],
    [],
    [id],
  ]);
  expect(await desk.list('archivio', '&skip=1&take=1')).toEqual([]);

  const move = (days: number) =>
    db
      .update(calendarEntries)
      .set({ startsAt: inDays(days, 10), endsAt: inDays(days, 11) })
      .where(eq(calendarEntries.id, id));
  await move(-1);
  expect((await open(link)).statusCode).toBe(200);
  await move(-2);
  expect((await open(link)).statusCode).toBe(410);
});

it('keeps a signed form while the appointment is moved elsewhere and back', async () => {
  const desk = await openDesk();
  const id = await desk.book(5);
  const { url } = (await desk.browser.get(desk.at(id, 'fill-link'))).json<UrlAnswer>();
  await desk.move(id, 'signed');
  const [{ id: artistId }] = await db.select().from(artists).where(eq(artists.userId, desk.artist.user.id));
  const away = { startsAt: inDays(8, 0), endsAt: inDays(9, 0), city: 'Roma', citySlug: 'roma' };
  await db.insert(workWindows).values({ ...away, artistId, kind: 'GUEST_SPOT', title: 'Roma' });
  const moveTo = async (day: number) => {
    const body = { startsAt: inDays(day, 12), durationMin: 60, notify: false };
    await desk.artist.browser.post(`/studio/calendar/bookings/${id}/reschedule`, body);
    return [await desk.list('archivio'), (await open(new URL(url).pathname)).statusCode];
  };
  expect(await moveTo(8)).toEqual([[], 404]);
  expect(await moveTo(5)).toEqual([[id], 200]);
});

it('corrects a waiting questionnaire email when the appointment moves, and drops it after a cancellation', async () => {
  const desk = await openDesk();
  const id = await desk.book(5);
  await desk.move(id, 'send');
  const waiting = async () => {
    const isWaiting = and(eq(outbox.cause, consentCause(id)), isNull(outbox.droppedAt));
    return (await db.select().from(outbox).where(isWaiting)).map(({ data }) => data);
  };
  const [{ path }] = await waiting();
  const own = `/studio/calendar/bookings/${id}`;
  const startsAt = inDays(6, 12);
  await desk.artist.browser.post(`${own}/reschedule`, { startsAt, durationMin: 60, notify: false });
  expect(await waiting()).toMatchObject([{ path, startsAt }]);
  await desk.artist.browser.post(`${own}/status`, { status: 'CANCELLED' });
  expect(await waiting()).toEqual([]);
});

it('escapes user input in the printed form, which runs no script but its own', async () => {
  const desk = await openDesk('<script>alert(1)</script>');
  const id = await desk.book(0, { title: '"><img src=x onerror=alert(1)>', clientName: '<b>Leo</b>' });
  const { body, headers } = await desk.browser.get(`${desk.at(id, 'print')}?autoprint=1`);
  expect(headers['content-security-policy']).toContain(`default-src 'none'`);
  expect(body.match(/<script>.*/g)).toEqual([expect.stringContaining('print()')]);
  expect(body).toContain('&quot;&gt;&lt;img src=x onerror=alert(1)&gt;');
  expect(body).not.toMatch(/<img src=x|<b>/);
});

it('prints with an expired access token as long as the refresh token is valid', async () => {
  const { app, db } = await openTestApp({ accessTokenSeconds: 0 });
  const studio = await newStudio(db);
  const { browser, user } = await joinStudio(app, db, studio.id, 'OWNER');
  const stranger = await joinStudio(app, db, studio.id, 'OWNER');
  const [{ id }] = await db
    .insert(calendarEntries)
    .values({
      personId: user.id,
      studioId: studio.id,
      kind: 'BOOKING',
      startsAt: isoNow(),
      endsAt: isoNow(DAY),
    })
    .returning();
  const form = `/studios/${studio.id}/consents/${id}`;
  expect((await browser.get(`${form}/print`)).statusCode).toBe(200);
  expect((await browser.get(form)).statusCode).toBe(401);
  browser.cookies.set(REFRESH_COOKIE, stranger.browser.cookies.get(REFRESH_COOKIE) ?? '');
  expect((await browser.get(`${form}/print`)).statusCode).toBe(401);
});
