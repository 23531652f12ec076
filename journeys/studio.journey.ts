import { eq } from 'drizzle-orm';
import { artists } from '../server/database/schema/artists.ts';
import { studioMembers, studios } from '../server/database/schema/studios.ts';
import { studioRequests, submissions } from '../server/database/schema/projects.ts';
import { newArtist, newProject } from '../server/testing/submissions.ts';
import { expect, expectNoBarriers, test } from './journey.ts';
import { choose, register, tap } from './steps.ts';

const OWNER = { name: 'Nadia Sorrenti', email: 'nadia.studio@example.org' };
const GUEST = { name: 'Gaia Riva', email: 'gaia.studio@example.org' };

test('an owner opens a studio and invites a member', async ({
  page,
  server: { db },
  mailedLinks,
  browser,
}) => {
  await register(page.request, OWNER);
  await page.goto('/studio');
  await page.getByRole('link', { name: 'Crea uno studio' }).click();
  await expect(page.getByRole('heading', { name: 'Il negozio' })).toBeVisible();
  await tap(page, 'Continua');
  await expect(page.getByRole('alert')).toContainText('Manca il nome dello studio');
  await expect(page.getByPlaceholder('Nome dello studio')).toBeFocused();
  await expectNoBarriers(page);

  await page.getByPlaceholder('Nome dello studio').fill(' Ago Nero ');
  await page.getByPlaceholder('Indirizzo').fill('Via Savona 12, Milano');
  await tap(page, 'Continua');
  await expect(page.getByRole('heading', { name: 'Chi ci lavora' })).toBeVisible();
  await expect(page).toHaveURL(/\/studio\/nuovo\?studio=[\w-]+&passo=1$/);

  await tap(page, 'Invita per email');
  const sheet = page.getByRole('dialog', { name: 'Invita per email' });
  await sheet.getByPlaceholder('Nome').fill(GUEST.name);
  await page.keyboard.press('Escape');
  await expect(page.getByRole('button', { name: 'Invita per email' })).toBeFocused();
  await page.keyboard.press('Enter');
  await expect(sheet.getByPlaceholder('Nome')).toHaveValue(GUEST.name);
  await sheet.getByPlaceholder('Email').fill(GUEST.email.toUpperCase());
  await choose(sheet, 'Reception');
  await expectNoBarriers(page);
  await tap(sheet, 'Manda l’invito');
  await expect(sheet).toBeHidden();
  await expect(page.getByRole('listitem').last()).toContainText('Gaia Riva');

  await tap(page, 'Continua');
  await page.getByRole('switch', { name: 'Postazioni' }).click();
  await tap(page, 'Continua');
  await expect(page.getByRole('heading', { name: 'Ago Nero' })).toBeVisible();
  await expect(page.locator('main')).toContainText('Via Savona 12, Milano');
  await expect(page.getByRole('main')).toContainText('La pagina non è ancora pubblica');
  await expectNoBarriers(page);
  await tap(page, 'Entra nello studio');
  await expect(page.getByRole('heading', { name: 'Oggi', exact: true })).toBeVisible();
  await expect(page.locator('main')).toContainText('Questa settimana non c’è una sedia libera da riempire.');
  const [studio] = await db.select().from(studios).where(eq(studios.name, 'Ago Nero'));
  expect(studio).toMatchObject({ city: 'Milano', stationsEnabled: true });

  await test.step('the member joins with the emailed link', async () => {
    await expect.poll(() => mailedLinks(GUEST.email), { timeout: 15_000 }).toHaveLength(1);
    const [link] = mailedLinks(GUEST.email);
    const context = await browser.newContext();
    const desk = await context.newPage();
    await register(desk.request, GUEST);
    await desk.goto(link);
    await expect(desk).toHaveURL(new RegExp(`/studio/${studio.id}$`));
    await expect(desk.getByRole('heading', { name: 'Ha bisogno di qualcuno' })).toBeVisible();
    await context.close();
  });
});

