import { eq } from 'drizzle-orm';
import { fireAlerts } from '../server/areas/alerts/firing.ts';
import { alertEvents, alertRules } from '../server/database/schema/alerts.ts';
import { artists, flashDesigns } from '../server/database/schema/artists.ts';
import { newArtist } from '../server/testing/submissions.ts';
import { expect, expectNoBarriers, test } from './journey.ts';
import { choose, register, tap } from './steps.ts';

const CLIENT = { name: 'Marta Rossi', email: 'marta.avvisi@example.org' };
const TITLE = 'Blackwork entro 50 km';

test('a client gets an alert for a new design, and switches it off', async ({
  page,
  browser,
  mailsTo,
  server: { db },
}) => {
  const artist = await newArtist(db);
  const home = { city: 'Monza', citySlug: 'monza' };
  await db.update(artists).set(home).where(eq(artists.id, artist.id));
  const publish = async (title: string) => {
    const design = { artistId: artist.id, title, priceCents: 12_000, sizeCm: 9, styleSlug: 'blackwork' };
    await db.insert(flashDesigns).values(design);
    await fireAlerts(db);
  };
  await register(page.request, CLIENT);
  const alerts = () => mailsTo(CLIENT.email).filter((mail) => mail.includes('/alerts/open'));
  const [{ id: userId }] = await (
    await page.request.get('/api/auth/session')
  )
    .json()
    .then(({ user }) => [user]);
  const rule = async () => (await db.select().from(alertRules).where(eq(alertRules.userId, userId)))[0];

  await test.step('creates an alert for a style near a city', async () => {
    await page.goto('/app/avvisi');
    await tap(page, 'Crea il primo avviso');
    await choose(page, 'Uno stile');
    await choose(page, 'Blackwork');
    await choose(page, '50 km');
    await page.getByRole('combobox', { name: 'Da dove' }).fill('Milano');
    await expectNoBarriers(page);
    await tap(page, 'Crea l’avviso');
    await expect(page.getByRole('button', { name: `${TITLE}, Radar stile · attivo` })).toBeVisible();
    await expectNoBarriers(page);
  });

  await test.step('receives one email and one event', async () => {
    await publish('Corvo');
    await expect.poll(() => alerts().length, { timeout: 15_000 }).toBe(1);
    await page.getByRole('tab', { name: 'È successo' }).click();
    const event = page.getByRole('link', { name: /^OGGI Nuovo flash blackwork a 15 km da te\.$/ });
    await expect(event).toHaveAttribute('href', /^\/app\/flash\?da=/);
    await expectNoBarriers(page);
  });

  await test.step('switches the alert off with the emailed link, which can’t be altered', async () => {
    const link = alerts()[0].match(/^http\S+alerts\/open\S+/m)?.[0] ?? '';
    const anywhere = await (await browser.newContext()).newPage();
    await anywhere.goto(link);
    await expect(anywhere.getByText(`Gli avvisi di ${CLIENT.email}.`)).toBeVisible();
    await expect(anywhere.getByRole('button', { name: 'Nuovo avviso' })).toHaveCount(0);
    await anywhere.getByRole('switch', { name: TITLE }).click();
    await expect.poll(async () => (await rule()).active).toBe(false);
    await publish('Lupo');
    expect(await db.$count(alertEvents, eq(alertEvents.userId, userId))).toBe(1);

    await anywhere.goto(anywhere.url().replace(/.$/, (last) => (last === 'A' ? 'B' : 'A')));
    await expect(anywhere.getByRole('heading', { name: 'Questo link non funziona' })).toBeVisible();
  });

  await test.step('deletes the alert only once undo is no longer possible', async () => {
    await page.goto('/app/avvisi');
    const remove = async () => {
      await page.getByRole('button', { name: TITLE }).click();
      await page.getByRole('menuitem', { name: 'Elimina avviso' }).click();
      await expect(page.getByText(`Avviso eliminato: ${TITLE}`)).toBeVisible();
    };
    await remove();
    await tap(page, 'Annulla');
    await expect(page.getByRole('button', { name: TITLE })).toBeVisible();
    await remove();
    expect(await rule()).toBeDefined();
    await page.getByRole('link', { name: 'Progetti' }).click();
    await expect.poll(rule).toBeUndefined();
  });

  await test.step('deletes the alert when the page is closed', async () => {
    const [{ id }] = await db
      .insert(alertRules)
      .values({ userId, kind: 'ARTIST_BOOKS', target: artist.id, artistId: artist.id })
      .returning();
    await page.goto('/app/avvisi');
    await page.getByRole('button', { name: 'Nina Ferri apre i books' }).click();
    await page.getByRole('menuitem', { name: 'Elimina avviso' }).click();
    await page.close({ runBeforeUnload: true });
    await expect.poll(() => db.$count(alertRules, eq(alertRules.id, id))).toBe(0);
  });
});
