import { AxeBuilder } from '@axe-core/playwright';
import type { Page } from '@playwright/test';
import { eq } from 'drizzle-orm';
import { sessions, users } from '../server/database/schema/accounts.ts';
import { artists } from '../server/database/schema/artists.ts';
import { GOOGLE_CLIENT, startGoogle } from '../server/testing/google.ts';
import { expect, test as journey } from './journey.ts';
import { delayHydration, PASSWORD, register, signIn, signUp } from './steps.ts';

type Google = Awaited<ReturnType<typeof startGoogle>>;

const test = journey.extend<object, { google: Google }>({
  google: [
    async ({}, use) => {
      const google = await startGoogle();
      await use(google);
      await google.close();
    },
    { scope: 'worker' },
  ],
  settings: [
    ({ google }, use) => use({ google: { ...GOOGLE_CLIENT, issuer: google.issuer }, rateLimits: true }),
    { scope: 'worker' },
  ],
});

test('a visitor signs up on the way to a page that needs an account', async ({ page, context, server }) => {
  await page.goto('/artisti');
  await page.goto('/app/account?tab=x');
  await expect(page).toHaveURL(`/accedi?ritorno=${encodeURIComponent('/app/account?tab=x')}`);

  await page.getByRole('tab', { name: 'Crea un account' }).click();
  await signUp(page, { name: 'Nome', email: ' Name@Example.it ' });
  await expect(page).toHaveURL('/app/account?tab=x');
  await expect(page).toHaveTitle('Account · Vellora');
  await expect(page.locator('meta[name=robots]')).toHaveAttribute('content', 'noindex, nofollow');

  const found = await server.db.select().from(users).where(eq(users.email, 'name@example.it'));
  expect(found).toHaveLength(1);
  const [{ id, passwordHash }] = found;
  expect(passwordHash).not.toContain(PASSWORD);
  expect(await server.db.$count(sessions, eq(sessions.userId, id))).toBe(1);
  expect(await server.db.$count(artists, eq(artists.userId, id))).toBe(0);

  const cookies = await context.cookies();
  expect(cookies.map(({ name, httpOnly }) => [name, httpOnly]).sort()).toEqual([
    ['vellora_access', true],
    ['vellora_refresh', true],
    ['vellora_session', false],
  ]);
  const stored = await page.evaluate(() => Object.values(localStorage));
  expect(stored).not.toHaveLength(0);
  for (const { value, httpOnly } of cookies) if (httpOnly) expect(stored.join()).not.toContain(value);

  await page.goBack();
  await expect(page).toHaveURL('/artisti');
});

test('a new artist can’t leave onboarding until it is complete', async ({ page, browser, server }) => {
  await page.goto('/accedi?registrati=artista');
  await expect(page.getByRole('tab', { name: 'Crea un account' })).toHaveAttribute('aria-selected', 'true');
  await expect(page.getByRole('switch', { name: 'Sei un tatuatore?' })).toBeChecked();
  await page.getByPlaceholder('Nome dello studio').fill('Ago Nero');
  await page.getByPlaceholder('Città').fill('Torino');
  await signUp(page, { name: 'Noa Riva', email: 'noa@example.org' });

  const staysAtFirstSteps = async (visitor: Page) => {
    await expect(visitor).toHaveURL('/artista/benvenuto');
    for (const path of ['/app/cerca', '/artista/calendario']) {
      await visitor.goto(path);
      await expect(visitor).toHaveURL('/artista/benvenuto');
    }
    await expect(visitor.getByRole('navigation', { name: 'Navigazione' })).toHaveCount(0);
  };
  await staysAtFirstSteps(page);

  const other = await (await browser.newContext()).newPage();
  await other.goto('/accedi');
  await signIn(other, 'noa@example.org');
  await staysAtFirstSteps(other);
  await other.context().close();

  const [artist] = await server.db.select().from(artists).where(eq(artists.slug, 'noa-riva'));
  expect(artist).toMatchObject({
    onboarded: false,
    published: false,
    studioName: 'Ago Nero',
    city: 'Torino',
  });
});

