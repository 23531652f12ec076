import { eq, like } from 'drizzle-orm';
import { expect, it } from 'vitest';
import type { OpenSlot } from '../../contract/calendar.ts';
import type { AppointmentList } from '../../contract/projects.ts';
import { DAY, fromNow } from '../clock.ts';
import { outbox, rateCounters } from '../database/schema/accounts.ts';
import { artists } from '../database/schema/artists.ts';
import { calendarEntries } from '../database/schema/calendar.ts';
import { sendDue } from '../outbox/send-due.ts';
import { TEMPLATES, type TemplateData } from '../outbox/templates.ts';
import type { Letter } from '../outbox/transport.ts';
import { openTestApp } from '../testing.ts';
import { Browser, signUp } from '../testing/people.ts';

const { app, db, settings } = await openTestApp({ rateLimits: true });

it('mails about appointments go to typed addresses only so often, without the writer’s words in the subject', async () => {
  const { browser } = await signUp(app, { name: 'Vinci un premio', intent: 'ARTIST' });
  const enter = async (day: number, clientEmail: string | null) => {
    const startsAt = fromNow(day * DAY);
    const appointment = { clientName: 'Leo', clientEmail, startsAt, durationMin: 60, status: 'CONFIRMED' };
    return (await browser.post('/studio/calendar/bookings', appointment)).statusCode;
  };
  expect(await enter(3, 'leo@example.org')).toBe(204);
  const [{ data }] = await db.select().from(outbox).where(eq(outbox.template, 'booked'));
  expect(data).toMatchObject({ path: '/app/cerca' });
  const { subject, lines } = TEMPLATES.booked.write(data as TemplateData<'booked'>);
  expect(subject).toBe('Il tuo appuntamento per un tatuaggio');
  expect(lines[0]).toContain('Vinci un premio');

  await db.update(rateCounters).set({ hits: 29 }).where(like(rateCounters.key, 'mailToStranger%'));
  const [{ id }] = await db.select().from(calendarEntries);
  const move = async (day: number, notify: boolean) => {
    const time = { startsAt: fromNow(day * DAY), durationMin: 60, notify };
    return (await browser.post(`/studio/calendar/bookings/${id}/reschedule`, time)).statusCode;
  };
  expect([await move(4, true), await move(5, true), await move(5, false)]).toEqual([204, 429, 204]);
  expect([await enter(9, 'mia@example.org'), await enter(9, null)]).toEqual([429, 204]);
});

it('leads to the appointment in the account with the typed address, which only that mailbox can prove', async () => {
  const { browser } = await signUp(app, { intent: 'ARTIST' });
  const { browser: client, user } = await signUp(app);
  const time = { startsAt: fromNow(3 * DAY), durationMin: 60, status: 'CONFIRMED' };
  await browser.post('/studio/calendar/bookings', { ...time, clientName: 'Leo', clientEmail: user.email });
  const mails = await db.select().from(outbox).where(eq(outbox.toEmail, user.email));
  expect(mails).toMatchObject([{ template: 'booked', data: { path: '/app/appuntamenti' } }]);

  const letters: Letter[] = [];
  const sendLetter = async (letter: Letter) => void letters.push(letter);
  const { webOrigin, sessionSecret: secret } = settings;
  await sendDue({ db, sendLetter, webOrigin, secret, log: app.log });
  const text = letters.find(({ to }) => to === user.email)?.text ?? '';
  const { search } = new URL(text.match(/http\S+\/app\/appuntamenti\S*/)?.[0] ?? '');
  const next = async (who: Browser, query = '') =>
    (await who.get(`/me/appointments${query}`)).json<AppointmentList>().next;
  const { browser: stranger } = await signUp(app);
  expect([await next(client), await next(client, `${search}x`), await next(stranger, search)]).toEqual([
    null,
    null,
    null,
  ]);
  expect(await next(client, search)).toMatchObject({ startsAt: time.startsAt });
  expect(await next(client)).toMatchObject({ startsAt: time.startsAt });
});

it('writes to a guest in the language in which they asked for the place', async () => {
  const { browser } = await signUp(app, { intent: 'ARTIST' });
  await db.update(artists).set({ published: true });
  const time = { startsAt: fromNow(6 * DAY), durationMin: 60 };
  const { id } = (await browser.post('/studio/open-slots', { ...time, note: null })).json<OpenSlot>();
  const claim = { name: 'Emily', email: 'emily@example.org' };
  const asked = await new Browser(app, { 'accept-language': 'en-GB' }).post(`/walk-ins/${id}/claim`, claim);
  expect(asked.json()).toEqual({ queued: false });
  const appointment = { ...time, status: 'CONFIRMED', clientName: 'Emily', clientEmail: claim.email };
  expect((await browser.post('/studio/calendar/bookings', appointment)).statusCode).toBe(204);
  const mails = await db.select().from(outbox).where(eq(outbox.toEmail, claim.email));
  expect(mails).toMatchObject([{ template: 'booked', locale: 'en' }]);
});
