import { eq } from 'drizzle-orm';
import { calendarEntries, workingHours } from '../server/database/schema/calendar.ts';
import { stations, studioMembers, studios } from '../server/database/schema/studios.ts';
import { inDays } from '../server/testing/submissions.ts';
import { toDateKey } from '../src/app/domain/dates/day-keys.ts';
import { expect, expectNoBarriers, test } from './journey.ts';
import { artistOn, register, tap } from './steps.ts';

test('the desk books a walk-in client with an artist who is free', async ({
  page,
  browser,
  server: { db },
}) => {
  const desk = { name: 'Paola Remondini', email: 'paola.counter@example.org' };
  await register(page.request, desk);
  const { user } = await (await page.request.get('/api/auth/session')).json();
  const context = await browser.newContext();
  const own = await context.newPage();
  const artist = await artistOn(own, db, { displayName: 'Tommaso Ghelfi' });
  // The tests run at any hour, so the artist works around the clock in a studio that never closes.
  await db
    .update(workingHours)
    .set({ startMin: 0, endMin: 1440 })
    .where(eq(workingHours.personId, artist.userId));
  const [{ id: studioId }] = await db
    .insert(studios)
    .values({ slug: 'bancone', name: 'Bancone', stationsEnabled: true })
    .returning();
  const [chair] = await db.insert(stations).values({ studioId, name: 'Specchio', position: 0 }).returning();
  const member = { studioId, status: 'ACTIVE' as const };
  await db.insert(studioMembers).values([
    { ...member, userId: user.id, ...desk, role: 'RECEPTION' },
    { ...member, userId: artist.userId, name: 'T', email: 'tommaso.counter@example.org', role: 'ARTIST' },
  ]);
  await db.insert(calendarEntries).values({
    studioId,
    personId: artist.userId,
    kind: 'BOOKING',
    status: 'COMPLETED',
    startsAt: inDays(-9, 10),
    endsAt: inDays(-9, 12),
    clientName: 'Marta Rossi',
    clientEmail: 'marta.counter@example.org',
  });

  await page.goto(`/studio/${studioId}/studio`);
  await expect(page.getByRole('link', { name: 'Consensi' })).toBeVisible();
  await expectNoBarriers(page);
  await page.getByRole('navigation', { name: 'Studio' }).getByRole('link', { name: 'Walk-in' }).click();
  await expect(page.locator('main')).toContainText('La postazione è libera adesso.');
  await expectNoBarriers(page);

  await tap(page, 'Mettilo qui');
  const sheet = page.getByRole('dialog', { name: 'Nuova prenotazione' });
  await expect(sheet).toContainText('Con Tommaso Ghelfi · Specchio');
  await sheet.getByPlaceholder('Nome del cliente').fill('marta');
  await sheet.getByRole('button', { name: /^Marta Rossi/ }).click();
  await expectNoBarriers(page);
  await tap(sheet, 'Prenota');
  await expect(sheet).toBeHidden();
  await expect(page.locator('main')).toContainText('marta è in agenda con Tommaso Ghelfi.');

  const [booked] = await db.select().from(calendarEntries).where(eq(calendarEntries.stationId, chair.id));
  expect(booked).toMatchObject({
    personId: artist.userId,
    clientName: 'Marta Rossi',
    clientEmail: 'marta.counter@example.org',
    status: 'CONFIRMED',
  });
  await own.goto(`/artista/calendario?vista=giorno&giorno=${toDateKey('Europe/Rome', booked.startsAt)}`);
  await expect(own.locator('vl-cal-grid').getByRole('button', { name: /^Marta Rossi/ })).toBeVisible();
  await context.close();
});
