import { eq } from 'drizzle-orm';
import { fireAlerts } from '../server/areas/alerts/firing.ts';
import { alertRules } from '../server/database/schema/alerts.ts';
import {
  artists,
  artistSettings,
  pageSlugs,
  portfolioItems,
  profileClaims,
  unclaimedProfiles,
  waitlistEntries,
} from '../server/database/schema/artists.ts';
import { studioHours, studioMembers, studios } from '../server/database/schema/studios.ts';
import { newArtist } from '../server/testing/submissions.ts';
import { expect, expectNoBarriers, projectsOf, test } from './journey.ts';
import { delayHydration, register, tap } from './steps.ts';

const SET_ALERT = 'Avvisami quando apre i books';
const ALERT_IS_SET = 'Avviso attivo · gestiscilo in Avvisi';

test('a client sets an alert for an artist’s books, and gets it when they open', async ({
  page,
  server: { db },
}) => {
  const artist = await newArtist(db, { booksOpen: false, booksClosedAt: new Date().toISOString() });
  await register(page.request, { name: 'Marta Rossi', email: 'marta.books@example.org' });
  const rules = () => db.$count(alertRules, eq(alertRules.artistId, artist.id));

  await page.goto(`/artisti/${artist.slug}`);
  await tap(page, SET_ALERT);
  await expect(page.getByRole('link', { name: ALERT_IS_SET })).toBeVisible();
  await expect(page.getByText('Ti avviso quando Nina Ferri apre i books')).toBeVisible();
  await expectNoBarriers(page);
  await tap(page, 'Annulla');
  await expect.poll(rules).toBe(0);

  await tap(page, SET_ALERT);
  await expect(page.getByRole('link', { name: ALERT_IS_SET })).toBeVisible();
  await page.reload();
  await expect(page.getByRole('link', { name: ALERT_IS_SET })).toBeVisible();
  expect(await rules()).toBe(1);

  await db.update(artistSettings).set({ booksOpen: true }).where(eq(artistSettings.artistId, artist.id));
  await fireAlerts(db);
  const events = await (await page.request.get('/api/me/alert-events')).json();
  expect(events.items).toMatchObject([{ kind: 'BOOKS_OPENED' }]);
});

test('a guest joins an artist’s waiting list', async ({ page, server: { db } }) => {
  const artist = await newArtist(db);
  const photo = { artistId: artist.id, imageUrl: '/img/kitsune.webp', alt: 'Volpe' };
  await db.insert(portfolioItems).values([
    { ...photo, position: 0 },
    { ...photo, position: 1, healed: true, alt: 'Volpe guarita' },
  ]);
  await page.goto(`/artisti/${artist.slug}`);
  // This part of the page is only hydrated on interaction.
  await page.getByRole('button', { name: 'Volpe' }).click();
  await expect(page.getByRole('dialog').getByRole('img', { name: 'Volpe' })).toBeVisible();
  await tap(page, 'Chiudi');
  await page.getByRole('radio', { name: 'Guarito' }).click();
  await expect(page.getByRole('button', { name: 'Volpe guarita' })).toBeVisible();
  // Screen readers announce the text only once. The image keeps its `alt` text for search engines.
  await expect(page.getByRole('img', { name: 'Volpe guarita' })).toHaveCount(0);
  await expect(page.getByAltText('Volpe guarita')).toBeVisible();

  await tap(page, 'Lista d’attesa');
  await tap(page, 'Mettimi in lista');
  await expect(page.getByRole('alert')).toHaveText('Scrivi il tuo nome. Serve un indirizzo email valido.');
  await expectNoBarriers(page);
  await page.getByPlaceholder('Nome').fill('Paolo');
  await page.getByPlaceholder('Email').fill('paolo@example.org');
  await page.getByPlaceholder('Mi servono N ore').fill('3');
  await page.keyboard.press('Enter');
  await expect(page.getByRole('status').filter({ hasText: 'Sei in lista.' })).toContainText(
    'paolo@example.org',
  );
  const list = await db.select().from(waitlistEntries).where(eq(waitlistEntries.artistId, artist.id));
  expect(list).toMatchObject([{ name: 'Paolo', neededHours: 3, noticeHours: null }]);
});

test('an artist claims the page that was made for them', async ({ page, server: { db } }) => {
  const slug = 'elsa-tornabene';
  await db.insert(pageSlugs).values({ slug });
  const profile = { slug, displayName: 'Elsa Tornabene', whereText: 'Lecce', searchText: 'elsa' };
  await db.insert(unclaimedProfiles).values({ ...profile, instagram: 'elsa.ink' });
  await page.goto(`/artisti/${slug}`);
  await expect(page.getByRole('link', { name: '@elsa.ink ↗' })).toHaveAttribute('rel', 'noopener noreferrer');
  await expectNoBarriers(page);
  await tap(page, 'Sei tu? Rivendica il profilo');
  await page.getByPlaceholder('Il tuo Instagram').fill('@elsa.ink');
  await page.getByPlaceholder('Email').fill('tornabene@example.org');
  await tap(page, 'Chiedi la verifica');
  await expect(page.getByText('Ti scriviamo su Instagram a @elsa.ink per la verifica.')).toBeVisible();
  const claims = await db.select().from(profileClaims).where(eq(profileClaims.unclaimedSlug, slug));
  expect(claims).toMatchObject([{ instagram: 'elsa.ink', status: 'PENDING' }]);
});

