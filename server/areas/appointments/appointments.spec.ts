import { eq } from 'drizzle-orm';
import { expect, it } from 'vitest';
import type { AppointmentList } from '../../../contract/projects.ts';
import { isoNow } from '../../base/clock.ts';
import { outbox, users } from '../../database/schema/accounts.ts';
import { artists, artistSettings } from '../../database/schema/artists.ts';
import { calendarEntries } from '../../database/schema/calendar.ts';
import { submissions, threadItems } from '../../database/schema/projects.ts';
import { TEMPLATES, type TemplateData } from '../../outbox/templates.ts';
import { setAppointmentStatus } from '../../submissions/appointments/appointments.ts';
import { openTestApp } from '../../testing.ts';
import { Browser, signUp } from '../../testing/people.ts';
import { newStudio } from '../../testing/studios.ts';
import { inDays, newArtist, newRequest } from '../../testing/submissions.ts';
import { readBooking } from '../artist-calendar/bookings.ts';
import { requestDetail } from '../requests/records.ts';

const { app, db } = await openTestApp();
const guest = new Browser(app);
const artist = await newArtist(db);

async function book(day: number, values: Partial<typeof calendarEntries.$inferInsert> = {}) {
  const time = { startsAt: inDays(day, 10), endsAt: inDays(day, 13) };
  const key = `key of ${day}`;
  const [{ id }] = await db
    .insert(calendarEntries)
    .values({
      personId: artist.userId,
      kind: 'BOOKING',
      clientName: 'Marta',
      calendarKey: key,
      ...time,
      ...values,
    })
    .returning();
  return { id, key };
}

const daysIn = ({ next, upcoming, past }: AppointmentList) =>
  [[next], upcoming, past].map((list) => list.map((each) => each?.startsAt));

it('lists next, upcoming and past appointments, including those for a verified email address', async () => {
  const { browser, user } = await signUp(app);
  const own = { clientUserId: user.id };
  await book(9, { ...own, status: 'CANCELLED' });
  await book(5, own);
  await book(2, own);
  // Never marked as completed, and removed from the artist's list.
  await book(-9, { ...own, removedAt: inDays(-2, 9) });
  await book(-3, own);
  await book(7, { clientEmail: user.email });
  const list = async () => daysIn((await browser.get('/me/appointments')).json());
  const past = [inDays(-3, 10), inDays(-9, 10)];
  expect(await list()).toEqual([[inDays(2, 10)], [inDays(5, 10)], past]);
  await db
    .update(users)
    .set({ emailProvenAt: inDays(0, 0) })
    .where(eq(users.id, user.id));
  expect(await list()).toEqual([[inDays(2, 10)], [inDays(5, 10), inDays(7, 10)], past]);
});

it('shows guests the appointments of the projects whose tokens are on their device', async () => {
  const [mine, other] = [await newRequest(db, artist), await newRequest(db, artist)];
  await book(20, { submissionId: mine.id });
  await book(21, { submissionId: other.id });
  const list = (tokens: string) => guest.get(`/me/appointments${tokens}`);
  expect((await list('')).statusCode).toBe(401);
  const { next, upcoming } = (await list(`?tokens=${mine.project.publicToken},x`)).json<AppointmentList>();
  expect(next).toMatchObject({
    startsAt: inDays(20, 10),
    project: { token: mine.project.publicToken, artistSlug: artist.slug },
  });
  expect(upcoming).toEqual([]);
});

it('returns the calendar file to the client, or to anybody with its key', async () => {
  const { browser, user } = await signUp(app);
  const stranger = await signUp(app);
  const { id, key } = await book(12, { clientUserId: user.id });
  const path = `/me/appointments/${id}/ics`;
  const file = await guest.get(`${path}?t=${key}`);
  expect(file.headers).toMatchObject({
    'content-type': 'text/calendar; charset=utf-8; method=PUBLISH',
    'content-disposition': 'attachment; filename="vellora.ics"',
  });
  expect(file.body).toContain(`DTSTART:${inDays(12, 10).replace(/[-:]|\.\d+/g, '')}`);
  expect((await browser.get(path)).body).toContain('Tatuaggio con Nina Ferri');
  const refused = [await guest.get(path), await guest.get(`${path}?t=no`), await stranger.browser.get(path)];
  expect(refused.map(({ statusCode }) => statusCode)).toEqual([401, 404, 404]);
});

