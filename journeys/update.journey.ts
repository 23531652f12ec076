import { expect, test } from './journey.ts';

test('a link still leads on when an update has replaced the page behind it', async ({ page }) => {
  await page.goto('/app/progetti/brief');
  const link = page.getByRole('link', { name: 'Avvisi' });
  await expect(link).toBeVisible();
  await page.waitForLoadState('networkidle');
  await page.route('**/*.js', (route) => route.fulfill({ status: 404 }), { times: 1 });
  await link.click();
  await expect(page).toHaveURL(/^[^?]*\/(app\/avvisi|accedi)/);
});