test('a client can start the onboarding for artists without a new account', async ({ page }) => {
  await register(page.request, { name: 'Jo Fiumi', email: 'jo@example.org' });
  await page.goto('/per-artisti');
  await page.getByRole('link', { name: 'Apri la tua area' }).first().click();
  await expect(page).toHaveURL('/artista/benvenuto');
});

test('a wrong password shows an error, and too many attempts are blocked for a while', async ({ page }) => {
  await page.goto('/accedi?registrati');
  await signUp(page, { name: 'Ugo Blu', email: 'ugo@example.org' });
  await expect(page).toHaveURL('/app/cerca');
  await page.context().clearCookies();

  await page.goto('/accedi');
  await signIn(page, 'ugo@example.org', 'sbagliata');
  const alert = page.getByRole('alert');
  await expect(alert).toHaveText(
    'Email o password non corretti. Controlla e riprova, o usa «Password dimenticata».',
  );
  await expect(page.getByPlaceholder('Password')).toBeFocused();
  await expect(page.getByPlaceholder('Password')).toHaveValue('sbagliata');

  const login = { email: 'ugo@example.org', password: 'sbagliata', native: false };
  for (let tries = 0; tries < 10; tries++) await page.request.post('/api/auth/login', { data: login });
  await signIn(page, 'ugo@example.org');
  await expect(alert).toHaveText(/^Troppi tentativi di fila\. Riprova (domani )?dopo le \d\d:\d\d\.$/);
});

test('a refused Google sign-in shows an error, and the next attempt succeeds', async ({
  page,
  google,
  server,
}) => {
  const ritorno = encodeURIComponent('/app/progetti?x=1');
  google.user = null;
  await page.goto(`/accedi?ritorno=${ritorno}`);
  await page.getByRole('button', { name: 'Continua con Google' }).click();
  await expect(page.getByRole('alert')).toHaveText(
    'Non siamo riusciti a farti entrare con Google. Riprova, o entra con email e password.',
  );
  await expect(page).toHaveURL(`/accedi?ritorno=${ritorno}`);

  google.user = { sub: 'lia', email: 'lia@example.org', email_verified: true, name: 'Lia Verdi' };
  await page.getByRole('button', { name: 'Continua con Google' }).click();
  await expect(page).toHaveURL('/app/progetti?x=1');
  const [lia] = await server.db.select().from(users).where(eq(users.email, 'lia@example.org'));
  expect(lia).toMatchObject({ name: 'Lia Verdi', passwordHash: null });
});

test('a form that is submitted before hydration is still sent', async ({ page }) => {
  const hydrate = await delayHydration(page);
  await page.goto('/accedi', { waitUntil: 'commit' });
  await page.getByPlaceholder('Email').fill('nessuno@example.org');
  await page.getByPlaceholder('Password').fill(PASSWORD);
  await page.getByPlaceholder('Password').press('Enter');
  expect(page.url()).not.toContain(PASSWORD);

  hydrate();
  await expect(page.getByRole('alert')).toContainText('Email o password non corretti');
  await expect(page.getByPlaceholder('Email')).toHaveValue('nessuno@example.org');
});

for (const address of [
  '/accedi',
  '/accedi?registrati=artista',
  '/accedi?errore=google',
  '/accedi/recupera',
  '/accedi/nuova-password',
  '/accedi/nuova-password?token=x',
  '/accedi/conferma-email?token=x',
]) {
  test(`${address} passes the accessibility check`, async ({ page }) => {
    await page.goto(address, { waitUntil: 'networkidle' });
    for (const width of [390, 1280]) {
      await page.setViewportSize({ width, height: 844 });
      const { violations } = await new AxeBuilder({ page }).analyze();
      expect(violations).toEqual([]);
    }
  });
}
