import { eq } from 'drizzle-orm';
import { users } from '../server/database/schema/accounts.ts';
import { newArtist, newRequest } from '../server/testing/exchange.ts';
import { expect, projectsOf, test } from './journey.ts';
import { type Person, PASSWORD, register, signUp, tap } from './steps.ts';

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
  expect(await refused.json()).toEqual({ claimed: 0, tokens: [] });
  await elsewhere.close();
});

test('a project that was opened by its link comes into the account of its sender alone', async ({
  browser,
  server: { db },
}) => {
  const lia = { name: 'Lia Costa', email: 'lia.costa@example.org' };
  const { project } = await newRequest(db, await newArtist(db), { contactEmail: lia.email });
  const openAs = async (person: Person) => {
    const page = await (await browser.newContext()).newPage();
    await page.goto(`/app/progetti/${project.publicToken}`);
    await expect(page.getByText('Richiesta inviata')).toBeVisible();
    await page.getByRole('link', { name: 'Agenda' }).click();
    await page.getByRole('tab', { name: 'Crea un account' }).click();
    await signUp(page, person);
    await page.getByRole('link', { name: 'Progetti' }).click();
    return page.getByRole('main');
  };
  const friend = { name: 'Ugo Sala', email: 'ugo.sala@example.org' };
  await expect(await openAs(friend)).toContainText('Nessun progetto, ancora');
  await expect(await openAs(lia)).toContainText(project.title ?? '');
});
