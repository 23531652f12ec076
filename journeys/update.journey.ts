import { newArtist } from '../server/testing/submissions.ts';
import { expect, test } from './journey.ts';
import { tap } from './steps.ts';

test('a link still works after an update has replaced its page, and shows an error when offline', async ({
  page,
  context,
}) => {
  await page.goto('/app/progetti/brief');
  const link = page.getByRole('link', { name: 'Avvisi' });
  await expect(link).toBeVisible();
  await page.waitForLoadState('networkidle');
  await context.setOffline(true);
  await link.click();
  const message = page.getByRole('status').filter({ hasText: 'Non riesco ad aprire la pagina.' });
  await expect(message).toBeVisible();
  await expect(page.getByRole('heading', { name: 'Dove vuoi tatuarlo?' })).toBeVisible();

  await context.setOffline(false);
  await page.route('**/*.js', (route) => route.fulfill({ status: 404 }), { times: 1 });
  await message.getByRole('button', { name: 'Riprova' }).click();
  await expect(page).toHaveURL(/^[^?]*\/(app\/avvisi|accedi)/);
  await expect(message).toHaveCount(0);
});

test('a page whose scripts don’t load shows an error on the first tap, and works after a reload', async ({
  page,
  context,
  server: { db },
}) => {
  const { slug } = await newArtist(db);
  await page.goto(`/artisti/${slug}`);
  await page.waitForLoadState('networkidle');
  await context.setOffline(true);
  await tap(page, 'Lista d’attesa');
  const message = page.getByRole('status').filter({ hasText: 'Non riesco ad aprire la pagina.' });
  await message.getByRole('button', { name: 'Riprova' }).click();
  await expect(page.getByRole('heading', { level: 1, name: 'Nina Ferri' })).toBeVisible();

  await context.setOffline(false);
  await message.getByRole('button', { name: 'Riprova' }).click();
  await expect(message).toHaveCount(0);
  await tap(page, 'Lista d’attesa');
  await expect(page.getByRole('dialog')).toBeVisible();
});
