import type { Page } from '@playwright/test';
import { expect, test } from './journey.ts';
import { register } from './steps.ts';

test.use({ hasTouch: true, isMobile: true });

/** Drags a finger down the page and lets go. */
async function pull(page: Page, distance: number) {
  const phone = await page.context().newCDPSession(page);
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', ...touchPoints: { x: number; y: number }[]) =>
    phone.send('Input.dispatchTouchEvent', { type, touchPoints });
  const [x, y] = [195, 200];
  await touch('touchStart', { x, y });
  for (const part of [0.1, 0.5, 1]) await touch('touchMove', { x, y: y + part * distance });
  await touch('touchEnd');
}

test('pull-to-refresh keeps the page visible until the new data has loaded', async ({ page }) => {
  await register(page.request, { name: 'Pia Blu', email: 'pia@example.org' });
  await page.goto('/app/progetti');
  const empty = page.getByText('Nessun progetto, ancora');
  await expect(empty).toBeVisible();
  await page.waitForLoadState('networkidle');

  const answered = Promise.withResolvers<void>();
  let loads = 0;
  await page.route('**/api/me/projects', async (route) => {
    loads++;
    await answered.promise;
    await route.continue();
  });
  const refreshing = page.getByRole('status').getByText('Aggiornamento');
  await pull(page, 100);
  await expect(page.locator('vl-pull-indicator > *')).toHaveCount(0);
  expect(loads).toBe(0);

  await pull(page, 128);
  await expect.poll(() => loads).toBe(1);
  await page.waitForTimeout(600);
  await expect(refreshing).toBeAttached();
  await expect(empty).toBeVisible();
  answered.resolve();
  await expect(refreshing).toHaveCount(0);
  await expect(empty).toBeVisible();
});
