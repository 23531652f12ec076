/** Steps that several journeys share. */
import type { APIRequestContext, Locator, Page } from '@playwright/test';
import { eq } from 'drizzle-orm';
import { hashNewPassword } from '../server/areas/sign-in/accounts.ts';
import type { Database } from '../server/database/connect.ts';
import { users } from '../server/database/schema/accounts.ts';
import { artists } from '../server/database/schema/artists.ts';
import { newArtist } from '../server/testing/submissions.ts';
import { expect } from './journey.ts';

export const PASSWORD = 'tatuaggio1';
export const PICTURE = 'public/brand/vellora-mark-skull.png';

export const tap = (page: Page | Locator, name: string) =>
  page.getByRole('button', { name, exact: true }).click();
export const choose = (page: Page | Locator, name: string) =>
  page.getByRole('radio', { name, exact: true }).click();

/** Delays the scripts of the next page, so that it hydrates only once the returned function is called. */
export async function delayHydration(page: Page): Promise<() => void> {
  const scripts = Promise.withResolvers<void>();
  await page.route('**/*.js', async (route) => {
    await scripts.promise;
    await route.continue();
  });
  return scripts.resolve;
}

export interface Person {
  readonly name: string;
  readonly email: string;
}

/** Fills in the sign-up form and submits it. */
export async function signUp(page: Page, { name, email }: Person): Promise<void> {
  await page.getByPlaceholder('Nome', { exact: true }).fill(name);
  await page.getByPlaceholder('Email').fill(email);
  await page.getByPlaceholder('Password', { exact: true }).fill(PASSWORD);
  await page.getByPlaceholder('Ripeti la password').fill(PASSWORD);
  await tap(page, 'Crea account');
}

/** Creates a client's account through the API, and signs it in for `request`. */
export async function register(request: APIRequestContext, person: Person): Promise<void> {
  const data = { ...person, password: PASSWORD, intent: 'CLIENT', native: false };
  expect((await request.post('/api/auth/register', { data })).ok()).toBe(true);
}

export async function signIn(page: Page, email: string, password = PASSWORD): Promise<void> {
  await page.getByPlaceholder('Email').fill(email);
  await page.getByPlaceholder('Password').fill(password);
  await tap(page, 'Entra');
}

/** Creates an artist who works every day and takes no deposit, and signs them in on this page. */
export async function artistOn(page: Page, db: Database, profile: Partial<typeof artists.$inferInsert> = {}) {
  const artist = await newArtist(db, { bufferMin: 30 });
  await db
    .update(artists)
    .set({ onboarded: true, ...profile })
    .where(eq(artists.id, artist.id));
  const [{ email }] = await db
    .update(users)
    .set({ passwordHash: await hashNewPassword(PASSWORD) })
    .where(eq(users.id, artist.userId))
    .returning({ email: users.email });
  const login = { email, password: PASSWORD, native: false };
  expect((await page.request.post('/api/auth/login', { data: login })).ok()).toBe(true);
  return artist;
}

/** Selects a file in the file chooser that a button opens. */
export async function attach(page: Page, button: string, file: Parameters<Locator['setInputFiles']>[0]) {
  const chooser = page.waitForEvent('filechooser');
  await tap(page, button);
  await (await chooser).setFiles(file);
}

/** Answers an artist's question with text and a photo. */
export async function answerQuestion(client: Page, text: string): Promise<void> {
  await client.getByRole('textbox', { name: 'La tua risposta' }).fill(text);
  await attach(client, '+ Foto', PICTURE);
  await expect(client.getByRole('list', { name: 'Foto allegate' }).getByRole('listitem')).toHaveCount(1);
  await tap(client, 'Invia risposta');
  await expect(client.locator('vl-thread-message').filter({ hasText: text })).toBeVisible();
}

/** Books one of the proposed dates: the last one with this label. */
export async function pickDate(client: Page, label = /./): Promise<void> {
  await client.getByRole('button', { name: 'Scegli una data' }).click();
  await client.getByRole('radio', { name: label }).last().click();
  await tap(client, 'Continua');
  await tap(client, 'Conferma appuntamento');
  await expect(client.locator('vl-reply-card vl-badge', { hasText: 'PRENOTATO' })).toBeVisible();
}

/** Sends a message in the open conversation, and waits until it is stored. */
export async function write(page: Page, text: string): Promise<void> {
  const field = page.getByRole('textbox', { name: 'Messaggio' });
  await field.fill(text);
  await tap(page, 'Invia');
  await expect(field).toBeFocused();
  await expect(page.locator('vl-thread-message.mine', { hasText: text })).toContainText(/\d\d:\d\d/);
}
