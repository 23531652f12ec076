import { readFile } from 'node:fs/promises';
import { eq } from 'drizzle-orm';
import { setAdmin } from '../server/areas/admin/rights.ts';
import { users } from '../server/database/schema/accounts.ts';
import { preregistrations } from '../server/database/schema/alerts.ts';
import { expect, expectNoBarriers, test } from './journey.ts';
import { register, signIn, tap } from './steps.ts';

const ARTIST = { name: 'Nina Ferri', email: 'Nina.Prima@example.org' };
const CLIENT = { name: 'Marta Rossi', email: 'marta.curiosa@example.org' };
const STAFF = { name: 'Elsa Conti', email: 'elsa@example.org' };
const PAGE = '/admin/preregistrazioni';

test('an artist pre-registers and answers the survey', async ({ page, server: { db } }) => {
  const stored = async () => {
    const [row] = await db.select().from(preregistrations).where(eq(preregistrations.email, ARTIST.email));
    return row;
  };

  await test.step('enters contact details', async () => {
    await page.goto('/?src=Fiera-Milano');
    const card = page.locator('#pre-registrazione');
    await expectNoBarriers(page);
    await tap(card, 'Pre-registrati');
    await expect(card.getByLabel('Nome o nome d’arte')).toBeFocused();
    await expect(card.locator('.vl-problem')).toHaveCount(5);
    await expect(card.getByText('Serve il tuo consenso per ricontattarti.')).toBeVisible();
    await expectNoBarriers(page);

    await card.getByLabel('Nome o nome d’arte').fill(ARTIST.name);
    await card.getByLabel('Email').fill(ARTIST.email);
    await card.getByLabel('Telefono').fill('+39 333 1234567');
    await card.getByLabel('Instagram').fill('@nina.ferri');
    await card.getByLabel('Città in cui lavori').fill('Bologna');
    await card.getByRole('checkbox').click();
    await tap(card, 'Pre-registrati');
    await expect(card.getByText('Sei pre-registrato.')).toBeVisible();
  });

  await test.step('answers the questions in four steps', async () => {
    await expect(page.getByText('Passo 1 di 4')).toBeVisible();
    await expect(page.getByRole('heading', { name: 'Il tuo lavoro', exact: true })).toBeFocused();
    await expectNoBarriers(page);
    await tap(page, 'Solo io');
    await tap(page, 'Avanti');
    await expect(page.getByRole('heading', { name: 'Richieste e agenda' })).toBeVisible();
    await tap(page, 'DM di Instagram');
    await tap(page, 'Email');
    await page.reload();
    await expect(page.getByText('Passo 2 di 4')).toBeVisible();
    await expect(page.getByRole('button', { name: 'DM di Instagram' })).toHaveAttribute(
      'aria-pressed',
      'true',
    );
    await tap(page, 'Avanti');

    const wishes = page.getByRole('group', { name: 'Cosa useresti per primo?' }).getByRole('button');
    for (const place of [0, 1, 2]) await wishes.nth(place).click();
    await wishes.nth(3).click({ force: true });
    await expect(wishes.nth(3)).toHaveAttribute('aria-pressed', 'false');
    await expectNoBarriers(page);
    await tap(page, 'Avanti');
    await tap(page, 'Voglio provarla in anteprima');
    await tap(page, 'Invia le risposte');
    await expect(page.getByRole('heading', { name: 'Grazie, Nina!' })).toBeVisible();
    await page.reload();
    await expect(page.getByText(`Ti scriviamo a ${ARTIST.email}`)).toBeVisible();
    expect(await stored()).toMatchObject({
      source: 'fiera-milano',
      instagram: 'nina.ferri',
      completedAt: expect.any(String),
      answers: {
        teamSize: 'SOLO',
        channels: ['INSTAGRAM', 'EMAIL'],
        features: ['REQUESTS', 'DISCOVERY', 'CALENDAR'],
        involvement: ['BETA'],
      },
    });
    expect(Object.keys((await stored()).answers)).toHaveLength(4);
  });
});

test('only staff can read the pre-registrations', async ({ page: desk, request, server: { db } }) => {
  const contacts = {
    name: 'Irma Zanoletti',
    email: 'irma@example.org',
    city: 'Bologna',
    instagram: 'irma.ink',
  };
  const registration = { ...contacts, phone: '+39 333 1234567', privacy: true, source: 'stand-bologna' };
  const { id, token } = await (await request.post('/api/preregistrations', { data: registration })).json();
  await request.patch(`/api/preregistrations/${id}`, { data: { token, answers: { teamSize: 'SOLO' } } });

  await test.step('shows a client that they need another account', async () => {
    for (const person of [CLIENT, STAFF]) await register(request, person);
    await desk.goto(PAGE);
    await expect(desk.getByRole('heading', { name: 'Accedi per continuare' })).toBeVisible();
    await desk.getByRole('main').getByRole('link', { name: 'Accedi' }).first().click();
    await expect(desk).toHaveURL(`/accedi?ritorno=${encodeURIComponent(PAGE)}`);
    await signIn(desk, CLIENT.email);
    await expect(desk.getByText(`Sei entrato come ${CLIENT.email}.`)).toBeVisible();
    await expectNoBarriers(desk);
    await tap(desk, 'Entra con un altro account');
    await expect(desk).toHaveURL(`/accedi?ritorno=${encodeURIComponent(PAGE)}`);
  });

  await test.step('shows the pre-registrations to an account with admin rights', async () => {
    const proven = { emailProvenAt: new Date().toISOString() };
    await db.update(users).set(proven).where(eq(users.email, STAFF.email));
    expect(await setAdmin(db, STAFF.email, true)).toBe(true);
    await signIn(desk, STAFF.email);
    await expect(desk.locator('vl-counter-tile').first()).toContainText('Preregistrazioni');
    await expect(desk.getByText('stand-bologna').first()).toBeVisible();
    await desk.getByPlaceholder('Cerca per nome, email, Instagram o città').fill('@irma');
    await expect(desk.getByText(/^1 su \d$/)).toBeVisible();
    await tap(desk, 'Risposte (1)');
    await expectNoBarriers(desk);
    const [file] = await Promise.all([desk.waitForEvent('download'), tap(desk, 'Scarica CSV')]);
    expect(file.suggestedFilename()).toMatch(/^preregistrazioni-\d{4}-\d\d-\d\d\.csv$/);
    expect(await readFile(await file.path(), 'utf8')).toContain(`;irma.ink;'+39 333 1234567;Bologna;`);
  });
});
