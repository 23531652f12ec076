import { eq } from 'drizzle-orm';
import { studioMembers, studios } from '../server/database/schema/studios.ts';
import { expect, expectNoBarriers, test } from './journey.ts';
import { choose, register, tap } from './steps.ts';

const OWNER = { name: 'Nadia Sorrenti', email: 'nadia.team@example.org' };
const DESK = { name: 'Paola Remondini', email: 'paola.team@example.org' };
const STRANGER = { name: 'Elena Vismara', email: 'elena.team@example.org' };

test('a member is invited, joins, has the rights of their role, and is removed', async ({
  page,
  server: { db },
  mailedLinks,
  browser,
}) => {
  await register(page.request, OWNER);
  const { user } = await (await page.request.get('/api/auth/session')).json();
  const [studio] = await db.insert(studios).values({ slug: 'inchiostro', name: 'Inchiostro' }).returning();
  const owner = { ...OWNER, studioId: studio.id, userId: user.id, role: 'OWNER', status: 'ACTIVE' } as const;
  await db.insert(studioMembers).values(owner);
  const memberships = () => db.select().from(studioMembers).where(eq(studioMembers.email, DESK.email));

  await page.goto(`/studio/${studio.id}/team`);
  await tap(page, 'Invita qualcuno');
  const sheet = page.getByRole('dialog', { name: 'Invita qualcuno' });
  await sheet.getByPlaceholder('Nome').fill('Paola');
  await sheet.getByPlaceholder('Email').fill(` ${DESK.email.toUpperCase()} `);
  await choose(sheet, 'Reception');
  await tap(sheet, 'Manda l’invito');
  const row = page.getByRole('link', { name: 'Paola' });
  await expect(row).toContainText(`Invito inviato a ${DESK.email}`);
  await expect(row).toContainText('Reception');
  await expectNoBarriers(page);

  await expect.poll(() => mailedLinks(DESK.email), { timeout: 15_000 }).toHaveLength(1);
  const [link] = mailedLinks(DESK.email);
  const stranger = await (await browser.newContext()).newPage();
  await register(stranger.request, STRANGER);
  await stranger.goto(link);
  await expect(stranger.getByRole('alert')).toContainText('Invito non accettato');
  expect(await memberships()).toMatchObject([{ status: 'INVITED', role: 'RECEPTION' }]);

  const desk = await (await browser.newContext()).newPage();
  await register(desk.request, DESK);
  await desk.goto(link);
  await expect(desk).toHaveURL(new RegExp(`/studio/${studio.id}$`));
  await desk.goto(`/studio/${studio.id}/team`);
  await expect(desk).toHaveURL(new RegExp(`/studio/${studio.id}$`));
  const [member] = await memberships();
  const record = `/api/studios/${studio.id}/team/${member.id}`;
  expect((await desk.request.get(record)).status()).toBe(403);
  expect((await desk.request.patch(record, { data: { role: 'OWNER' } })).status()).toBe(403);
  await stranger.goto(link);
  await expect(stranger.getByRole('alert')).toContainText('Invito non accettato');

  await test.step('the owner changes the member’s role and removes them', async () => {
    await page.reload();
    await page.getByRole('link', { name: DESK.name }).click();
    await expect(page.getByRole('heading', { name: DESK.name })).toBeVisible();
    await choose(page, 'Manager');
    await expect.poll(() => mailedLinks(DESK.email)[2], { timeout: 15_000 }).toContain('invito');
    await desk.goto(mailedLinks(DESK.email)[2]);
    await expect.poll(memberships).toMatchObject([{ role: 'MANAGER' }]);
    await page.reload();
    await choose(page, 'Affitto poltrona');
    await choose(page, '200 €');
    await expect
      .poll(memberships)
      .toMatchObject([{ role: 'MANAGER', splitKind: 'CHAIR_RENT', splitValue: 200 }]);
    await expectNoBarriers(page);

    await tap(page, 'Rimuovi dal team');
    await tap(page.getByRole('dialog'), 'Rimuovi dal team');
    await expect(page).toHaveURL(new RegExp(`/studio/${studio.id}/team$`));
    await expect(page.getByRole('list', { name: 'Membri del team' }).getByRole('listitem')).toHaveCount(1);

    await desk.getByRole('link', { name: 'Richieste', exact: true }).click();
    await expect(desk).toHaveURL('/studio');
    await expect(desk.getByRole('link', { name: 'Crea uno studio' })).toBeVisible();
    await desk.getByRole('link', { name: 'Il tuo account' }).click();
    await expect(desk).toHaveURL('/app/account');
  });

  await test.step('the last owner leaves, which closes the studio', async () => {
    await page.getByRole('link', { name: OWNER.name }).click();
    await tap(page, 'Esci dal team');
    await expect(page.getByRole('dialog')).toContainText('lo studio chiude per sempre');
    await tap(page.getByRole('dialog'), 'Esci e chiudi lo studio');
    await expect(page).toHaveURL('/studio');
    await expect(page.getByRole('link', { name: 'Crea uno studio' })).toBeVisible();
    const [closed] = await db.select().from(studios).where(eq(studios.id, studio.id));
    expect(closed.closedAt).not.toBeNull();
  });
});
