import { eq } from 'drizzle-orm';
import { users } from '../server/database/schema/accounts.ts';
import { expect, projectsOf, test } from './journey.ts';
import { PASSWORD, register, signUp, tap } from './steps.ts';

const gea = { name: 'Gea Luna', email: 'gea@example.org' };

test('what a guest has begun moves to the account, and to no other', async ({ page, browser, server }) => {
  const stored = () => projectsOf(page, server);
  await page.goto('/app/progetti');
  await expect(page).toHaveURL(`/accedi?ritorno=${encodeURIComponent('/app/progetti')}`);

  await page.goto('/app/progetti/brief');
  for (const name of ['Petto', 'Sterno']) await tap(page, name);
  await expect.poll(stored).toMatchObject([{ status: 'DRAFT', ownerId: null, zoneSlugs: ['sterno'] }]);
  await page.goto('/app/progetti');
  await expect(page.getByRole('listitem')).toContainText('Sterno');

  await page.getByRole('link', { name: 'Agenda' }).click();
  await page.getByRole('tab', { name: 'Crea un account' }).click();
  await signUp(page, gea);
  await expect.poll(stored).toMatchObject([{ ownerId: expect.any(String) }]);
  const [draft] = await stored();
  const [owner] = await server.db.select().from(users).where(eq(users.email, gea.email));
  expect(draft.ownerId).toBe(owner.id);

  const elsewhere = await browser.newContext();
  const login = { email: gea.email, password: PASSWORD, native: false };
  await elsewhere.request.post('/api/auth/login', { data: login });
  const secondPage = await elsewhere.newPage();
  await secondPage.goto('/app/progetti');
  await expect(secondPage.getByRole('listitem')).toContainText('Sterno');

  await register(elsewhere.request, { name: 'Ivo Nero', email: 'ivo@example.org' });
  const tokens = [draft.publicToken];
  const refused = await elsewhere.request.post('/api/me/projects/claim', { data: { tokens } });
  expect(await refused.json()).toEqual({ claimed: 0 });
  await elsewhere.close();
});
