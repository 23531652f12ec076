import { readFileSync } from 'node:fs';
import { eq } from 'drizzle-orm';
import { users } from '../server/database/schema/accounts.ts';
import { projects } from '../server/database/schema/projects.ts';
import { newArtist, newRequest } from '../server/testing/submissions.ts';
import { expect, expectNoBarriers, test } from './journey.ts';
import { PASSWORD, register, signIn, tap } from './steps.ts';

const CLIENT = { name: 'Marta Rossi', email: 'marta.account@example.org' };
const NEW_EMAIL = 'marta.nuova@example.org';
const NEW_PASSWORD = 'un’altra password';

test('a client changes their name, email address, password and notifications', async ({
  page,
  browser,
  mailedLinks,
  server: { db },
}) => {
  await register(page.request, CLIENT);
  const [user] = await db.select().from(users).where(eq(users.email, CLIENT.email));
  const elsewhere = await (await browser.newContext()).newPage();
  await elsewhere.goto('/accedi?ritorno=%2Fapp%2Fappuntamenti');
  await signIn(elsewhere, CLIENT.email);
  await expect(elsewhere).toHaveURL('/app/appuntamenti');

  await page.goto('/app/account');
  const row = (name: string) => page.locator('vl-settings-list').getByRole('button', { name });
  const sheet = page.getByRole('dialog');
  await expect(row('Dispositivi')).toContainText('2 attivi');
  await expectNoBarriers(page);

  await test.step('changes the name', async () => {
    await row('Nome').click();
    await page.getByPlaceholder('Nome e cognome').fill('  Marta   Neri ');
    await tap(sheet, 'Salva');
    await expect(row('Nome')).toContainText('Marta N.');
    expect((await db.select().from(users).where(eq(users.id, user.id)))[0].name).toBe('Marta Neri');
  });

  await test.step('changes the email address once the emailed link is opened', async () => {
    await row('Email').click();
    await page.getByPlaceholder('Nuova email').fill(NEW_EMAIL);
    await page.getByPlaceholder('La tua password').fill('sbagliata');
    await tap(sheet, 'Mandami il link');
    await expect(sheet.getByRole('alert')).toHaveText('La password non è corretta.');
    await page.getByPlaceholder('La tua password').fill(PASSWORD);
    await tap(sheet, 'Mandami il link');
    await expect(sheet.getByRole('status')).toContainText(`ho scritto a ${NEW_EMAIL}.`);
    await tap(sheet, 'Chiudi');
    await expect(row('Email')).toContainText(CLIENT.email);
    await expect.poll(() => mailedLinks(NEW_EMAIL).length, { timeout: 15_000 }).toBe(1);
    await elsewhere.goto(mailedLinks(NEW_EMAIL)[0]);
    await expect(elsewhere.getByRole('heading', { name: 'Email cambiata' })).toBeVisible();
  });

  await test.step('changes the password, which signs out the other browser', async () => {
    await row('Password').click();
    await page.getByPlaceholder('Password attuale').fill(PASSWORD);
    await page.getByPlaceholder('Nuova password').fill(NEW_PASSWORD);
    await tap(sheet, 'Salva la password');
    await expect(sheet.getByRole('status')).toHaveText(
      'Fatto. Sei uscito da un altro dispositivo: lì serve la nuova password.',
    );
    await tap(sheet, 'Chiudi');
    await expect(row('Dispositivi')).toContainText('1 attivo');
    await elsewhere.reload();
    await expect(elsewhere).toHaveURL(/\/accedi/);
  });

  await test.step('switches off a kind of email', async () => {
    await row('Cosa mi avvisa').click();
    await sheet.getByRole('switch', { name: 'Nuovi messaggi' }).click();
    await expectNoBarriers(page);
    await tap(sheet, 'Chiudi');
    await expect(row('Cosa mi avvisa')).toContainText('4 su 6');
    await expect
      .poll(async () => (await db.select().from(users).where(eq(users.id, user.id)))[0].notificationsOff)
      .toEqual(['NEW_MESSAGE', 'NEWS']);
  });
});

test('a client exports their data and deletes the account', async ({ page, server: { db } }) => {
  const person = { name: 'Ugo Neri', email: 'ugo.account@example.org' };
  await register(page.request, person);
  const [user] = await db.select().from(users).where(eq(users.email, person.email));
  const request = await newRequest(db, await newArtist(db), { ownerId: user.id });
  await page.goto('/app/account');
  const sheet = page.getByRole('dialog');

  await test.step('exports the data', async () => {
    await tap(page, 'Esporta i miei dati');
    const saved = page.waitForEvent('download');
    await tap(sheet, 'Scarica il file');
    const file = await saved;
    expect(file.suggestedFilename()).toBe('vellora-dati.json');
    const text = readFileSync(await file.path(), 'utf8');
    expect(JSON.parse(text)).toMatchObject({
      account: { email: person.email },
      projects: [{ replies: [{ artist: 'Nina Ferri', messages: [{ kind: 'BRIEF_RECEIVED' }] }] }],
    });
    expect(text).not.toContain('scrypt');
    await tap(sheet, 'Chiudi');
  });

  await test.step('deletes the account', async () => {
    await tap(page, 'Cancella account');
    await tap(sheet, 'Voglio cancellarmi');
    await page.getByPlaceholder('La tua password').fill(PASSWORD);
    await tap(sheet, 'Cancella per sempre');
    await expect(sheet.getByRole('heading', { name: 'Account cancellato' })).toBeVisible();
    await page.keyboard.press('Escape');
    await expect(page).toHaveURL('/');
    expect(await db.$count(users, eq(users.id, user.id))).toBe(0);
    const [sent] = await db.select().from(projects).where(eq(projects.id, request.project.id));
    expect([sent.ownerId, sent.contactName, sent.contactEmail]).toEqual([null, null, null]);
  });
});
