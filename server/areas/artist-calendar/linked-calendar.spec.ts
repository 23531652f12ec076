import { eq } from 'drizzle-orm';
import ICAL from 'ical.js';
import { afterAll, expect, it } from 'vitest';
import type { AuthResponse } from '../../../contract/auth.ts';
import type { CalendarLink, FreeWindow } from '../../../contract/calendar.ts';
import { MANUAL_HORIZON_DAYS } from '../../../contract/limits.ts';
import { toDateKey, zoneOffsetMinutes } from '../../../src/app/domain/dates/day-keys.ts';
import { writeToken } from '../../auth/tokens.ts';
import { HOUR, isoNow, MINUTE } from '../../base/clock.ts';
import { outbox } from '../../database/schema/accounts.ts';
import { busyTimes, calendarEntries, calendarLinks } from '../../database/schema/calendar.ts';
import { openTestApp } from '../../testing.ts';
import { GOOGLE_CLIENT, startGoogle } from '../../testing/google.ts';
import { Browser, PASSWORD, signUp } from '../../testing/people.ts';
import { inDays, workEveryDay } from '../../testing/submissions.ts';
import type { GoogleEvent } from './google-calendar.ts';
import { LinkedCalendars } from './linked-calendar.ts';

const google = await startGoogle();
afterAll(() => google.close());
const { app, db, settings } = await openTestApp({ google: { ...GOOGLE_CLIENT, issuer: google.issuer } });

async function signUpArtist() {
  const { browser, user } = await signUp(app, { intent: 'ARTIST' });
  await workEveryDay(db, user.id);
  return { browser, userId: user.id };
}
const linkOf = async (browser: Browser) => (await browser.get('/studio/calendar/link')).json<CalendarLink>();
/** Accepts on Google's consent page. Returns the path to which Google redirects. */
async function consent(browser: Browser): Promise<string> {
  const { url } = (await browser.post('/studio/calendar/link/google')).json<{ url: string }>();
  const back = (await fetch(url, { redirect: 'manual' })).headers.get('location') ?? '';
  return back.replace(/^.*?\/api/, '');
}
const enter = (browser: Browser, clientName: string, startsAt: string) =>
  browser.post('/studio/calendar/bookings', {
    ...{ clientName, startsAt, durationMin: 120, status: 'CONFIRMED' },
  });

it('exports a year of appointments in the feed, at the right time in summer and winter', async () => {
  const { browser, userId } = await signUpArtist();
  const days = Array.from({ length: 12 }, (_, month) => 7 + 30 * month);
  for (const day of days) await enter(browser, `Cliente ${day}`, inDays(day, 15));
  const rows = await db.select().from(calendarEntries).where(eq(calendarEntries.personId, userId));
  await browser.post(`/studio/calendar/bookings/${rows[0].id}/status`, { status: 'CANCELLED' });

  const { feedUrl } = await linkOf(browser);
  const anybody = new Browser(app);
  const read = (url: string) => anybody.get(url.replace(`${settings.apiOrigin}/api`, ''));
  const feed = await read(feedUrl);
  expect(feed.headers['content-type']).toContain('text/calendar');
  const events = new ICAL.Component(ICAL.parse(feed.body))
    .getAllSubcomponents('vevent')
    .map((each) => new ICAL.Event(each));
  expect(events.map(({ summary }) => summary)).toEqual(days.slice(1).map((day) => `Cliente ${day}`));
  const starts = events.map(({ startDate }) => startDate.toJSDate());
  const offsets = new Set(starts.map((start) => zoneOffsetMinutes('Europe/Rome', start)));
  expect(offsets).toEqual(new Set([60, 120]));
  expect(starts.map((start) => start.toISOString())).toEqual(days.slice(1).map((day) => inDays(day, 15)));

  const renewed = (await browser.post('/studio/calendar/feed/rotate')).json<CalendarLink>();
  expect((await read(feedUrl)).statusCode).toBe(404);
  expect((await read(renewed.feedUrl)).body).toContain('Cliente 37');
});

