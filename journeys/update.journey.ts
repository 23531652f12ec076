import { expect, test } from './journey.ts';

test('a link leads on when an update has replaced its page, and says so when the connection is gone', async ({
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
