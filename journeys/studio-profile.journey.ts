import type { Page } from '@playwright/test';
import { eq } from 'drizzle-orm';
import type { Database } from '../server/database/connect.ts';
import { studioHours, studioMembers, studioPhotos, studios } from '../server/database/schema/studios.ts';
import { expect, expectNoBarriers, test } from './journey.ts';
import { attach, PICTURE, register, tap } from './steps.ts';

/** Creates a studio and its owner, who is signed in on this page. */
async function ownStudio(page: Page, db: Database, studio: typeof studios.$inferInsert) {
  const owner = { name: 'Livia Corsi', email: `${studio.slug}@example.org` };
  await register(page.request, owner);
  const { user } = await (await page.request.get('/api/auth/session')).json();
  const [{ id: studioId }] = await db.insert(studios).values(studio).returning();
  await db
    .insert(studioMembers)
    .values({ ...owner, studioId, userId: user.id, role: 'OWNER', status: 'ACTIVE' });
  const stored = async () => (await db.select().from(studios).where(eq(studios.id, studioId)))[0];
  return { studioId, stored };
}

test('an owner completes the studio’s public page and publishes it', async ({ page, server: { db } }) => {
  const { studioId, stored } = await ownStudio(page, db, {
    slug: 'bottega-livia',
    name: 'Bottega',
    city: 'Milano',
  });
  const row = (name: string) => page.getByRole('button', { name });
  const sheet = page.getByRole('dialog');

  await page.goto(`/studio/${studioId}/profilo`);
  await expectNoBarriers(page);

  await test.step('sets the opening hours', async () => {
    await row('Orari di apertura').click();
    for (const day of ['Lunedì', 'Martedì', 'Mercoledì', 'Giovedì', 'Venerdì']) {
      await sheet.getByRole('switch', { name: day }).click();
    }
    await expectNoBarriers(page);
    await tap(sheet, 'Salva');
    await expect(row('Orari di apertura')).toContainText('Lun–Ven');
    const hours = await db.select().from(studioHours).where(eq(studioHours.studioId, studioId));
    expect(hours.map(({ startMin, endMin }) => [startMin, endMin])).toEqual(Array(5).fill([600, 1140]));
  });

  await test.step('enters the contact details', async () => {
    await row('Contatti').click();
    const [instagram, phone] = [sheet.getByLabel('Instagram'), sheet.getByLabel('Telefono')];
    await instagram.fill('https://www.instagram.com/Bottega.Livia/?igsh=abc');
    await phone.fill('12345');
    await expect(instagram).toHaveValue('@bottega.livia');
    await phone.blur();
    await expect(sheet.getByText('Il telefono non sembra giusto')).toBeVisible();
    await expect(sheet.getByRole('button', { name: 'Salva' })).toBeDisabled();
    await expectNoBarriers(page);
    await phone.fill('+39 02 123456');
    await page.route('**/api/studios/*', (route) => route.abort(), { times: 2 });
    await phone.press('Enter');
    await expect(sheet.getByRole('alert')).toContainText('Non sappiamo se siamo riusciti a salvare');
    await expect(phone).toHaveValue('+39 02 123456');
    await phone.press('Enter');
    await expect(row('Contatti')).toContainText('2');
    expect(await stored()).toMatchObject({ instagram: 'bottega.livia', phone: '+39 02 123456' });
  });

  await test.step('uploads photos', async () => {
    await row('Foto').last().click();
    await attach(page, 'Aggiungi foto', [PICTURE, 'public/brand/icon-32.png']);
    await expect(sheet.getByText('2 di 24')).toBeVisible();
    await tap(sheet, 'Togli la foto 1');
    await expectNoBarriers(page);
    await tap(sheet, 'Tocca di nuovo per togliere la foto 1');
    await expect(sheet.getByText('1 di 24')).toBeVisible();
    await tap(sheet, 'Chiudi');
    expect(await db.$count(studioPhotos, eq(studioPhotos.studioId, studioId))).toBe(1);
  });

  await test.step('publishes the page and hides it again', async () => {
    const show = async (isPublic: boolean) => {
      await row('Nome e indirizzo').click();
      await sheet.getByRole('switch', { name: 'Pagina pubblica visibile' }).click();
      await tap(sheet, 'Salva');
      await expect(sheet).toBeHidden();
      expect((await stored()).published).toBe(isPublic);
    };
    await row('Nome e indirizzo').click();
    await expectNoBarriers(page);
    await tap(sheet, 'Chiudi');
    await show(true);
    await page.getByRole('link', { name: 'Vedi la pagina pubblica' }).click();
    await expect(page.getByRole('region', { name: 'Orari di apertura' })).toContainText('10:00');
    await expect(page.getByRole('region', { name: 'Contatti' })).toContainText('@bottega.livia');
    await expect(page.getByRole('region', { name: 'Le foto' }).getByRole('button')).toHaveCount(1);
    await tap(page, 'Indietro');
    await show(false);
    expect((await page.goto('/studi/bottega-livia'))?.status()).toBe(404);
    await expect(page.getByText('Questo studio non c’è')).toBeVisible();
  });
});

test('an owner chooses which requests the studio accepts, and which notifications its team gets', async ({
  page,
  server: { db },
}) => {
  const { studioId, stored } = await ownStudio(page, db, {
    slug: 'bottega-chiusa',
    name: 'Bottega Chiusa',
    published: true,
  });
  const request = page.getByRole('link', { name: 'Invia richiesta allo studio' });
  await page.goto('/studi/bottega-chiusa');
  await expect(request).toBeVisible();

  await page.goto(`/studio/${studioId}/impostazioni`);
  const flip = (name: string) => page.getByRole('switch', { name, exact: true }).click();
  await flip('Richieste generiche');
  await flip('Richieste dirette');
  await flip('Nuova richiesta');
  await flip('Guest in arrivo');
  await expectNoBarriers(page);
  await expect.poll(stored).toMatchObject({
    acceptsStudioRequests: false,
    allowDirectArtistRequests: false,
    notificationsOff: ['NEW_REQUEST', 'GUEST_ARRIVING'],
  });
  await page.reload();
  await expect(page.getByRole('switch', { name: 'Guest in arrivo' })).not.toBeChecked();

  // Visitors get a cached page for a few seconds.
  await expect(async () => {
    await page.goto('/studi/bottega-chiusa');
    await expect(page.getByRole('heading', { name: 'Bottega Chiusa' })).toBeVisible();
    await expect(request).toHaveCount(0, { timeout: 500 });
  }).toPass();
});
