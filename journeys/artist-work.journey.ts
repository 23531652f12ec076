import { eq } from 'drizzle-orm';
import { addMinutes } from '../server/base/clock.ts';
import { flashDesigns, portfolioItems } from '../server/database/schema/artists.ts';
import { inDays } from '../server/testing/submissions.ts';
import { DEFAULT_TIME_ZONE, toDateKey } from '../src/app/domain/dates/day-keys.ts';
import { expect, expectNoBarriers, test } from './journey.ts';
import { artistOn, attach, PICTURE, tap } from './steps.ts';

test('an artist adds a photo to the portfolio, and a flash design', async ({ page, server: { db } }) => {
  const artist = await artistOn(page, db, { published: true, styleSlugs: ['blackwork'] });
  const onPage = async () => {
    const answer = await page.request.get(`/api/artists/${artist.slug}`);
    return answer.json() as Promise<{
      portfolio: { healed: boolean }[];
      flashAvailable: { title: string }[];
    }>;
  };

  await test.step('uploads a photo and describes it', async () => {
    await page.goto('/artista/lavori');
    await expectNoBarriers(page);
    await attach(page, 'Carica foto', PICTURE);
    const sheet = page.getByRole('dialog', { name: 'Foto del portfolio' });
    await sheet.getByRole('radio', { name: 'Guarito' }).click();
    await tap(sheet, 'Blackwork');
    await sheet.getByLabel('Zona').fill('avambraccio');
    await tap(sheet, 'Avambraccio sx');
    await sheet.getByLabel('Misura').fill('12 cm');
    await sheet.getByLabel('Ore di lavoro').fill('3 ore');
    await sheet.getByLabel('Ore di lavoro').press('Enter');
    await expectNoBarriers(page);
    const mine = eq(portfolioItems.artistId, artist.id);
    await expect
      .poll(async () => (await db.select().from(portfolioItems).where(mine))[0])
      .toMatchObject({
        healed: true,
        styleSlug: 'blackwork',
        zoneSlug: 'avambraccio-sx',
        sizeCm: 12,
        hours: 3,
      });
    await tap(page, 'Chiudi');
    expect((await onPage()).portfolio).toMatchObject([{ healed: true }]);
  });

  const stored = async () =>
    (await db.select().from(flashDesigns).where(eq(flashDesigns.artistId, artist.id)))[0];
  const row = page.locator('vl-flash-row');
  await test.step('adds a design and marks it as sold', async () => {
    await page.getByRole('tab', { name: 'Flash' }).click();
    await tap(page, 'Nuovo flash');
    await expect(page.getByText('Mancano ancora la foto, il titolo, il prezzo e la misura.')).toBeVisible();
    await attach(page, 'Foto del flash, oppure scegli un file', PICTURE);
    await page.getByLabel('Titolo').fill('Serpente e chiave');
    await page.goBack();
    await expect(page.getByRole('dialog')).toBeHidden();
    await tap(page, 'Nuovo flash');
    await expect(page.getByLabel('Titolo')).toHaveValue('Serpente e chiave');
    await page.getByLabel('Prezzo').fill('260');
    await page.getByLabel('Misura').fill('12 cm');
    await expect(page.getByText('Manca', { exact: false })).toHaveCount(0);
    await expectNoBarriers(page);
    const until = page.getByLabel('Sul muro fino al');
    for (const typed of ['0202', '020227']) {
      await until.pressSequentially(typed);
      await tap(page, 'Metti sul muro');
      await expect(until).toBeFocused();
    }
    await until.fill(toDateKey(DEFAULT_TIME_ZONE, inDays(30, 12)));
    await tap(page, 'Metti sul muro');
    await expect(row).toContainText('DISPONIBILE');
    const availableUntil = addMinutes(inDays(30, 23), 59);
    expect(await stored()).toMatchObject({ priceCents: 26_000, sizeCm: 12, availableUntil });
    expect((await onPage()).flashAvailable).toMatchObject([{ title: 'Serpente e chiave' }]);

    await tap(page, 'Riserva Serpente e chiave');
    await expect(row).toContainText('tenuta fino');
    await expect.poll(async () => (await onPage()).flashAvailable).toEqual([]);
    await tap(page, 'Vendi Serpente e chiave');
    await expect(row).toContainText('VENDUTO');
    await expectNoBarriers(page);
  });

  await test.step('archives the design and restores it', async () => {
    await tap(page, 'Archivia Serpente e chiave');
    await expect(page.getByText('«Serpente e chiave» archiviato')).toBeVisible();
    await tap(page, 'Annulla');
    await expect(row).toContainText('VENDUTO');
    await expect.poll(async () => (await stored()).status).toBe('SOLD');
    await tap(page, 'Archivia Serpente e chiave');
    await tap(page, 'Vedi gli archiviati · 1');
    await tap(page, 'Ripristina Serpente e chiave');
    await expect(row).toContainText('VENDUTO');
    await expect.poll(async () => (await stored()).status).toBe('SOLD');
    await page.goto('/artista/lavori?vista=flash');
    await expect(row).toContainText('VENDUTO');
  });
});