it('lets only the client ask for another date, and forwards a repeated request only once', async () => {
  const { browser, user } = await signUp(app);
  const stranger = await signUp(app);
  const request = await newRequest(db, artist, { ownerId: user.id });
  await book(13, { submissionId: request.id });
  const { id } = await book(15, { submissionId: request.id });
  const over = await book(-15, { clientUserId: user.id });
  const ofRequest = eq(submissions.id, request.id);
  await db.update(submissions).set({ removedAt: isoNow() }).where(ofRequest);
  const ask = async (who: Browser, which = id) =>
    (await who.post(`/me/appointments/${which}/reschedule-request`, { text: 'Di sabato?' })).statusCode;
  expect([await ask(guest), await ask(stranger.browser), await ask(browser, over.id)]).toEqual([
    401, 404, 409,
  ]);
  expect([await ask(browser), await ask(browser)]).toEqual([204, 204]);
  const items = await db.select().from(threadItems).where(eq(threadItems.submissionId, request.id));
  expect(items.map(({ kind }) => kind)).toEqual(['BRIEF_RECEIVED', 'RESCHEDULE_REQUESTED', 'TEXT']);
  const { upcoming } = (await browser.get('/me/appointments')).json<AppointmentList>();
  expect(upcoming[0].rescheduleRequestedAt).not.toBeNull();
  // The request has several sessions, so the artist is shown the one to move.
  expect(await requestDetail(db, artist.id, request.id)).toMatchObject({ sessionAt: inDays(15, 10) });
  const wish = async () => (await readBooking(db, artist, id)).rescheduleText;
  expect(await wish()).toBe('Di sabato?');
  // The request is back on the artist's list.
  const [{ removedAt }] = await db.select().from(submissions).where(ofRequest);
  expect(removedAt).toBeNull();
  await setAppointmentStatus(db, artist, id, 'CANCELLED');
  expect(await wish()).toBeUndefined();
});

it('mails the artist a request to reschedule if there is no conversation, even with notifications off', async () => {
  const { browser, user } = await signUp(app);
  await db
    .update(artistSettings)
    .set({ notificationsOff: ['CLIENT_REPLY'] })
    .where(eq(artistSettings.artistId, artist.id));
  const { id } = await book(18, { clientUserId: user.id });
  await browser.post(`/me/appointments/${id}/reschedule-request`, { text: 'Di sabato?' });
  const mails = await db.select().from(outbox).where(eq(outbox.userId, artist.userId));
  expect(mails.at(-1)).toMatchObject({
    template: 'move-asked',
    data: { id, client: { firstName: 'Marta' }, startsAt: inDays(18, 10), text: 'Di sabato?' },
  });
});

it('links an artist without a finished profile to the studio’s agenda when a client asks for another date', async () => {
  const { browser, user } = await signUp(app);
  const { id: artistId, userId: personId } = await newArtist(db);
  await db.update(artists).set({ onboarded: false }).where(eq(artists.id, artistId));
  const { id: studioId } = await newStudio(db);
  const { id } = await book(19, { personId, studioId, clientUserId: user.id });
  await browser.post(`/me/appointments/${id}/reschedule-request`, {});
  const [{ data }] = await db.select().from(outbox).where(eq(outbox.userId, personId));
  const { action } = TEMPLATES['move-asked'].write(data as TemplateData<'move-asked'>);
  expect(action.path).toContain(`/studio/${studioId}/agenda?giorno=${inDays(19, 10).slice(0, 10)}`);
});
