import { eq, like } from 'drizzle-orm';
import { expect, it } from 'vitest';
import { DAY, fromNow } from '../clock.ts';
import { outbox, rateCounters, users } from '../database/schema/accounts.ts';
import { calendarEntries } from '../database/schema/calendar.ts';
import { TEMPLATES, type TemplateData } from '../outbox/templates.ts';
import { openTestApp } from '../testing.ts';
import { signUp } from '../testing/people.ts';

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

it('whoever has proven the typed address is led to the appointment in their account', async () => {
  const { browser } = await signUp(app, { intent: 'ARTIST' });
  const { user } = await signUp(app);
  await db.update(users).set({ emailProvenAt: fromNow() }).where(eq(users.id, user.id));
  const time = { startsAt: fromNow(3 * DAY), durationMin: 60, status: 'CONFIRMED' };
  await browser.post('/studio/calendar/bookings', { ...time, clientName: 'Leo', clientEmail: user.email });
  const mails = await db.select().from(outbox).where(eq(outbox.toEmail, user.email));
  expect(mails).toMatchObject([{ template: 'booked', data: { path: '/app/appuntamenti' } }]);
});