it('blocks busy times from Google Calendar, and copies appointments there', async () => {
  google.user = { sub: 'nina', email: 'nina@gmail.com', email_verified: true };
  const { browser } = await signUpArtist();
  const tomorrow = inDays(1, 10);
  const event = (id: string, from: string, to: string, more = {}) =>
    google.events.set(id, { id, summary: id, start: { dateTime: from }, end: { dateTime: to }, ...more });
  event('dentist', tomorrow, inDays(1, 20));
  event('free', inDays(2, 10), inDays(2, 20), { transparency: 'transparent' });
  event('declined', inDays(2, 10), inDays(2, 20), {
    attendees: [{ self: true, responseStatus: 'declined' }],
  });
  const holiday = toDateKey('Europe/Rome', inDays(3, 12));
  const dayAfter = toDateKey('Europe/Rome', inDays(4, 12));
  google.events.set('holiday', { id: 'holiday', start: { date: holiday }, end: { date: dayAfter } });
  const freeDays = async () => {
    const windows = (await browser.get('/studio/calendar/times?durationMin=600&take=4')).json<FreeWindow[]>();
    const days = windows.map(({ startsAt }) => toDateKey('Europe/Rome', startsAt));
    // Ignore today, which still has enough free time if the test runs just after midnight.
    return days.filter((day) => day > toDateKey('Europe/Rome', Date.now())).slice(0, 3);
  };
  const dayKeys = (...days: number[]) => days.map((day) => toDateKey('Europe/Rome', inDays(day, 12)));

  await enter(browser, 'Marta Rossi', inDays(9, 10));
  // Free times are never offered this far ahead.
  await enter(browser, 'Lia Verdi', inDays(300, 10));
  const answer = await consent(browser);
  // The artist may have sent the consent page to other people, who must not complete the link.
  for (const stranger of [new Browser(app), (await signUpArtist()).browser]) await stranger.get(answer);
  expect((await linkOf(browser)).connected).toBe(false);
  expect((await browser.get(answer)).headers.location).toMatch(/\/artista\/impostazioni\/disponibilita$/);
  expect(await linkOf(browser)).toMatchObject({
    connected: true,
    accountEmail: 'nina@gmail.com',
    lastSyncAt: expect.any(String),
    lastError: null,
  });
  const [{ sealed }] = await db
    .select({ sealed: calendarLinks.refreshTokenSealed })
    .from(calendarLinks)
    .where(eq(calendarLinks.accountEmail, 'nina@gmail.com'));
  expect(sealed).toEqual(expect.any(String));
  await browser.call('DELETE', '/studio/calendar/link');
  // The URL to which Google redirects works only once.
  await browser.get(answer);
  expect(await linkOf(browser)).toMatchObject({ connected: false, accountEmail: null });

  // The session may expire while the artist is on Google's page.
  const again = await consent(browser);
  const [id] = browser.cookies.get('vellora_access')?.split('.') ?? [];
  browser.cookies.set('vellora_access', writeToken(settings.sessionSecret, 'access', id, Date.now() - 1));
  await browser.get(again);
  await browser.post('/auth/refresh');
  expect(await freeDays()).toEqual(dayKeys(2, 4, 5));
  const copies = () =>
    [...google.events.values()].filter(({ id }) => id.startsWith('vellora')).map(({ summary }) => summary);
  expect(copies()).toEqual(['Marta Rossi', 'Lia Verdi']);

  google.events.delete('dentist');
  await browser.post('/studio/calendar/sync');
  expect(await freeDays()).toEqual(dayKeys(1, 2, 4));

  await browser.call('PATCH', '/studio/calendar/link', { pullBusy: false });
  expect(await freeDays()).toEqual(dayKeys(1, 2, 3));
  await browser.call('PATCH', '/studio/calendar/link', { pushEvents: false });
  expect(copies()).toEqual([]);
});

it('notifies the artist once when Google ends the link, and keeps the busy times read until then', async () => {
  google.user = { sub: 'nina', email: 'nina@gmail.com', email_verified: true };
  const { browser, userId } = await signUpArtist();
  google.events.set('trip', {
    id: 'trip',
    start: { dateTime: inDays(6, 9) },
    end: { dateTime: inDays(6, 20) },
  });
  await browser.get(await consent(browser));
  const { lastSyncAt } = await linkOf(browser);
  google.user = null;
  const calendars = new LinkedCalendars(db, settings);
  // This also ends the links of the other tests.
  for (let time = 0; time < 2; time++) await calendars.syncAll();
  expect(await linkOf(browser)).toMatchObject({ connected: false, ended: true, lastSyncAt });
  const told = async () => {
    const mails = await db.select().from(outbox).where(eq(outbox.template, 'calendar-ended'));
    return mails.filter((mail) => mail.userId === userId && mail.channel === 'MAIL');
  };
  expect(await told()).toMatchObject([{ data: { since: lastSyncAt }, droppedAt: null }]);
  expect((await enter(browser, 'Leo', inDays(6, 10))).statusCode).toBe(409);

  google.user = { sub: 'nina', email: 'nina@gmail.com', email_verified: true };
  await browser.get(await consent(browser));
  expect(await linkOf(browser)).toMatchObject({ connected: true, ended: false });
  expect(await told()).toMatchObject([{ droppedAt: expect.any(String) }]);
  const unlinked = (await browser.call('DELETE', '/studio/calendar/link')).json();
  expect(unlinked).toMatchObject({ connected: false, ended: false });
});