test('the desk sees in its own language why an artist fits a request', async ({ page, server: { db } }) => {
  const desk = { name: 'Grete Blum', email: 'grete.studio@example.org' };
  await register(page.request, desk);
  const [studio] = await db.insert(studios).values({ slug: 'nadel', name: 'Nadel' }).returning();
  const { user } = await (await page.request.get('/api/auth/session')).json();
  const artist = await newArtist(db, { minSizeCm: 20, lookingFor: ['Lupo'] });
  await db
    .update(artists)
    .set({ styleSlugs: ['maori'] })
    .where(eq(artists.id, artist.id));
  const member = { studioId: studio.id, status: 'ACTIVE' as const };
  await db.insert(studioMembers).values([
    { ...member, userId: user.id, ...desk, role: 'RECEPTION' },
    { ...member, userId: artist.userId, name: 'Nina', email: 'nina.nadel@example.org', role: 'ARTIST' },
  ]);
  const project = await newProject(db, { timeWindow: 'WITHIN_3_MONTHS' });
  await db.insert(studioRequests).values({ studioId: studio.id, projectId: project.id, source: 'STUDIO' });

  await page.goto(`/studio/${studio.id}/richieste?lang=de`);
  await page.getByRole('button', { name: 'Zuweisen: Unterarm links, Fineline' }).click();
  const sheet = page.getByRole('dialog');
  await expect(sheet.getByRole('radio')).toContainText(/freier? Termine? im \p{L}+ · Books offen/u);
  await expect(sheet.locator('vl-fit-reasons li')).toContainText([
    'Gehört zu den gesuchten Arbeiten: Lupo',
    'Termine verfügbar',
    'Stil weit weg vom Portfolio',
    '12 cm: unter der eigenen Mindestgröße',
  ]);
});

test('the desk assigns a request, archives it and undoes that', async ({ page, server: { db } }) => {
  const desk = { name: 'Paola Remondini', email: 'paola.studio@example.org' };
  await register(page.request, desk);
  const [studio] = await db.insert(studios).values({ slug: 'filo', name: 'Filo' }).returning();
  const { user } = await (await page.request.get('/api/auth/session')).json();
  const artist = await newArtist(db);
  const member = { studioId: studio.id, status: 'ACTIVE' as const };
  await db.insert(studioMembers).values([
    { ...member, userId: user.id, name: desk.name, email: desk.email, role: 'RECEPTION' },
    { ...member, userId: artist.userId, name: 'Nina', email: 'nina.studio@example.org', role: 'ARTIST' },
  ]);
  const project = await newProject(db);
  await db.insert(studioRequests).values({ studioId: studio.id, projectId: project.id, source: 'STUDIO' });

  await page.goto(`/studio/${studio.id}/richieste`);
  await expect(page.getByRole('radio', { name: 'Da assegnare · 1' })).toBeChecked();
  await expectNoBarriers(page);
  await page.getByRole('link', { name: 'Avambraccio sx, fineline' }).click();
  await expect(page.locator('main')).toContainText(
    'I contatti del cliente compaiono quando la richiesta è assegnata',
  );
  await expectNoBarriers(page);

  await tap(page, 'Assegna');
  await tap(page, 'Assegna a Nina Ferri');
  await expect(page.getByRole('button', { name: 'Cambia artista' })).toBeVisible();
  await expect(page.getByRole('link', { name: 'marta@example.org' })).toBeVisible();
  await expect(page.locator('main')).toContainText('Paola Remondini l’ha assegnata a Nina Ferri.');
  const stateAtArtist = async () =>
    (await db.select().from(submissions).where(eq(submissions.artistId, artist.id))).map(
      ({ state }) => state,
    );
  expect(await stateAtArtist()).toEqual(['NEW']);

  await tap(page, 'Archivia la richiesta');
  await expect(page.getByRole('status').filter({ hasText: 'Richiesta archiviata' })).toBeVisible();
  expect(await stateAtArtist()).toEqual(['DECLINED']);
  await tap(page, 'Annulla');
  await expect(page.getByRole('button', { name: 'Cambia artista' })).toBeVisible();
  expect(await stateAtArtist()).toEqual(['NEW']);
});
