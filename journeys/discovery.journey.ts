import { eq } from 'drizzle-orm';
import { cityColumns } from '../server/artists/derived-columns.ts';
import { artists, flashDesigns, wantedPosts } from '../server/database/schema/artists.ts';
import { openSlotClaims, openSlots } from '../server/database/schema/calendar.ts';
import { inDays, newArtist } from '../server/testing/submissions.ts';
import { expect, expectNoBarriers, projectsOf, test } from './journey.ts';
import { choose, register, tap } from './steps.ts';

// Run in order, because the tests share these artists.
test.describe.configure({ mode: 'default' });

test.beforeAll(async ({ server: { db } }) => {
  const open = await newArtist(db);
  const closed = await newArtist(db, { booksOpen: false });
  const home = cityColumns('Milano');
  await db
    .update(artists)
    .set({ ...home, displayName: 'Elio Maccagni', searchText: 'elio maccagni milano' })
    .where(eq(artists.id, open.id));
  await db
    .update(artists)
    .set({ ...home, displayName: 'Greta Vismarini', searchText: 'greta vismarini milano' })
    .where(eq(artists.id, closed.id));
  await db.insert(openSlots).values({ artistId: open.id, startsAt: inDays(1, 15), endsAt: inDays(1, 18) });
  const design = { priceCents: 12000, sizeCm: 12 };
  await db.insert(flashDesigns).values([
    { ...design, artistId: open.id, title: 'Serpente e chiave' },
    { ...design, artistId: closed.id, title: 'Falena' },
  ]);
  await db
    .insert(wantedPosts)
    .values({ artistId: open.id, title: 'Bestiario', sizeMinCm: 12, sizeMaxCm: 18, zoneSlugs: ['sterno'] });
});

test('a guest asks for an open slot nearby', async ({ page, server: { db } }) => {
  await page.goto('/app/walk-in');
  await expect(page.getByText('Vicino a Bologna')).toBeVisible();
  await expect(page.getByText('Nessun walk-in vicino a te')).toBeVisible();
  await tap(page, 'Cambia la città');
  await page.getByRole('dialog', { name: 'La mia città' }).getByRole('button', { name: 'Milano' }).click();
  await expect(page.getByText('Vicino a Milano')).toBeVisible();
  await expect(page.getByRole('listitem')).toContainText(['Domani 15:00 – 18:00']);
  await expectNoBarriers(page);

  await page.getByRole('button', { name: 'Lo prendo io: Elio Maccagni' }).click();
  const sheet = page.getByRole('dialog', { name: 'Lo prendo io' });
  await sheet.getByPlaceholder('Nome').fill('A');
  await sheet.getByPlaceholder('Email').fill('anna');
  await tap(sheet, 'Mandalo');
  await expect(sheet.getByRole('alert')).toHaveText('Scrivi nome ed email: il tatuatore ti conferma lì.');
  await expectNoBarriers(page);
  await sheet.getByPlaceholder('Nome').fill('Anna Neri');
  await sheet.getByPlaceholder('Email').fill('anna@example.org');
  await sheet.getByPlaceholder('Email').press('Enter');
  const asked = page.getByRole('button', { name: 'Richiesta mandata' });
  await expect(asked).toBeDisabled();
  await page.reload();
  await expect(asked).toBeDisabled();
  const claims = db.select().from(openSlotClaims).where(eq(openSlotClaims.email, 'anna@example.org'));
  expect(await claims).toMatchObject([{ name: 'Anna Neri', note: null }]);
});

test('a client sets an alert for a design, and undoes it', async ({ page }) => {
  await register(page.request, { name: 'Marta Rossi', email: 'marta.flash@example.org' });
  const rules = async () => (await page.request.get('/api/alerts')).json();
  await page.goto('/app/cerca');
  await expect(page.getByText('Ciao Marta')).toBeVisible();
  await expectNoBarriers(page);
  await page.getByRole('main').getByRole('link', { name: 'Flash' }).click();
  await tap(page, 'Avvisami Falena');
  await expect(page.getByRole('status').filter({ hasText: 'apre i books' })).toBeVisible();
  await expectNoBarriers(page);
  expect(await rules()).toMatchObject([{ kind: 'ARTIST_BOOKS', active: true }]);
  await tap(page, 'Annulla');
  await expect(page.getByRole('button', { name: 'Avvisami Falena' })).toBeVisible();
  await expect.poll(rules).toEqual([]);
});

