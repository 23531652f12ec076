import { eq } from 'drizzle-orm';
import { artists, waitlistEntries, wantedPosts } from '../server/database/schema/artists.ts';
import { expect, expectNoBarriers, test } from './journey.ts';
import { artistOn, attach, PICTURE, register, tap } from './steps.ts';

const CLIENT = { name: 'Nina Ferri', email: 'nina.benvenuto@example.org' };

test('a client becomes an artist, publishes their page and hides it again', async ({
  page,
  server: { db },
}) => {
  await register(page.request, CLIENT);
  const stored = async () =>
    (await db.select().from(artists).where(eq(artists.displayName, 'Ago e Refe')))[0];
  const publicPage = async () => (await page.request.get('/api/artists/ago-e-refe')).status();

  await test.step('completes onboarding in five steps that survive a reload', async () => {
    await page.goto('/artista/benvenuto');
    await expect(page.getByText('Passo 1 di 5')).toBeVisible();
    await expectNoBarriers(page);
    await page.getByRole('button', { name: 'Lavoro da solo' }).click();
    await expect(page.getByRole('heading', { name: 'Chi sei' })).toBeVisible();
    await expect(page.getByPlaceholder('Nome d’arte')).toHaveValue('');

    await tap(page, 'Salva e continua');
    await expect(page.getByRole('alert')).toContainText('Scrivi la città in cui lavori');
    await page.getByPlaceholder('Nome d’arte').fill('Ago e Refe');
    await page.getByPlaceholder('Città').fill('milan');
    await attach(page, 'Scatta o carica', PICTURE);
    await expect(page.getByRole('button', { name: 'Cambia foto, Tua foto' })).toBeVisible();
    await expectNoBarriers(page);
    await tap(page, 'Salva e continua');

    await expect(page.getByRole('heading', { name: 'Cosa tatui' })).toBeVisible();
    await tap(page, 'Salva e continua');
    await expect(page.getByRole('alert')).toContainText('Scegli almeno uno stile principale');
    await tap(page, 'Blackwork');
    await expect(page.getByText('Principali: 1, secondari: 0')).toBeVisible();
    await expectNoBarriers(page);
    await tap(page, 'Salva e continua');

    await expect(page.getByRole('heading', { name: 'Come ti trovano' })).toBeVisible();
    await page.reload();
    await expect(page.getByRole('heading', { name: 'Come ti trovano' })).toBeVisible();
    await page.getByPlaceholder('Instagram').fill('@ago.e.refe');
    await tap(page, 'Salva e continua');
  });

  await test.step('can’t return to onboarding after publishing', async () => {
    await expect(page.getByRole('heading', { name: 'Ago e Refe' })).toBeVisible();
    await expect(page.getByText('Milano', { exact: true })).toBeVisible();
    await expectNoBarriers(page);
    await tap(page, 'Pubblica il profilo');
    await expect(page).toHaveURL(/\/artista$/);
    await page.goto('/artista/benvenuto');
    await expect(page).toHaveURL(/\/artista$/);
    expect(await stored()).toMatchObject({
      published: true,
      onboarded: true,
      city: 'Milano',
      instagram: 'ago.e.refe',
      styleSlugs: ['blackwork'],
    });
    expect(await publicPage()).toBe(200);
  });

  await test.step('hides the page and shows it again', async () => {
    await page.goto('/artista/profilo/modifica');
    await page.getByRole('switch', { name: 'Profilo pubblico visibile' }).click();
    await expect(page.getByRole('heading', { name: 'Il profilo non è pubblicato' })).toBeVisible();
    await expectNoBarriers(page);
    await expect.poll(publicPage).toBe(404);
    await page.goto('/artista/profilo');
    await expect(page.getByText('La tua pagina è nascosta')).toBeVisible();
    await expectNoBarriers(page);
    await tap(page, 'Rendila visibile');
    await expect(page.getByText('La tua pagina è nascosta')).toBeHidden();
    expect(await publicPage()).toBe(200);
  });
});

test('an artist removes a client from the waiting list, and publishes a wanted post', async ({
  page,
  server: { db },
}) => {
  const artist = await artistOn(page, db, { published: true });
  const mine = eq(waitlistEntries.artistId, artist.id);
  const wish = { name: 'Leo', email: 'leo.attesa@example.org', neededHours: 3, noticeHours: 48 };
  await db.insert(waitlistEntries).values({ ...wish, artistId: artist.id });

  await test.step('removes the entry only once undo is no longer possible', async () => {
    await page.goto('/artista/lista-attesa');
    await expect(page.getByText('3 ore · preavviso di 2 giorni')).toBeVisible();
    await expectNoBarriers(page);
    await tap(page, 'Togli Leo dalla lista');
    await expect(page.getByText('Leo non è più in lista')).toBeVisible();
    await expect(page.getByRole('heading', { name: 'Nessuno in lista, per ora' })).toBeVisible();
    await tap(page, 'Annulla');
    await tap(page, 'Togli Leo dalla lista');
    expect(await db.$count(waitlistEntries, mine)).toBe(1);
    await page.getByRole('link', { name: 'Profilo' }).first().click();
    await expect.poll(() => db.$count(waitlistEntries, mine)).toBe(0);
    await page.reload();
    await expect(page.getByRole('link', { name: 'Lista d’attesa nessuno in attesa' })).toBeVisible();
  });

  await test.step('publishes a wanted post and closes it', async () => {
    await page.getByRole('link', { name: 'I miei Wanted' }).click();
    await tap(page, 'Nuovo Wanted');
    await page.getByLabel('Titolo').fill('Creature notturne');
    await page.getByLabel('Misura minima').fill('12 cm');
    await tap(page, 'Costato');
    await expectNoBarriers(page);
    await tap(page, 'Pubblica il Wanted');
    await expect(page.getByText('APERTO')).toBeVisible();
    const [post] = await db.select().from(wantedPosts).where(eq(wantedPosts.artistId, artist.id));
    expect(post).toMatchObject({ sizeMinCm: 12, sizeMaxCm: 24, zoneSlugs: ['costato-sx', 'costato-dx'] });
    await tap(page, 'Chiudi l’annuncio: Creature notturne');
    await expect(page.getByText('Annuncio chiuso: Creature notturne')).toBeVisible();
    await expectNoBarriers(page);
    await tap(page, 'Annulla');
    await expect(page.getByText('APERTO')).toBeVisible();
  });
});
