import { eq } from 'drizzle-orm';
import { users } from '../server/database/schema/accounts.ts';
import { expect, test } from './journey.ts';
import { PASSWORD, register, signIn } from './steps.ts';

test('a forgotten password is reset with an emailed link', async ({ page, request, mailedLinks }) => {
  const email = 'eva@example.org';
  await register(request, { name: 'Eva Rossi', email });
  const links = () => mailedLinks(email).filter((link) => link.includes('/nuova-password'));

  await page.goto('/accedi');
  await page.getByPlaceholder('Email').fill(email);
  await page.getByRole('link', { name: 'Password dimenticata' }).click();
  await expect(page.getByPlaceholder('Email')).toHaveValue(email);
  await page.getByRole('button', { name: 'Mandami il link' }).click();

  const sent = page.getByRole('heading', { name: 'Controlla la posta', level: 1 });
  await expect(sent).toBeVisible();
  await expect.poll(links, { timeout: 15_000 }).toHaveLength(1);
  await page.reload();
  await expect(sent).toBeVisible();
  await expect(page.getByText(email)).toBeVisible();
  await page.goBack();
  await expect(page.getByPlaceholder('Email')).toHaveValue(email);

  // A second request invalidates the first link.
  await page.getByRole('button', { name: 'Mandami il link' }).click();
  await expect.poll(links, { timeout: 15_000 }).toHaveLength(2);
  const [older, newer] = links();
  await page.goto(older);
  await expect(page.getByRole('heading', { name: 'Link sostituito', level: 1 })).toBeVisible();

  await page.goto(newer);
  await page.getByPlaceholder('Nuova password').fill('un altro tatuaggio');
  await page.getByPlaceholder('Ripeti la password').fill('un altro tatuaggio');
  await page.getByRole('button', { name: 'Salva ed entra' }).click();
  await expect(page).toHaveURL('/app/cerca');

  await page.goto(newer);
  await expect(page.getByRole('heading', { name: 'Link già usato', level: 1 })).toBeVisible();
  const login = (password: string) =>
    request.post('/api/auth/login', { data: { email, password, native: false } });
  expect((await login(PASSWORD)).status()).toBe(401);
  expect((await login('un altro tatuaggio')).status()).toBe(200);
});

test('a new email address takes effect once its link is opened', async ({
  page,
  request,
  server,
  mailedLinks,
}) => {
  await register(request, { name: 'Eva Rossi', email: 'before@example.org' });
  const change = { newEmail: 'after@example.org', password: PASSWORD };
  await request.post('/api/me/email', { data: change });
  await expect.poll(() => mailedLinks(change.newEmail), { timeout: 15_000 }).toHaveLength(1);

  const [link] = mailedLinks(change.newEmail);
  await page.goto(link);
  // The reader of this email may not be the account's owner, so they must sign in first.
  await expect(page).toHaveURL(/\/accedi\?ritorno=/);
  await signIn(page, 'before@example.org');
  await expect(page.getByRole('status')).toContainText('Da ora entri e ti scrivo ad after@example.org.');
  expect(await server.db.$count(users, eq(users.email, 'after@example.org'))).toBe(1);
  await page.getByRole('link', { name: 'Torna al tuo account' }).click();
  await expect(page).toHaveURL('/app/account');

  await page.goto(link);
  await expect(page.getByRole('heading', { name: 'Email confermata' })).toBeVisible();
  await page.goto(`${link}x`);
  await expect(page.getByRole('heading', { name: 'Il link non funziona' })).toBeVisible();
});
