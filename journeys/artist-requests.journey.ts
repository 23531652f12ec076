import type { Locator, Page } from '@playwright/test';
import { eq } from 'drizzle-orm';
import { artistSettings } from '../server/database/schema/artists.ts';
import { submissions } from '../server/database/schema/projects.ts';
import { newRequest } from '../server/testing/submissions.ts';
import { expect, expectNoBarriers, test } from './journey.ts';
import { artistOn, tap } from './steps.ts';

async function longPress(page: Page, row: Locator) {
  await row.hover();
  await page.mouse.down();
  await expect(page.getByText('1 selezionata')).toBeVisible();
  await page.mouse.up();
}

test('an artist declines two requests, undoes that, and later deletes one permanently', async ({
  page,
  browser,
  server: { db },
}) => {
  const artist = await artistOn(page, db);
  const wolf = await newRequest(db, artist, { title: 'Lupo sul braccio' });
  const moon = await newRequest(db, artist, { title: 'Luna sul polso' });
  const client = await browser.newPage();
  const replyOf = async ({ project }: typeof wolf) => {
    await client.goto(`/app/progetti/${project.publicToken}`);
    return client.locator('vl-reply-card');
  };
  const rows = page.locator('vl-request-row');
  const tab = (name: string) => page.getByRole('radio', { name });
  const button = (name: string) => page.getByRole('button', { name, exact: true });

  await page.goto('/artista');
  await expect(page.getByRole('heading', { name: 'Avambraccio sx · fineline · 12 cm' })).toHaveCount(2);
  await expectNoBarriers(page);
  await page.getByRole('link', { name: 'Richieste', exact: true }).click();
  await expect(tab('Nuove · 2')).toBeChecked();
  await expectNoBarriers(page);

  const declineBoth = async () => {
    await button('Declina').click();
    const sheet = page.getByRole('dialog', { name: 'Perché declini' });
    await expect(sheet.getByRole('radio', { name: 'Agenda piena' })).toBeChecked();
    await expect(sheet.getByText('Passala a un collega dello studio')).toBeHidden();
    await expectNoBarriers(page);
    await sheet.getByRole('button', { name: 'Declina' }).click();
    await expect(rows).toHaveCount(0);
    await expect(page.getByText('2 richieste declinate')).toBeVisible();
    await expect(tab('Declinate · 2')).toBeVisible();
  };

  await longPress(page, rows.first());
  await expect(page).toHaveURL('/artista/richieste');
  await expect(rows.first().getByRole('checkbox')).toBeChecked();
  await button('Seleziona tutte').click();
  await expect(page.getByText('2 selezionate')).toBeVisible();
  await expectNoBarriers(page);
  await declineBoth();
  await expect((await replyOf(wolf)).locator('vl-badge')).toHaveText('DECLINATA');

  await button('Annulla').click();
  await expect(rows).toHaveCount(2);
  await expect(tab('Nuove · 2')).toBeChecked();
  await expect((await replyOf(wolf)).locator('vl-badge')).toHaveText('IN ATTESA');

  await button('Seleziona').click();
  await button('Seleziona tutte').click();
  await declineBoth();
  // The undo bar stays open while the pointer is over it.
  await page.mouse.move(0, 0);
  await expect(button('Annulla')).toBeHidden({ timeout: 12_000 });

  await tab('Declinate').click();
  await button('Seleziona').click();
  await page.getByRole('checkbox', { name: 'Luna sul polso' }).click();
  await button('Elimina per sempre').click();
  await expect(page.getByRole('alert')).toHaveText(/Il cliente vede comunque com’è finita/);
  await expectNoBarriers(page);
  await page.waitForTimeout(600);
  await button('Sì, eliminala').click();
  await expect(rows).toHaveCount(1);
  await page.reload();
  await tab('Declinate · 1').click();
  await expect(rows).toHaveText(/Lupo sul braccio/);
  await expect((await replyOf(moon)).locator('vl-badge')).not.toHaveText('IN ATTESA');

  const stored = await db.select().from(submissions).where(eq(submissions.artistId, artist.id));
  expect(stored).toMatchObject([{ id: wolf.id, state: 'DECLINED', declineReason: 'BOOKS_FULL' }]);
});

test('a double tap that declines a request doesn’t undo it at once', async ({ page, server: { db } }) => {
  const { id } = await newRequest(db, await artistOn(page, db));
  await page.goto('/artista');
  await tap(page, 'Declina');
  await tap(page.getByRole('dialog'), 'Declina');
  await page.getByRole('button', { name: 'Annulla' }).hover();
  await page.mouse.down({ clickCount: 2 });
  await page.mouse.up({ clickCount: 2 });
  await expect(page.getByText('Richiesta declinata')).toBeVisible();
  const [request] = await db.select().from(submissions).where(eq(submissions.id, id));
  expect(request.state).toBe('DECLINED');
});

test('an artist reopens the books from the today page', async ({ page, server: { db } }) => {
  const artist = await artistOn(page, db);
  const books = eq(artistSettings.artistId, artist.id);
  await db.update(artistSettings).set({ booksOpen: false, booksClosedBy: 'LIMIT' }).where(books);
  await page.goto('/artista');
  await tap(page, 'Apri i books');
  await expect(page.getByText(/^Books aperti fino a/)).toBeVisible();
  await page.reload();
  await expect(page.getByText('Niente ha bisogno di te adesso')).toBeVisible();
});
