import { setTimeout as pause } from 'node:timers/promises';
import { desc, eq } from 'drizzle-orm';
import { expect, it } from 'vitest';
import type { CalendarLink } from '../../../contract/calendar.ts';
import type { CreatedStudio } from '../../../contract/studios.ts';
import { DAY, isoNow } from '../../base/clock.ts';
import { outbox, pushDevices, users } from '../../database/schema/accounts.ts';
import { artists, artistSettings } from '../../database/schema/artists.ts';
import { busyTimes, calendarLinks } from '../../database/schema/calendar.ts';
import { openTestApp } from '../../testing.ts';
import { Browser, PASSWORD, signUp } from '../../testing/people.ts';
import { newProject } from '../../testing/submissions.ts';

const { app, db, settings } = await openTestApp();
const payment = { paymentLink: 'https://pay.example.org/x', paymentNote: 'IBAN IT60' };

/** Creates an artist's account with everything that could give a stranger access or money. */
async function furnish() {
  const { browser, user } = await signUp(app, { intent: 'ARTIST' });
  const [artist] = await db.select().from(artists).where(eq(artists.userId, user.id));
  const { feedUrl } = (await browser.get('/studio/calendar/link')).json<CalendarLink>();
  await db
    .update(calendarLinks)
    .set({ refreshTokenSealed: 'x', accountEmail: 'x@gmail.com', linkState: user.id })
    .where(eq(calendarLinks.artistId, artist.id));
  const time = { startsAt: isoNow(DAY), endsAt: isoNow(2 * DAY) };
  await db.insert(busyTimes).values({ ...time, personId: user.id, externalId: 'x' });
  await browser.post('/auth/devices', { platform: 'IOS', token: user.id });
  await db.update(artistSettings).set(payment).where(eq(artistSettings.artistId, artist.id));
  const { studio } = (await browser.post('/studios', { name: 'Ago', address: null })).json<CreatedStudio>();
  // Created before the account became an artist's.
  const { publicToken: draft } = await newProject(db, { ownerId: user.id, status: 'DRAFT', sentAt: null });
  const friend = { name: 'Leo', email: `friend.of.${user.email}`, role: 'MANAGER' };
  await browser.post(`/studios/${studio.id}/team`, friend);

  /** Returns which of the links, calendars and payment details still work. */
  const left = async () => {
    const [link] = await db.select().from(calendarLinks).where(eq(calendarLinks.artistId, artist.id));
    const [own] = await db.select().from(artistSettings).where(eq(artistSettings.artistId, artist.id));
    const feed = await new Browser(app).get(feedUrl.replace(`${settings.apiOrigin}/api`, ''));
    return {
      draft: (await new Browser(app).get(`/projects/${draft}`)).statusCode === 200,
      feed: feed.statusCode === 200,
      calendar: Boolean(link.refreshTokenSealed ?? link.linkState),
      busy: (await db.$count(busyTimes, eq(busyTimes.personId, user.id))) > 0,
      payment: Boolean(own.paymentLink ?? own.paymentNote),
    };
  };
  return { browser, user, friend, left };
}

async function resetPassword(email: string): Promise<void> {
  const guest = new Browser(app);
  await guest.post('/auth/password/forgot', { email, locale: 'it' });
  const [mail] = await db
    .select()
    .from(outbox)
    .where(eq(outbox.template, 'reset'))
    .orderBy(desc(outbox.createdAt));
  await guest.post('/auth/password/reset', { ...mail.data, password: `${PASSWORD} 2`, native: false });
}
const noticesTo = async ({ id }: { id: string }) =>
  (await db.select().from(outbox).where(eq(outbox.userId, id))).filter(
    ({ template, channel }) => template === 'strangers-out' && channel === 'MAIL',
  );

it('shuts out strangers when the owner of the email address takes over the account, and lists the studio’s team', async () => {
  const { browser, user, friend, left } = await furnish();
  expect(await left()).toEqual({ draft: true, feed: true, calendar: true, busy: true, payment: true });
  await resetPassword(user.email);
  expect(await left()).toEqual({ draft: false, feed: false, calendar: false, busy: false, payment: false });
  expect((await browser.get('/me/account')).statusCode).toBe(401);
  expect(await db.$count(pushDevices, eq(pushDevices.userId, user.id))).toBe(0);
  const notices = await noticesTo(user);
  expect(notices).toMatchObject([{ data: { calendars: true, payment: true, team: [friend.email] } }]);

  // The email address is now verified, so another password reset removes nothing.
  await db.update(artistSettings).set(payment);
  await resetPassword(user.email);
  expect(await left()).toMatchObject({ payment: true });
  expect(await noticesTo(user)).toHaveLength(1);
});

it('rejects sign-ins whose password was still being compared during a reset', async () => {
  const { browser, user } = await signUp(app);
  const login = { email: user.email, password: PASSWORD, native: false };
  const strangers = Array.from({ length: 12 }, () => new Browser(app));
  const arrivals = () => strangers.map((stranger) => stranger.post('/auth/login', login));
  await Promise.all([
    resetPassword(user.email),
    pause(270)
      .then(arrivals)
      .then((all) => Promise.all(all)),
  ]);
  const answers = await Promise.all([browser, ...strangers].map((each) => each.get('/me/account')));
  expect(new Set(answers.map(({ statusCode }) => statusCode))).toEqual(new Set([401]));
});

it('leaves a verified account unchanged when its password is reset', async () => {
  const { user, left } = await furnish();
  await db.update(users).set({ emailProvenAt: isoNow() }).where(eq(users.id, user.id));
  await resetPassword(user.email);
  expect(await left()).toEqual({ draft: true, feed: true, calendar: true, busy: true, payment: true });
  expect(await noticesTo(user)).toEqual([]);
});
