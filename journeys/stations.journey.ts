import type { Page } from '@playwright/test';
import { eq } from 'drizzle-orm';
import { addDaysToKey, DEFAULT_TIME_ZONE, toDateKey } from '../src/app/domain/dates/day-keys.ts';
import type { Database } from '../server/database/connect.ts';
import { stations, studioGuests, studioMembers } from '../server/database/schema/studios.ts';
import { newStudio } from '../server/testing/studios.ts';
import { expect, expectNoBarriers, test } from './journey.ts';
import { choose, type Person, register, tap } from './steps.ts';

/** Creates an empty studio, and signs in its owner on this page. */
async function ownStudio(page: Page, db: Database, owner: Person) {
  await register(page.request, owner);
  const { user } = await (await page.request.get('/api/auth/session')).json();
  const studio = await newStudio(db, { name: 'Filo Spinato', city: 'Milano' });
  const member = { ...owner, studioId: studio.id, userId: user.id };
  await db.insert(studioMembers).values({ ...member, role: 'OWNER', status: 'ACTIVE' });
  return studio;
}

test('an owner adds, renames and removes stations', async ({ page, server: { db } }) => {
  const owner = { name: 'Carla Brugnoli', email: 'carla.sedie@example.org' };
  const studio = await ownStudio(page, db, owner);
  await page.goto(`/studio/${studio.id}/postazioni`);
  await expect(page.locator('main')).toContainText('Nessuna sedia, ancora.');
  const chairs = page.getByRole('list', { name: 'Postazioni' }).getByRole('listitem');
  await tap(page, 'Aggiungi una sedia');
  await expect(chairs).toHaveText([/Station 1.*Libera tutto il giorno.*LIBERA/]);
  await tap(page, 'Aggiungi una sedia');
  await expect(chairs).toHaveCount(2);
  await expectNoBarriers(page);

  await chairs.first().getByRole('button').click();
  const sheet = page.getByRole('dialog', { name: 'Station 1' });
  await sheet.getByLabel('Nome').fill('station 2');
  await expect(sheet.getByRole('alert')).toContainText('C’è già una postazione con questo nome');
  await expectNoBarriers(page);
  await sheet.getByLabel('Nome').fill('Vetrina');
  await sheet.getByLabel('Etichetta').fill('Al sole');
  await page.keyboard.press('Enter');
  await expect(sheet).toBeHidden();
  await expect(chairs.first()).toContainText('Vetrina · Al sole');

  await page.getByRole('button', { name: 'Station 2' }).press('Enter');
  await page.getByRole('button', { name: 'Togli la postazione' }).press('Enter');
  await expect(page.getByRole('button', { name: 'Tieni la postazione' })).toBeFocused();
  await expectNoBarriers(page);
  await tap(page, 'Sì, togli la postazione');
  await expect(chairs).toHaveCount(1);
  const stored = await db.select().from(stations).where(eq(stations.studioId, studio.id));
  expect(stored).toMatchObject([{ name: 'Vetrina', label: 'Al sole' }]);
});

test('an owner invites a guest artist, whose stay appears on the studio’s public page', async ({
  page,
  server: { db },
  mailedLinks,
}) => {
  const owner = { name: 'Dario Comencini', email: 'dario.guest@example.org' };
  const studio = await ownStudio(page, db, owner);
  await page.goto(`/studio/${studio.id}/postazioni`);
  await tap(page, 'Aggiungi una sedia');
  await expect(page.getByRole('button', { name: 'Station 1' })).toBeVisible();
  await page.goto(`/studio/${studio.id}/guest`);
  await expect(page.locator('main')).toContainText('Nessun guest in arrivo.');

  const today = toDateKey(DEFAULT_TIME_ZONE, Date.now());
  await tap(page, 'Aggiungi un guest');
  const sheet = page.getByRole('dialog', { name: 'Aggiungi un guest' });
  await expect(sheet.getByLabel('Nome')).toBeVisible();
  await expect(sheet.getByRole('alert')).toHaveCount(0);
  await sheet.getByLabel('Nome').fill('Noemi Taranto');
  await sheet.getByLabel('Da dove arriva').fill('Lisbona');
  await sheet.getByLabel('Email').fill('Noemi.Guest@example.org');
  await sheet.getByLabel('Arriva', { exact: true }).fill(addDaysToKey(today, 20));
  await sheet.getByLabel('Riparte').fill(addDaysToKey(today, 19));
  await expect(sheet.getByRole('alert')).toContainText('Riparte prima di arrivare');
  await sheet.getByLabel('Riparte').fill(addDaysToKey(today, 22));
  await choose(sheet, 'Station 1');
  await tap(sheet, 'Flash');
  await tap(sheet, 'Uno slot in più');
  await expectNoBarriers(page);
  await tap(sheet, 'Aggiungi il guest');
  const row = page.getByRole('listitem').getByRole('button', { name: 'Noemi Taranto' });
  await expect(row).toContainText('Lisbona · Station 1');
  await expectNoBarriers(page);
  await expect.poll(() => mailedLinks('noemi.guest@example.org'), { timeout: 15_000 }).toHaveLength(1);
  const [stay] = await db.select().from(studioGuests).where(eq(studioGuests.studioId, studio.id));
  expect(stay).toMatchObject({ works: ['FLASH'], slotsTotal: 1 });
  expect([stay.startsAt, stay.endsAt].map((moment) => toDateKey(DEFAULT_TIME_ZONE, moment))).toEqual([
    addDaysToKey(today, 20),
    addDaysToKey(today, 22),
  ]);

  await page.goto(`/studi/${studio.slug}`);
  await expect(page.locator('main')).toContainText('Noemi Taranto');

  await page.goto(`/studio/${studio.id}/guest`);
  await row.click();
  await tap(page, 'Cancella il guest spot');
  await tap(page, 'Sì, cancella il guest spot');
  await expect(page.locator('main')).toContainText('Nessun guest in arrivo.');
});
