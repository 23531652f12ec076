import { inArray } from 'drizzle-orm';
import { artists, unclaimedProfiles } from '../server/database/schema/artists.ts';
import { newArtist } from '../server/testing/submissions.ts';
import { expect, expectNoBarriers, test } from './journey.ts';

const LATE = 24;
const IN_MILANO = 3;

/** Selector for the names of all artists on the page. */
const NAMES = 'vl-artist-row .name';

test.beforeAll(async ({ server: { db } }) => {
  // Artists from other journeys would be counted too.
  await db.update(artists).set({ published: false });
  await db.update(unclaimedProfiles).set({ hiddenAt: new Date().toISOString() });
  const ids: string[] = [];
  for (let n = 0; n < LATE + IN_MILANO; n++) {
    const { id } = await newArtist(db, { booksOpen: n < IN_MILANO });
    ids.push(id);
  }
  const home = { city: 'Milano', citySlug: 'milano' };
  await db
    .update(artists)
    .set(home)
    .where(inArray(artists.id, ids.slice(0, IN_MILANO)));
});

test('the directory returns redirects, 404s and rendered lists to search engines', async ({ request }) => {
  const get = async (path: string) => {
    const answer = await request.get(path, { maxRedirects: 0 });
    return { status: answer.status(), location: answer.headers()['location'], html: await answer.text() };
  };
  expect(await get('/stile/japanese')).toMatchObject({ status: 301, location: '/stile/giapponese' });
  const unknown = await get('/stile/non-esiste');
  expect(unknown.status).toBe(404);
  expect(unknown.html).toContain('content="noindex, nofollow"');
  expect(unknown.html).toContain('Nessuno stile con questo nome.');
  const milano = await get('/citta/milano');
  expect(milano.status).toBe(200);
  expect(milano.html).toContain('<title>Tatuatori a Milano · books aperti e prossime date | Vellora</title>');
  expect(milano.html.match(/<vl-artist-row/g)).toHaveLength(IN_MILANO);
});

test('the directory keeps its filters in the URL, and loads all artists', async ({ page }) => {
  const address = () => new URL(page.url()).pathname + decodeURIComponent(new URL(page.url()).search);
  const filter = (name: string) => page.getByRole('button', { name, exact: true }).first().click();
  const asked: string[] = [];
  page.on('request', (request) => {
    if (request.url().includes('/api/artists')) asked.push(request.url());
  });
  await page.goto('/artisti?da=/funzioni');
  await page.waitForLoadState('networkidle');
  expect(asked).toEqual([]);
  const entries = await page.evaluate(() => history.length);

  await test.step('changes the URL without adding a history entry', async () => {
    await filter('Books aperti');
    await expect(page.locator(NAMES)).toHaveCount(IN_MILANO);
    expect(address()).toBe('/artisti?da=/funzioni&disponibilita=books-aperti');
    await page.getByRole('button', { name: /^Milano/ }).click();
    expect(address()).toBe('/citta/milano?da=/funzioni&disponibilita=books-aperti');
    await page.getByRole('button', { name: /^Milano/ }).click();
    expect(address()).toBe('/artisti?da=/funzioni&disponibilita=books-aperti');
    expect(await page.evaluate(() => history.length)).toBe(entries);
    await expectNoBarriers(page);
  });

  await test.step('lists every artist once, down to the end', async () => {
    await filter('Tutti');
    const end = page.getByText(`${LATE + IN_MILANO} tatuatori · fine della lista`);
    await expect(async () => {
      await page.locator('vl-artist-row').last().scrollIntoViewIfNeeded();
      await expect(end).toBeVisible({ timeout: 500 });
    }).toPass();
    const links = await page
      .locator('vl-artist-row a')
      .evaluateAll((rows) => rows.map((row) => row.getAttribute('href')));
    expect(new Set(links).size).toBe(LATE + IN_MILANO);
  });

  await test.step('restores the scroll position after a visit to an artist’s page', async () => {
    const last = page.locator('vl-artist-row a').last();
    const link = await last.getAttribute('href');
    await last.click();
    await expect(page.getByRole('heading', { level: 1, name: 'Nina Ferri' })).toBeVisible();
    await page.goBack();
    await expect(page.locator(`vl-artist-row a[href="${link}"]`)).toBeInViewport();
  });

  await test.step('keeps the filters within reach after scrolling', async () => {
    const bar = page.getByRole('toolbar', { name: 'Filtri' });
    await bar.getByRole('button', { name: 'Disponibilità' }).click();
    await expectNoBarriers(page);
    await page
      .getByRole('group', { name: 'Disponibilità' })
      .getByRole('button', { name: 'Books aperti' })
      .last()
      .click();
    await expect(page.locator(NAMES)).toHaveCount(IN_MILANO);
  });

  await test.step('keeps the filters set after a visit to an artist’s page', async () => {
    await page.locator('vl-artist-row a').first().click();
    await expect(page.getByRole('heading', { level: 1, name: 'Nina Ferri' })).toBeVisible();
    await page.goBack();
    await expect(page.locator(NAMES)).toHaveCount(IN_MILANO);
    expect(address()).toBe('/artisti?da=/funzioni&disponibilita=books-aperti');
  });
});
