import { eq } from 'drizzle-orm';
import { calendarEntries } from '../server/database/schema/calendar.ts';
import { stations, studioMembers, studios } from '../server/database/schema/studios.ts';
import { openEveryDay } from '../server/testing/studios.ts';
import { newArtist } from '../server/testing/submissions.ts';
import { expect, expectNoBarriers, test } from './journey.ts';
import { artistOn, choose, tap } from './steps.ts';

test('a studio’s agenda prevents two appointments at the same station', async ({ page, server: { db } }) => {
  const studio = { slug: 'agenda', name: 'Agenda', stationsEnabled: true };
  const [{ id: studioId }] = await db.insert(studios).values(studio).returning();
  await openEveryDay(db, studioId);
  const [chair] = await db
    .insert(stations)
    .values({ studioId, name: 'Postazione 1', position: 0 })
    .returning();
  const [ada, leo] = [await artistOn(page, db, { displayName: 'Ada Moretti' }), await newArtist(db)];
  const members = [
    { userId: ada.userId, name: 'Ada', email: 'ada.agenda@example.org', role: 'OWNER' as const },
    { userId: leo.userId, name: 'Nina', email: 'nina.agenda@example.org', role: 'ARTIST' as const },
  ];
  await db
    .insert(studioMembers)
    .values(members.map((member) => ({ ...member, studioId, status: 'ACTIVE' as const })));

  await page.goto(`/studio/${studioId}/agenda`);
  await tap(page, 'Giorno successivo');
  await expect(page).toHaveURL(/\?giorno=\d{4}-\d\d-\d\d$/);
  const rows = page.getByRole('row');
  await expect(rows).toHaveText([/ST 1/, /10:00/, /12:00/, /14:00/, /16:00/, /18:00/, /20:00/]);
  await expectNoBarriers(page);

  await test.step('scrolls the page while the pointer is over the grid', async () => {
    const { width, height } = page.viewportSize()!;
    await page.setViewportSize({ width, height: 500 });
    await rows.nth(1).hover();
    const turnWheel = async () => {
      await page.mouse.wheel(0, 100);
      return page.locator('main').evaluate(({ scrollTop }) => scrollTop);
    };
    await expect.poll(turnWheel).toBeGreaterThan(50);
    await page.setViewportSize({ width, height });
  });

  const sheet = page.getByRole('dialog', { name: 'Nuova prenotazione' });
  const book = sheet.getByRole('button', { name: 'Prenota', exact: true });
  await tap(page, '+ Prenota');
  await expect(sheet.getByRole('button', { name: 'Postazione 1 · 14:00 – 17:00' })).toBeVisible();
  await sheet.getByPlaceholder('Nome del cliente').fill('Marta Rossi');
  await choose(sheet, 'Ada Moretti');
  await expectNoBarriers(page);
  await book.click();
  await expect(sheet).toBeHidden();
  await expect(rows.filter({ hasText: 'Ada' })).toHaveText([/14:00/, /16:00/]);

  await tap(page, '+ Prenota');
  await sheet.getByPlaceholder('Nome del cliente').fill('Elena Vismara');
  await choose(sheet, 'Nina Ferri');
  await expect(sheet).toContainText('Postazione 1 è già occupata dalle 14:00 alle 17:00 da Ada Moretti.');
  await expect(book).toBeDisabled();
  await tap(sheet, 'Scegli altro slot');
  await choose(sheet, '17:00');
  await expect(sheet).not.toContainText('Conflitto di postazione');
  await expectNoBarriers(page);
  await book.click();
  await expect(rows.filter({ hasText: 'Nina' })).toHaveText([/18:00/]);
  const stored = await db.select().from(calendarEntries).where(eq(calendarEntries.studioId, studioId));
  expect(stored).toMatchObject([
    { personId: ada.userId, stationId: chair.id, status: 'CONFIRMED', clientName: 'Marta Rossi' },
    { personId: leo.userId, stationId: chair.id, status: 'CONFIRMED', clientName: 'Elena Vismara' },
  ]);

  await test.step('allows the conflict if the studio’s settings permit it', async () => {
    await db.update(studios).set({ preventConflicts: false }).where(eq(studios.id, studioId));
    await page.reload();
    await tap(page, '+ Prenota');
    await sheet.getByPlaceholder('Nome del cliente').fill('Giulia Norberti');
    await choose(sheet, 'Nina Ferri');
    await expect(sheet).toContainText('Conflitto di postazione');
    await book.click();
    await expect(page.getByRole('cell', { name: 'CONFLITTO' }).first()).toBeVisible();
    await choose(page, 'Settimana');
    await expect(page.locator('vl-list-group').filter({ hasText: 'Giulia Norberti' })).toContainText(
      '3 prenotazioni',
    );
    await expectNoBarriers(page);
  });

  await test.step('shows the full time beside a long station name on a small phone', async () => {
    await db.update(stations).set({ name: 'Postazione grande accanto alla finestra' });
    await page.setViewportSize({ width: 320, height: 640 });
    await page.reload();
    await tap(page, '+ Prenota');
    const time = sheet.getByRole('button', { name: /^Quando: .* finestra/ });
    expect(await time.evaluate((field) => field.scrollHeight - field.clientHeight)).toBe(0);
  });

  await test.step('shows the appointments in the artist’s own calendar', async () => {
    await page.goto('/artista/calendario');
    await expect(page.locator('main')).toContainText('Marta');
  });
});
