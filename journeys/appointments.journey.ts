import { readFileSync } from 'node:fs';
import { eq } from 'drizzle-orm';
import ICAL from 'ical.js';
import { calendarEntries } from '../server/database/schema/calendar.ts';
import { users } from '../server/database/schema/accounts.ts';
import { enterAppointment, moveAppointment } from '../server/submissions/appointments/appointments.ts';
import { inDays, newArtist, newRequest } from '../server/testing/submissions.ts';
import { expect, expectNoBarriers, test } from './journey.ts';
import { register, tap } from './steps.ts';

const CLIENT = { name: 'Marta Rossi', email: 'marta.agenda@example.org' };

test('a client sees the next appointment, downloads it, and asks for another date', async ({
  page,
  server: { db },
}) => {
  await register(page.request, CLIENT);
  const [{ id: ownerId }] = await db.select().from(users).where(eq(users.email, CLIENT.email));
  const artist = await newArtist(db);
  const { id: submissionId } = await newRequest(db, artist, { ownerId });
  await page.goto('/app/appuntamenti');
  await expect(page.getByRole('heading', { name: 'Nessun appuntamento, ancora' })).toBeVisible();
  const booked = await enterAppointment(db, artist, {
    ...{ clientName: 'Marta', clientEmail: null, clientPhone: null, submissionId },
    ...{ startsAt: inDays(1, 11), durationMin: 180, status: 'CONFIRMED' },
  });

  const thisOne = eq(calendarEntries.id, booked.id);
  await db.update(calendarEntries).set({ cancellationHours: 48 }).where(thisOne);

  await page.reload();
  const next = page.locator('vl-appointment-hero');
  await expect(next).toContainText('DOMANI');
  await expect(next).toContainText('11:00 – 14:00 · 3 ORE');
  await expectNoBarriers(page);

  await test.step('downloads a valid calendar file', async () => {
    const saved = page.waitForEvent('download');
    await next.getByRole('link', { name: 'Scarica .ics' }).click();
    const file = await saved;
    expect(file.suggestedFilename()).toBe('vellora.ics');
    const calendar = new ICAL.Component(ICAL.parse(readFileSync(await file.path(), 'utf8')));
    const [event] = calendar.getAllSubcomponents('vevent').map((each) => new ICAL.Event(each));
    expect(event.summary).toBe('Tatuaggio con Nina Ferri');
    expect(event.startDate.toJSDate().toISOString()).toBe(inDays(1, 11));
  });

  await test.step('asks for another date', async () => {
    await tap(page, 'Sposta');
    const sheet = page.getByRole('dialog', { name: 'Sposta l’appuntamento' });
    await expect(sheet).toContainText('Mancano meno di 48 h');
    await sheet.getByRole('textbox').fill('Un sabato?');
    await expectNoBarriers(page);
    await tap(sheet, 'Chiedi di spostarlo');
    await expect(next).toContainText('Richiesta inviata: Nina Ferri ti propone una nuova data.');
    const [entry] = await db.select().from(calendarEntries).where(thisOne);
    expect(entry.rescheduleRequestedAt).not.toBeNull();
    const later = { startsAt: inDays(8, 11), durationMin: 180, notify: false };
    await moveAppointment(db, artist, booked.id, later);
    await page.reload();
    await expect(next).toContainText('FRA 8 GIORNI');
    await expect(next.getByRole('button', { name: 'Sposta' })).toBeEnabled();
  });
});
