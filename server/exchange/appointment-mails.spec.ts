import { and, eq, like } from 'drizzle-orm';
import { expect, it } from 'vitest';
import type { OpenSlot } from '../../contract/calendar.ts';
import type { AppointmentList } from '../../contract/projects.ts';
import { DAY, fromNow } from '../clock.ts';
import { outbox, rateCounters } from '../database/schema/accounts.ts';
import { artists } from '../database/schema/artists.ts';
import { calendarEntries } from '../database/schema/calendar.ts';
import { TEMPLATES, type TemplateData } from '../outbox/templates.ts';
import { openTestApp } from '../testing.ts';
import { Browser, signUp } from '../testing/people.ts';

const { app, db } = await openTestApp({ rateLimits: true });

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

it('leads to the appointment in the account with the typed address, once that has shown to be its owner’s', async () => {
  const { browser } = await signUp(app, { intent: 'ARTIST' });
  const { browser: client, user } = await signUp(app);
  const time = { startsAt: fromNow(3 * DAY), durationMin: 60, status: 'CONFIRMED' };
  await browser.post('/studio/calendar/bookings', { ...time, clientName: 'Leo', clientEmail: user.email });
  const mailed = async (template: string) =>
    (
      await db
        .select()
        .from(outbox)
        .where(and(eq(outbox.toEmail, user.email), eq(outbox.template, template)))
    )[0].data;
  expect(await mailed('booked')).toMatchObject({ path: '/app/appuntamenti?verifica=1' });

  const next = async () => (await client.get('/me/appointments')).json<AppointmentList>().next;
  expect(await next()).toBeNull();
  await client.post('/auth/email/confirm', await mailed('email-proof'));
  expect(await next()).toMatchObject({ startsAt: time.startsAt });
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