it('imports events as far ahead as dates can be agreed, and ignores events without a length', async () => {
  google.user = { sub: 'nina', email: 'nina@gmail.com', email_verified: true };
  const { browser } = await signUpArtist();
  const event = (id: string, from: string, to: string) =>
    google.events.set(id, { id, start: { dateTime: from }, end: { dateTime: to } });
  event('wedding', inDays(MANUAL_HORIZON_DAYS, 10), inDays(MANUAL_HORIZON_DAYS, 20));
  event('reminder', inDays(5, 11), inDays(5, 11));
  await browser.get(await consent(browser));
  const answers = [
    await enter(browser, 'Marta', inDays(MANUAL_HORIZON_DAYS, 11)),
    await enter(browser, 'Leo', inDays(5, 10)),
  ];
  expect(answers.map(({ statusCode }) => statusCode)).toEqual([409, 204]);
});

it('imports valid events even if others are invalid', async () => {
  google.user = { sub: 'nina', email: 'nina@gmail.com', email_verified: true };
  google.events.clear();
  const { browser, userId } = await signUpArtist();
  const [from, to] = [inDays(4, 10), inDays(4, 20)].map((dateTime) => ({ dateTime }));
  const dentist = { id: 'dentist', start: from, end: to };
  const events: GoogleEvent[] = [
    { ...dentist, summary: 'Dentista \0' },
    // The same event again, as if it had moved to the next page while the pages were loading.
    dentist,
    { id: 'backwards', start: to, end: from },
    { id: 'endless', start: from, end: { dateTime: '+099999-01-01T00:00:00Z' } },
    { id: 'never', start: from, end: { dateTime: 'mai' } },
  ];
  for (const [index, event] of events.entries()) google.events.set(String(index), event);
  await browser.get(await consent(browser));
  expect((await linkOf(browser)).lastError).toBeNull();
  const busy = await db.select().from(busyTimes).where(eq(busyTimes.personId, userId));
  expect(busy.map(({ externalId, startsAt }) => [externalId, startsAt])).toEqual([
    ['dentist', from.dateTime],
  ]);

  google.endless = true;
  await browser.post('/studio/calendar/sync');
  google.endless = false;
  expect((await linkOf(browser)).lastError).toContain('non risponde');
  google.events.clear();
});

it('completes a link started in the mobile app only for the artist who started it', async () => {
  google.user = { sub: 'nina', email: 'nina@gmail.com', email_verified: true };
  const phoneOf = async () => {
    const { user } = await signUp(app, { intent: 'ARTIST' });
    const login = { email: user.email, password: PASSWORD, native: true };
    const { accessToken } = (await new Browser(app).post('/auth/login', login)).json<AuthResponse>();
    return new Browser(app, { authorization: `Bearer ${accessToken}` });
  };
  const [phone, other] = [await phoneOf(), await phoneOf()];
  const { location = '' } = (await new Browser(app).get(await consent(phone))).headers;
  expect(location).toMatch(/^app\.vellora:\/\/auth\?/);
  const answer = location.slice(location.indexOf('?'));
  const hand = async (to: Browser) =>
    (await to.post('/studio/calendar/link/google/answer', { answer })).json<CalendarLink>().connected;
  expect([await hand(other), await hand(phone)]).toEqual([false, true]);
  expect((await linkOf(other)).connected).toBe(false);
});

it('keeps an appointment in Google Calendar until it has ended in its own time zone', async () => {
  google.user = { sub: 'nina', email: 'nina@gmail.com', email_verified: true };
  const { browser, userId } = await signUpArtist();
  await browser.call('PATCH', '/studio/profile', { city: 'Londra' });
  await enter(browser, 'Ann', inDays(1, 10));
  const endsIn = (minutes: number) =>
    db
      .update(calendarEntries)
      .set({ startsAt: isoNow(-2 * HOUR), endsAt: isoNow(minutes * MINUTE) })
      .where(eq(calendarEntries.personId, userId));
  await endsIn(10);
  await browser.get(await consent(browser));
  const isThere = () => [...google.events.values()].some(({ summary }) => summary === 'Ann');
  expect(isThere()).toBe(true);
  await endsIn(-20);
  await browser.post('/studio/calendar/sync');
  expect(isThere()).toBe(true);
});

it('stores busy times in the local time of the city where the artist works', async () => {
  google.user = { sub: 'nina', email: 'nina@gmail.com', email_verified: true };
  const { browser } = await signUpArtist();
  await browser.call('PATCH', '/studio/profile', { city: 'Londra' });
  // This is 10:00 in London.
  const dentist = { start: { dateTime: inDays(3, 11) }, end: { dateTime: inDays(3, 13) } };
  google.events.set('dentist', { id: 'dentist', ...dentist });
  await browser.get(await consent(browser));
  google.events.delete('dentist');
  expect((await enter(browser, 'Ann', inDays(3, 12))).statusCode).toBe(204);
  expect((await enter(browser, 'Ben', inDays(3, 10))).json()).toMatchObject({ code: 'BOOKING_CONFLICT' });
});
