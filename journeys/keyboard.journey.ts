import type { Page } from '@playwright/test';
import { expect, test } from './journey.ts';

const press = async (page: Page, name: string) => {
  await page.getByRole('button', { name, exact: true }).focus();
  await page.keyboard.press('Enter');
};

/**
 * Tabs through the rest of the page. Returns the controls that are covered by something else when they get the focus.
 */
async function coveredStops(page: Page): Promise<string[]> {
  const covered: string[] = [];
  for (;;) {
    await page.keyboard.press('Tab');
    const stop = await page.evaluate(() => {
      const control = document.activeElement!;
      const { left, top, width, height } = control.getBoundingClientRect();
      const seen = document.elementFromPoint(left + width / 2, top + height / 2);
      return { name: control.textContent.trim(), isCovered: !control.contains(seen) };
    });
    if (stop.isCovered) covered.push(stop.name);
    if (stop.name === 'Continua') return covered;
  }
}

test('a brief can be filled in with the keyboard alone', async ({ page }) => {
  await page.setViewportSize({ width: 390, height: 600 });
  await page.goto('/app/progetti/brief');
  await expect(page.getByRole('heading', { name: 'Dove vuoi tatuarlo?' })).toBeVisible();
  await page.keyboard.press('PageDown');
  await expect(page.getByRole('heading', { name: 'Dove vuoi tatuarlo?' })).not.toBeInViewport();

  for (const name of ['Braccio sinistro', 'Polso sx', 'Mano sx', 'Rimuovi Polso sx']) await press(page, name);
  await expect(page.getByRole('button', { name: 'Rimuovi Mano sx' })).toBeFocused();
  await page.keyboard.press('Enter');
  await expect(page.getByRole('button', { name: 'Vedi elenco completo' })).toBeFocused();

  await press(page, 'Continua');
  await expect(page.getByRole('heading', { name: 'In che stile?' })).toBeFocused();
  expect(await coveredStops(page)).toEqual([]);
  await press(page, 'Fineline');
  await page.waitForResponse('**/api/projects**');

  await page.getByRole('link', { name: 'Progetti' }).press('Enter');
  await page.getByRole('button', { name: 'Elimina bozza' }).press('Enter');
  await expect(page.getByRole('status').filter({ hasText: 'Bozza eliminata' })).toBeFocused();
  await page.keyboard.press('Tab');
  await expect(page.getByRole('button', { name: 'Annulla' })).toBeFocused();

  await page.getByRole('link', { name: 'Cerca' }).press('Enter');
  await expect(page.getByRole('main', { name: 'Scopri' })).toBeFocused();
});

test('at 400 % zoom, the bars scroll with the page and cover nothing', async ({ page }) => {
  await page.setViewportSize({ width: 320, height: 256 });
  await page.goto('/app/progetti/brief');
  for (const name of ['Braccio sinistro', 'Polso sx', 'Continua']) await press(page, name);
  await expect(page.getByRole('heading', { name: 'In che stile?' })).toBeFocused();
  expect(await coveredStops(page)).toEqual([]);
  await expect(page.getByRole('heading', { name: 'Il tuo progetto' })).not.toBeInViewport();

  await page.keyboard.press('Escape');
  await page.getByRole('link', { name: 'Avvisi' }).press('Enter');
  await expect(page.getByRole('link', { name: 'Progetti' })).not.toBeInViewport();
});
