import { eq } from 'drizzle-orm';
import { users } from '../server/database/schema/accounts.ts';
import { newArtist, newRequest } from '../server/testing/submissions.ts';
import { expect, expectNoBarriers, test } from './journey.ts';
import { artistOn, register, signIn, tap } from './steps.ts';

test('a link to another account’s request offers to switch accounts', async ({
  page,
  browser,
  server: { db },
}) => {
  const artist = await artistOn(page, db);
  const [{ email }] = await db.select().from(users).where(eq(users.id, artist.userId));
  const { id } = await newRequest(db, artist);
  const desk = await (await browser.newContext()).newPage();
  const client = { name: 'Ada Blu', email: 'ada.blu@example.org' };
  await register(desk.request, client);
  await desk.goto(`/artista/richieste/${id}`);
  await expect(desk.getByText('Questo link è per un altro account')).toBeVisible();
  await expect(desk.getByText(`Sei entrato come ${client.email}.`)).toBeVisible();
  await expectNoBarriers(desk);

  await tap(desk, 'Entra con un altro account');
  await signIn(desk, email);
  await expect(desk).toHaveURL(`/artista/richieste/${id}`);
  await expect(desk.getByRole('button', { name: 'Manda una proposta' })).toBeVisible();

  await artistOn(desk, db);
  await desk.reload();
  await expect(desk.getByText('è arrivata a un altro account')).toBeVisible();
  await expect(desk.getByRole('button', { name: 'Entra con un altro account' })).toBeVisible();
});

test('an artist can open a sent project, but can’t send one', async ({ page, server: { db } }) => {
  const colleague = await newArtist(db);
  const { project } = await newRequest(db, colleague);
  await artistOn(page, db);
  await page.goto(`/app/progetti/${project.publicToken}`);
  await expect(page.getByText('1 artista contattato')).toBeVisible();

  await page.goto(`/artisti/${colleague.slug}`);
  await page.getByRole('link', { name: 'Manda un progetto a Nina' }).click();
  await expect(page.getByText('Gli account da artista non mandano progetti')).toBeVisible();
  await tap(page, 'Esci e continua senza account');
  await expect(page).toHaveURL(/\/app\/progetti\/brief\?artista=/);
  await expect(page.getByText('Nina Ferri').first()).toBeVisible();
});
