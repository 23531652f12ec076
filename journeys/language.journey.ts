import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from '@playwright/test';
import { eq } from 'drizzle-orm';
import { users } from '../server/database/schema/accounts.ts';
import { expect, test } from './journey.ts';
import { PASSWORD, register, signIn } from './steps.ts';

const ada = { name: 'Ada Grün', email: 'ada@example.org' };

const folder = join(import.meta.dirname, '../public/i18n/en');
/** All Italian texts whose English translation is different. */
const italian = new Set(
  readdirSync(folder)
    .flatMap((file) => Object.entries(JSON.parse(readFileSync(join(folder, file), 'utf8'))))
    .filter(([source, translation]) => source !== translation)
    .map(([source]) => source),
);

/** Returns the texts and labels on the page that are still in Italian. */
async function leftInItalian(page: Page): Promise<string[]> {
  const texts = await page.locator('body :not(:has(*))').allTextContents();
  const names = await page
    .locator('[aria-label], [placeholder]')
    .evaluateAll((elements) =>
      elements.flatMap((element) => ['aria-label', 'placeholder'].map((name) => element.getAttribute(name))),
    );
  return [...texts, ...names].filter((text) => italian.has(text?.trim() ?? '')).map(String);
}

test('the language in the URL takes precedence over the account’s', async ({ page, browser, server }) => {
  await register(page.request, ada);
  await server.db.update(users).set({ locale: 'de' }).where(eq(users.email, ada.email));
  await page.context().clearCookies();

  await page.goto('/artisti?lang=en');
  const root = page.locator('html');
  await expect(root).toHaveAttribute('lang', 'en');
  expect(await page.evaluate(() => localStorage.getItem('vellora.locale'))).toBe('en');

  for (const path of ['/accedi/nuova-password', '/accedi/conferma-email', '/accedi/recupera', '/accedi']) {
    await page.goto(path);
    await expect(root).toHaveAttribute('lang', 'en');
    await expect.poll(() => leftInItalian(page)).toEqual([]);
  }
  await page.getByPlaceholder('Email').fill(ada.email);
  await page.getByPlaceholder('Password').fill(PASSWORD);
  await page.getByRole('button', { name: 'Log in' }).click();
  await expect(page).toHaveURL('/app/cerca');
  await expect(root).toHaveAttribute('lang', 'en');

  const fresh = await (await browser.newContext()).newPage();
  await fresh.goto('/accedi');
  await signIn(fresh, ada.email);
  await expect(fresh).toHaveURL('/app/cerca');
  await expect(fresh.locator('html')).toHaveAttribute('lang', 'de');
  await fresh.context().close();
});

test('a language chosen before signing up is saved in the account', async ({ page, server }) => {
  await page.goto('/accedi?registrati');
  await page.getByRole('radio', { name: 'Français' }).click();
  await page.getByPlaceholder('Nom', { exact: true }).fill('Léa Noir');
  await page.getByPlaceholder('Email').fill('lea@example.org');
  await page.getByPlaceholder('Mot de passe', { exact: true }).fill(PASSWORD);
  await page.getByPlaceholder('Répète le mot de passe').fill(PASSWORD);
  await page.getByRole('button', { name: 'Créer le compte' }).click();
  await expect(page).toHaveURL('/app/cerca');
  const localeOfLea = async () => {
    const [lea] = await server.db.select().from(users).where(eq(users.email, 'lea@example.org'));
    return lea.locale;
  };
  await expect.poll(localeOfLea).toBe('fr');
});