test('a studio’s page sends requests to an artist or to the studio', async ({ page, server }) => {
  const { db } = server;
  const [{ id: studioId }] = await db
    .insert(studios)
    .values({ slug: 'ago', name: 'Ago', city: 'Milano', published: true })
    .returning();
  for (const displayName of ['Olga Nori', 'Ugo Rivi']) {
    const { id, userId } = await newArtist(db);
    await db.update(artists).set({ displayName }).where(eq(artists.id, id));
    const member = { studioId, userId, name: displayName, email: `${id}@example.org` };
    await db
      .insert(studioMembers)
      .values({ ...member, role: 'ARTIST', status: 'ACTIVE', joinedAt: new Date(0).toISOString() });
  }
  await db
    .insert(studioHours)
    .values([2, 3, 4].map((weekday) => ({ studioId, weekday, startMin: 600, endMin: 1200 })));

  await page.goto('/studi/ago');
  const days = page.getByRole('region', { name: 'Orari di apertura' }).getByRole('listitem');
  await expect(days).toHaveCount(7);
  await expect(days.filter({ hasText: 'OGGI' })).toHaveAttribute('aria-current', 'date');
  await expectNoBarriers(page);

  await test.step('shows the choice of artists again after a reload, and can still go back', async () => {
    await page.getByRole('link', { name: 'Invia richiesta allo studio' }).click();
    const question = page.getByRole('heading', { name: 'Hai già un artista in mente?' });
    const choice = page.getByRole('heading', { name: 'Chi ti interessa?' });
    await page.getByRole('button', { name: 'Sì, scelgo un artista' }).click();
    await expect(choice).toBeVisible();
    await page.reload();
    await expect(choice).toBeVisible();
    await expect(question).toHaveCount(0);
    await expectNoBarriers(page);
    await page.getByRole('button', { name: 'Indietro' }).click();
    await expect(question).toBeVisible();
  });

  await test.step('creates a draft for the studio', async () => {
    await page.getByRole('button', { name: 'No, consigliatemi voi' }).click();
    await expect(page).toHaveURL(/\/app\/progetti\/brief\?studio=ago&da=/);
    await tap(page, 'Braccio sinistro');
    await tap(page, 'Avambraccio sx');
    await expect.poll(async () => (await projectsOf(page, server)).length).toBe(1);
    expect(await projectsOf(page, server)).toMatchObject([{ status: 'DRAFT', targetStudioId: studioId }]);
  });

  await test.step('shows that the studio accepts no requests', async () => {
    const closed = { allowDirectArtistRequests: false, acceptsStudioRequests: false };
    await db.update(studios).set(closed).where(eq(studios.id, studioId));
    // Visitors get a cached page for a few seconds.
    await expect(async () => {
      await page.goto('/studi/ago');
      const refusal = page.getByText('Lo studio in questo momento non prende richieste da qui.');
      await expect(refusal).toBeVisible({ timeout: 500 });
    }).toPass();
  });
});

for (const [url, name, section] of [
  ['/demo', 'Sfoglia i tatuatori', 'artisti'],
  ['/artisti?stile=fineline', 'Vai al contenuto', 'contenuto'],
]) {
  test(`the link “${name}” leads to a section of the page before hydration`, async ({ page }) => {
    const errors: string[] = [];
    page.on('console', (message) => message.type() === 'error' && errors.push(message.text()));
    const hydrate = await delayHydration(page);
    await page.goto(url, { waitUntil: 'commit' });
    const link = page.getByRole('link', { name }).first();
    await link.press('Enter');
    await expect(page).toHaveURL(`${url}#${section}`);

    hydrate();
    // Angular removes this attribute once it has replayed the click.
    await expect(link).not.toHaveAttribute('jsaction');
    expect(errors).toEqual([]);
  });
}

test('missing pages return 404 and tell search engines not to index them', async ({ page }) => {
  for (const [path, text] of [
    ['/artisti/nessuno', 'Questa pagina non c’è'],
    ['/studi/nessuno', 'Questo studio non c’è'],
    ['/studi/nessuno/richiesta', 'Questo studio non c’è'],
  ]) {
    const answer = await page.goto(path);
    expect(answer?.status()).toBe(404);
    await expect(page.getByText(text)).toBeVisible();
    await expect(page.locator('meta[name=robots]')).toHaveAttribute('content', 'noindex, nofollow');
  }
  await page.getByRole('button', { name: 'Indietro' }).click();
  await expect(page).toHaveURL(/\/artisti$/);
});

test('the sitemap lists every public page, and nothing else', async ({ request, server: { db, url } }) => {
  const [known, hidden] = [await newArtist(db), await newArtist(db)];
  await db
    .update(artists)
    .set({ city: 'Lecce', citySlug: 'lecce', secondaryStyleSlugs: ['dotwork'] })
    .where(eq(artists.id, known.id));
  await db.update(artists).set({ published: false }).where(eq(artists.id, hidden.id));
  const read = async (address: string) => (await request.get(address)).text();
  const namedIn = (map: string) => [...map.matchAll(/<loc>(.*?)<\/loc>/g)].map(([, address]) => address);

  const [, index] = (await read('/robots.txt')).match(/^Sitemap: (.*)$/m) ?? [];
  const files = await Promise.all(namedIn(await read(index)).map(read));
  const pages = files.flatMap(namedIn);
  const people = [known, hidden].map(({ slug }) => `${url}/artisti/${slug}`);
  expect(pages).toEqual(
    expect.arrayContaining([people[0], `${url}/citta/lecce`, `${url}/stile/dotwork`, `${url}/termini`]),
  );
  expect(pages).not.toContain(people[1]);
  for (const address of pages) {
    const page = await read(address);
    expect(page, address).toContain('name="robots" content="index, follow');
    expect(page, address).toContain(`<link rel="canonical" href="${address}">`);
  }
  expect(await read('/_ui')).toContain('name="robots" content="noindex');
});
