import { eq } from 'drizzle-orm';
import { users } from '../server/database/schema/accounts.ts';
import { artists } from '../server/database/schema/artists.ts';
import { projects } from '../server/database/schema/projects.ts';
import { newArtist, newRequest } from '../server/testing/submissions.ts';
import { expect, projectsOf, test } from './journey.ts';
import { type Person, PASSWORD, register, signUp, tap } from './steps.ts';

const gea = { name: 'Gea Luna', email: 'gea@example.org' };

test('a guest’s draft moves to their new account, and nobody else can claim it', async ({
  page,
  browser,
  server,
}) => {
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

test('a brief that is edited on two devices is sent in its latest version', async ({
  browser,
  server: { db },
}) => {
  const artist = await newArtist(db);
  const [{ slug }] = await db.select().from(artists).where(eq(artists.id, artist.id));
  const noa = { name: 'Noa Riva', email: 'noa.riva@example.org' };
  const [phone, tablet] = await Promise.all([1, 2].map(async () => (await browser.newContext()).newPage()));
  await register(phone.request, noa);
  await tablet.request.post('/api/auth/login', {
    data: { email: noa.email, password: PASSWORD, native: false },
  });
  const stored = async () =>
    (await db.select().from(projects).where(eq(projects.targetArtistId, artist.id)))[0];

  await phone.goto(`/app/progetti/brief?artista=${slug}`);
  for (const name of ['Petto', 'Sterno', 'Passo 3 di 6']) await tap(phone, name);
  const idea = phone.getByRole('textbox', { name: 'Il tuo progetto, a parole' });
  await idea.fill('Una rosa');
  await expect.poll(stored).toMatchObject({ conceptText: 'Una rosa' });
  await tablet.goto('/app/progetti');
  await tablet.getByRole('button', { name: 'Continua brief' }).click();
  await expect(tablet.getByText('di 6')).toBeVisible();

  await idea.fill('Una rosa con le spine');
  await expect.poll(stored).toMatchObject({ conceptText: 'Una rosa con le spine' });
  await tap(tablet, 'Passo 6 di 6');
  await tablet.getByLabel('Dai un nome al progetto').fill('Rosa');
  await expect.poll(stored).toMatchObject({ title: 'Rosa', conceptText: 'Una rosa con le spine' });

  await phone.context().setOffline(true);
  await idea.fill('Una rosa con le spine, nera');
  await tap(tablet, 'Passo 5 di 6');
  await tablet.getByRole('textbox').fill('Sul lato');
  await expect.poll(stored).toMatchObject({ notes: 'Sul lato' });
  await phone.context().setOffline(false);
  await phone.reload();
  const told = { title: 'Rosa', notes: 'Sul lato', conceptText: 'Una rosa con le spine, nera' };
  await expect.poll(stored).toMatchObject(told);

  await tap(tablet, 'Passo 6 di 6');
  await expect(async () => {
    // The first tap may only load what was changed on the phone.
    await tablet.getByRole('button', { name: /^Invia a/ }).click();
    await expect(tablet.getByRole('heading', { name: 'Progetto inviato' })).toBeVisible({ timeout: 3000 });
  }).toPass();
  expect(await stored()).toMatchObject({ status: 'SENT', ...told });

  await idea.fill('Una rosa con le spine, nera e rossa');
  await expect(phone.getByRole('heading', { name: 'Questo progetto è già partito' })).toBeVisible();
  await phone.getByRole('link', { name: 'Vai al progetto' }).click();
  await expect(phone.getByText('Richiesta inviata')).toBeVisible();
});

test('a project opened by its link is added only to its sender’s account', async ({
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