test('a guest requests a design, which is then reserved for them', async ({ page, browser, server }) => {
  await page.goto('/app/flash');
  await tap(page, 'Riserva Serpente e chiave');
  await expect(page).toHaveURL(/\/app\/progetti\/brief\?flash=.+&da=%2Fapp%2Fflash$/);
  await tap(page, 'Petto');
  await tap(page, 'Sterno');
  await tap(page, 'Continua');
  await choose(page, 'Entro 3 mesi');
  await tap(page, 'Passo 4 di 4');
  await page.getByRole('button', { name: /^Richiedi/ }).click();
  const sheet = page.getByRole('dialog');
  await sheet.getByRole('textbox', { name: 'Nome' }).fill('Anna Neri');
  await sheet.getByRole('textbox', { name: 'Email' }).fill('anna.flash@example.org');
  await sheet.getByRole('button', { name: /^Richiedi/ }).click();
  await expect(page.getByRole('heading', { name: 'Progetto inviato' })).toBeVisible();
  const [{ publicToken }] = await projectsOf(page, server);

  const other = await browser.newPage({ baseURL: server.url });
  // Read the body at once, because the browser may discard it.
  const designs = other.waitForResponse(/\/api\/flash/).then((response) => response.text());
  await other.goto('/app/flash');
  await expect(other.getByRole('button', { name: 'Avvisami Serpente e chiave' })).toBeVisible();
  expect(await designs).not.toContain(publicToken);
  await other.close();

  await page.goto('/app/flash');
  await tap(page, 'Vedi la richiesta Serpente e chiave');
  await expect(page).toHaveURL(new RegExp(`/app/progetti/${publicToken}`));
});

test('a visitor finds an artist by name, and returns to the search', async ({ page }) => {
  await page.goto('/app/cerca-artista');
  await page.getByRole('searchbox').fill('vismar');
  await expect(page.getByRole('listitem')).toHaveCount(1);
  await expect(page).toHaveURL(/\?q=vismar$/);
  await expectNoBarriers(page);
  await page.getByRole('link', { name: 'Greta Vismarini' }).click();
  await expect(page).toHaveURL(/\/artisti\/artist-/);
  await page.goBack();
  await expect(page.getByRole('searchbox')).toHaveValue('vismar');
  await expect(page.getByRole('listitem')).toHaveCount(1);
});

test('responding to a wanted post opens the brief', async ({ page }) => {
  await page.goto('/app/wanted');
  await expectNoBarriers(page);
  await tap(page, 'Mi interessa: Bestiario');
  await expect(page.getByRole('main')).toContainText('Elio Maccagni');
  await expect(page).toHaveURL(/\/app\/progetti\/brief\?wanted=/);
});

test('a long board renders in batches, and restores the scroll position', async ({
  page,
  server: { db },
}) => {
  const [artist] = await db.select().from(artists).where(eq(artists.displayName, 'Elio Maccagni'));
  const designs = Array.from({ length: 60 }, (_, n) => ({
    ...{ artistId: artist.id, title: `Carta ${n}`, priceCents: 12000, sizeCm: 12 },
    createdAt: inDays(-1 - n, 12),
  }));
  await db.insert(flashDesigns).values(designs);
  await page.setViewportSize({ width: 390, height: 844 });
  await page.goto('/app/flash');
  const cards = page.locator('vl-flash-card');
  await expect(cards.first()).toBeVisible();
  expect(await cards.count()).toBeLessThan(designs.length);

  const last = cards.filter({ hasText: 'Carta 59' });
  await expect(async () => {
    await cards.last().scrollIntoViewIfNeeded();
    await expect(last).toBeInViewport({ timeout: 200 });
  }).toPass();
  await last.getByRole('link').click();
  await expect(page).toHaveURL(/\/artisti\/artist-/);
  await page.goBack();
  await expect(last).toBeInViewport();
});
