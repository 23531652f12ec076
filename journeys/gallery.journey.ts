import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { AxeBuilder } from '@axe-core/playwright';
import type { Page } from '@playwright/test';
import { expect, test } from './journey.ts';

/** Buttons that open the shared sheets. */
const SHEET_BUTTONS = [
  ...['Bologna', 'Tutti gli stili', 'Guarda le foto', 'Vedi brief completo'],
  ...['+ Aggiungi a mano', 'Proponi questo slot'],
];

const focused = (page: Page) => page.locator(':focus');

/** Presses Tab from the top of the page until the button has the focus, as keyboard users would. */
async function tabTo(page: Page, name: string): Promise<void> {
  const button = page.getByRole('button', { name, exact: true });
  // Wait until hydration has removed this attribute. Before that, one of the sample bars may take the focus.
  await expect(page.locator('[ngh]')).toHaveCount(0);
  await page.getByRole('link', { name: 'Vai al contenuto' }).focus();
  for (let presses = 0; presses < 80; presses++) {
    await page.keyboard.press('Tab');
    if (await button.evaluate((element) => element === document.activeElement)) return;
  }
  throw new Error(`Tab never reaches “${name}”.`);
}

test('a sheet can be opened, used and closed with the keyboard', async ({ page }) => {
  await page.goto('/_ui');
  await tabTo(page, 'Apri sheet «lista»');
  await page.keyboard.press('Enter');

  const dialog = page.getByRole('dialog', { name: /^Lista d’attesa di/ });
  await expect(dialog).toBeFocused();
  // After the last control, the focus moves to the browser's own interface, and never to the page behind the sheet.
  const stops = [];
  for (const key of [...Array<string>(6).fill('Tab'), ...Array<string>(6).fill('Shift+Tab')]) {
    await page.keyboard.press(key);
    stops.push(
      await page.evaluate(() => {
        const at = document.activeElement!;
        return at.closest('dialog') ? (at.getAttribute('aria-label') ?? at.textContent.trim()) : at.tagName;
      }),
    );
  }
  expect(stops.filter((stop) => stop !== 'BODY')).toEqual([
    ...['Nome', 'Email', 'Mettimi in lista', 'Chiudi', 'Nome'],
    ...['Chiudi', 'Mettimi in lista', 'Email', 'Nome', 'Chiudi'],
  ]);

  await page.mouse.click(195, 40);
  await expect(dialog).toBeVisible();
  await page.keyboard.press('Escape');
  await expect(dialog).toBeHidden();
  await expect(focused(page)).toHaveText('Apri sheet «lista»');
});

test('a sheet is at the bottom edge on phones, and in the centre on larger screens', async ({ page }) => {
  const dialog = page.getByRole('dialog');
  const place = async (width: number) => {
    await page.setViewportSize({ width, height: 900 });
    await dialog.evaluate((panel) => Promise.all(panel.getAnimations().map(({ finished }) => finished)));
    const box = await dialog.boundingBox();
    if (!box) throw new Error('The sheet isn’t visible.');
    const below = 900 - box.y - box.height;
    return {
      left: box.x,
      width: box.width,
      isAtTheEdge: below === 0,
      isInTheMiddle: Math.abs(below - box.y) <= 1,
      hasHandle: await dialog.locator('.handle').isVisible(),
    };
  };

  await page.goto('/_ui#sheet-proposta');
  await expect(dialog).toBeVisible();
  expect(await place(767)).toEqual({
    ...{ left: 0, width: 767, isAtTheEdge: true, isInTheMiddle: false, hasHandle: true },
  });
  expect(await place(768)).toEqual({
    ...{ left: 144, width: 480, isAtTheEdge: false, isInTheMiddle: true, hasHandle: false },
  });
});

test('arrow keys change tabs, and a blocked switch keeps its value', async ({ page }) => {
  await page.goto('/_ui');
  const tab = (name: string) => page.getByRole('tab', { name, exact: true });
  await tab('Portfolio').focus();
  for (const name of ['Flash', 'Portfolio']) {
    await page.keyboard.press('ArrowRight');
    await expect(tab(name)).toBeFocused();
    await expect(tab(name)).toHaveAttribute('aria-selected', 'true');
  }

  const limit = page.getByRole('switch', { name: 'Limite settimanale' });
  const before = await limit.evaluate((it) => it.outerHTML);
  await limit.click({ force: true });
  await limit.press('Space');
  expect(await limit.evaluate((it) => it.outerHTML)).toBe(before);
  await expect(limit).toBeFocused();
});

test('every widget fits the smallest phone and passes the accessibility check', async ({ page }) => {
  await page.setViewportSize({ width: 320, height: 700 });
  await page.goto('/_ui');
  const tooWide = await page.evaluate(() =>
    [document.documentElement, ...document.querySelectorAll('main')]
      .filter(({ scrollWidth, clientWidth }) => scrollWidth > clientWidth)
      .map(({ tagName }) => tagName),
  );
  expect(tooWide).toEqual([]);

  const { violations } = await new AxeBuilder({ page }).analyze();
  expect(violations.map(({ id, nodes }) => [id, nodes.map((node) => node.html)])).toEqual([]);
});

test('the gallery shows every widget', async ({ page }) => {
  const folder = join(import.meta.dirname, '../src/app/ui');
  const files = readdirSync(folder).filter((name) => /^[^.]+\.ts$/.test(name));
  const selectors = files.flatMap((name) =>
    Array.from(
      readFileSync(join(folder, name), 'utf8').matchAll(/^  selector: '(.*vl-.+)',$/gm),
      ([, it]) => it,
    ),
  );
  expect(selectors.length).toBeGreaterThan(90);
  await page.goto('/_ui#sheet-lista');
  let missing = selectors;
  const look = async () => {
    await expect(page.getByRole('dialog')).toBeVisible();
    missing = await page.evaluate(
      (all) => all.filter((selector) => !document.querySelector(selector)),
      missing,
    );
    await page.keyboard.press('Escape');
    await expect(page.getByRole('dialog')).toBeHidden();
  };
  await look();
  const samples = page.locator('ui-sheet-samples, vl-booking-gallery, vl-brief-gallery');
  // Sheets are only in the page while they are open.
  for (const name of SHEET_BUTTONS) {
    await samples.getByRole('button', { name }).click();
    await look();
  }
  expect(missing).toEqual([]);
});
