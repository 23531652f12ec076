import { expect, test } from './journey.ts';

test.use({ javaScriptEnabled: false });

test('a missing page returns 404 with an explanation, even without JavaScript', async ({ page }) => {
  const answer = await page.goto('/non-esiste');
  expect(answer?.status()).toBe(404);
  await expect(page.getByText('Questa pagina non esiste')).toBeVisible();
  await expect(page.locator('meta[name=robots]')).toHaveAttribute('content', 'noindex, nofollow');
});
