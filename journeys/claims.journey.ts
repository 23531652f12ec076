import { eq } from 'drizzle-orm';
import { setAdmin } from '../server/areas/admin/rights.ts';
import { users } from '../server/database/schema/accounts.ts';
import { artists, profileClaims } from '../server/database/schema/artists.ts';
import { expect, expectNoBarriers, test } from './journey.ts';
import { PASSWORD, register, tap } from './steps.ts';

const STAFF = { name: 'Elsa Conti', email: 'elsa.pagine@example.org' };
const OWNER = 'ada.remoldini@example.org';
const OTHER = 'altra.ada@example.org';

test('staff create a page for an artist, who claims it and signs in', async ({
  page,
  browser,
  mailsTo,
  server: { db },
}) => {
  // Claims from other journeys would be counted too.
  await db.delete(profileClaims);
  await register(page.request, STAFF);
  await db.update(users).set({ emailProvenAt: new Date().toISOString() }).where(eq(users.email, STAFF.email));
  await setAdmin(db, STAFF.email, true);
  const visitor = await (await browser.newContext()).newPage();

  await test.step('staff create a page without photos', async () => {
    const frame = await page.goto('/admin/rivendicazioni');
    expect(await frame?.text()).toMatch(/<title>Rivendicazioni .*noindex/s);
    await tap(page, 'Aggiungi un profilo');
    await page.getByLabel('Nome d’arte').fill('Ada Remoldini');
    await page.getByLabel('Da dove viene').fill('Bologna');
    await page.getByLabel('Instagram', { exact: true }).fill('@ada.remoldini');
    await page.getByLabel('Cerca uno stile').fill('black');
    await tap(page, 'Blackwork');
    await expectNoBarriers(page);
    await tap(page, 'Aggiungi il profilo');
    await expect(
      page.getByText('Pagina di Ada Remoldini aggiunta. Senza foto finché non la rivendica.'),
    ).toBeVisible();
  });

  await test.step('two visitors claim the page', async () => {
    for (const [email, instagram] of [
      [OWNER, 'ada.remoldini'],
      [OTHER, 'ada_fan'],
    ]) {
      await visitor.goto('/artisti/ada-remoldini');
      await expect(visitor.getByText('PROFILO NON RIVENDICATO')).toBeVisible();
      await tap(visitor, 'Sei tu? Rivendica il profilo');
      await visitor.getByPlaceholder('Il tuo Instagram').fill(instagram);
      await visitor.getByPlaceholder('Email').fill(email);
      await tap(visitor, 'Chiedi la verifica');
      await expect(visitor.getByText('Richiesta inviata.')).toBeVisible();
    }
  });

  await test.step('staff approve one of the claims', async () => {
    await page.reload();
    await expect(page.getByRole('radio', { name: 'Da verificare · 2' })).toBeVisible();
    const [first, second] = [
      page.locator('vl-admin-claim-card').nth(0),
      page.locator('vl-admin-claim-card').nth(1),
    ];
    await expect(first.getByText('È lo stesso Instagram della pagina.')).toBeVisible();
    await tap(first, 'Approva: Ada Remoldini');
    await expect(first.getByText(/si chiude come rifiutata, senza mail\.$/)).toBeVisible();
    await expect(first.getByRole('button', { name: 'Sì, approva e manda la mail' })).toBeFocused();
    await expectNoBarriers(page);
    await page.keyboard.press('Enter');
    await expect(first.getByRole('status')).toHaveText(
      `Approvata. Abbiamo scritto ad ${OWNER} per scegliere la password.`,
    );
    await expect(first.getByRole('status')).toBeFocused();
    await expect(second.getByText('Motivo: Profilo assegnato a un altro richiedente')).toBeVisible();
    await expect(page.getByRole('radio', { name: 'Approvate · 1' })).toBeVisible();
    await page.getByRole('radio', { name: 'Rifiutate · 1' }).click();
    await expect(page).toHaveURL('/admin/rivendicazioni?stato=rifiutate');
    await expect(page.locator('vl-admin-claim-card')).toHaveCount(1);
    const claims = await db.select().from(profileClaims).orderBy(profileClaims.createdAt);
    expect(claims.map(({ status }) => status)).toEqual(['APPROVED', 'REJECTED']);
  });

  await test.step('the artist signs in with the emailed link', async () => {
    await expect.poll(() => mailsTo(OWNER).length, { timeout: 15_000 }).toBe(1);
    expect(mailsTo(OTHER)).toEqual([]);
    const link = mailsTo(OWNER)[0].match(/^http\S+nuova-password\S+/m)?.[0] ?? '';
    await visitor.goto(link);
    await visitor.getByPlaceholder('Nuova password').fill(PASSWORD);
    await visitor.getByPlaceholder('Ripeti la password').fill(PASSWORD);
    await tap(visitor, 'Salva ed entra');
    await expect(visitor).toHaveURL(/\/artista/);
    const [artist] = await db
      .select({ slug: artists.slug, email: users.email })
      .from(artists)
      .innerJoin(users, eq(users.id, artists.userId))
      .where(eq(artists.slug, 'ada-remoldini'));
    expect(artist).toEqual({ slug: 'ada-remoldini', email: OWNER });
  });
});
