import { eq } from 'drizzle-orm';
import { sessions, users } from '../server/database/schema/accounts.ts';
import { expect, test } from './journey.ts';
import { register, signIn, tap } from './steps.ts';

const ACCESS_SECONDS = 12;
test.use({ settings: { accessTokenSeconds: ACCESS_SECONDS } });

test('two tabs renew an expired session without losing it', async ({ page, context, server }) => {
  const person = { name: 'Ada Blu', email: 'ada@example.org' };
  await register(context.request, person);
  const tabs = [page, await context.newPage()];
  const renewals = [0, 0];
  for (const [index, tab] of tabs.entries()) {
    await tab.goto('/app/account');
    tab.on('request', (request) => {
      if (request.url().endsWith('/auth/refresh')) renewals[index]++;
    });
  }
  const mine = server.db
    .select({ id: sessions.id, lastUsedAt: sessions.lastUsedAt })
    .from(sessions)
    .innerJoin(users, eq(users.id, sessions.userId))
    .where(eq(users.email, person.email));
  const [before, ...others] = await mine;
  expect(others).toEqual([]);

  await page.waitForTimeout((ACCESS_SECONDS + 1) * 1000);
  // On a slow machine, the token may have expired before the second tab was open.
  renewals.fill(0);
  await Promise.all(tabs.map((tab) => tab.reload()));
  for (const tab of tabs) {
    await expect(tab).toHaveTitle('Account · Vellora');
    await expect(tab).toHaveURL('/app/account');
  }

  expect(Math.max(...renewals)).toBe(1);
  const after = await mine;
  expect(after).toEqual([{ id: before.id, lastUsedAt: expect.any(String) }]);
  expect(Date.parse(after[0].lastUsedAt ?? '')).toBeGreaterThan(Date.parse(before.lastUsedAt ?? ''));
});

test('an account page redirects to the sign-in page when the session ends elsewhere', async ({
  page,
  context,
  playwright,
  server,
}) => {
  const person = { name: 'Eva Verdi', email: 'eva@example.org' };
  await register(context.request, person);
  const other = await context.newPage();
  await page.goto('/app/account');
  await other.goto('/app/progetti');
  await expect(other.getByText('Nessun progetto, ancora')).toBeVisible();

  await tap(page, 'Esci');
  await expect(page).toHaveURL('/');
  await expect(other).toHaveURL(`/accedi?ritorno=${encodeURIComponent('/app/progetti')}`);
  await expect(other.getByText('La tua sessione è stata chiusa: entra di nuovo.')).toBeVisible();
  await signIn(other, person.email);
  await expect(other).toHaveURL('/app/progetti');

  const [{ id }] = await server.db.select().from(users).where(eq(users.email, person.email));
  await server.db.delete(sessions).where(eq(sessions.userId, id));
  await other.getByRole('link', { name: 'Agenda' }).click();
  const gate = `/accedi?ritorno=${encodeURIComponent('/app/appuntamenti')}`;
  await expect(other).toHaveURL(gate);
  await page.goto('/accedi');
  await signIn(other, person.email);
  await expect(other).toHaveURL('/app/appuntamenti');

  // Another user signs in with the form that is still open in the first tab.
  const next = { name: 'Ivo Blu', email: 'ivo.blu@example.org' };
  await register(await playwright.request.newContext({ baseURL: server.url }), next);
  await signIn(page, next.email);
  await expect(page).toHaveURL('/app/cerca');
  await expect(other).toHaveURL(gate);
});
