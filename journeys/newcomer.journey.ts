import { expect, test } from './journey.ts';

test('before the scripts have loaded, only new visitors see the first question', async ({ page }) => {
  await page.route('**/*.js', (route) => route.abort());
  const question = page.getByRole('heading', { name: 'Dove vuoi tatuarlo?' });
  await page.goto('/app/progetti/brief?fbclid=1');
  await expect(question).toBeVisible();
  await expect(page.getByRole('link', { name: 'Agenda' })).toBeVisible();

  for (const mark of ['vellora.project.active', 'vellora.project.local', 'vellora.greeted']) {
    await page.evaluate((key) => localStorage.setItem(key, '1'), mark);
    await page.reload();
    await expect(page.getByRole('link', { name: 'Agenda' })).toBeVisible();
    await expect(question).toBeHidden();
    await page.evaluate(() => localStorage.clear());
  }
});
