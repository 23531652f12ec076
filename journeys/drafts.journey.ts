import type { Page } from '@playwright/test';
import { eq, inArray } from 'drizzle-orm';
import { projectReferences, projects } from '../server/database/schema/projects.ts';
import { newArtist, newProject, newRequest } from '../server/testing/submissions.ts';
import { expect, expectNoBarriers, projectsOf, test } from './journey.ts';

/** Opens the project list on a device that has stored the tokens of these projects. */
async function openProjects(page: Page, made: readonly { publicToken: string }[]): Promise<void> {
  const tokens = JSON.stringify(made.map(({ publicToken }) => publicToken));
  await page.goto('/app/progetti/brief');
  await page.evaluate((known) => localStorage.setItem('vellora.project.tokens', known), tokens);
  await page.goto('/app/progetti');
}

test('a draft is only deleted once undo is no longer possible', async ({ page, server: { db } }) => {
  const draft = (title: string) => newProject(db, { status: 'DRAFT', sentAt: null, title });
  const drafts = [await draft('Luna'), await draft('Sole')];
  const tokens = drafts.map(({ publicToken }) => publicToken);
  const kept = async () => {
    const rows = await db.select().from(projects).where(inArray(projects.publicToken, tokens));
    return rows.map(({ title }) => title).sort();
  };
  await openProjects(page, drafts);
  const cards = page.getByRole('listitem');
  const remove = (title: string) =>
    cards.filter({ hasText: title }).getByRole('button', { name: 'Elimina bozza' }).click();
  await expect(cards).toHaveCount(2);
  await expectNoBarriers(page);

  await remove('Luna');
  await expect(page.getByRole('status')).toContainText('Bozza eliminata: Luna');
  expect(await kept()).toEqual(['Luna', 'Sole']);
  await remove('Sole');
  await expect(page.getByRole('status')).toContainText('Bozza eliminata: Sole');
  await expect.poll(kept).toEqual(['Sole']);
  await page.getByRole('button', { name: 'Annulla' }).click();
  await expect(cards).toHaveCount(1);
  await expect(cards).toContainText('Sole');

  await remove('Sole');
  await page.close({ runBeforeUnload: true });
  await expect.poll(kept).toEqual([]);
});

test('a sent project can be copied to a new draft, and stays unchanged', async ({ page, server }) => {
  const { db } = server;
  const answers = { title: null, radiusKm: 50, notes: 'Linee sottili' };
  const { project } = await newRequest(db, await newArtist(db), answers);
  const image = { url: '/img/kitsune.webp', name: 'volpe.webp', kind: 'REFERENCE' as const };
  await db.insert(projectReferences).values({ ...image, projectId: project.id });
  const stored = async (token: string) => {
    const [row] = await db.select().from(projects).where(eq(projects.publicToken, token));
    const { projectId } = projectReferences;
    return { row, pictures: await db.select().from(projectReferences).where(eq(projectId, row.id)) };
  };
  const before = await stored(project.publicToken);

  await openProjects(page, [project]);
  await page.getByRole('button', { name: 'Usa come base' }).click();
  await expect(page.getByRole('heading', { name: 'Controlla e invia' })).toBeVisible();
  await expect(page.getByText('Avambraccio sx · 12 cm')).toBeVisible();

  const { zoneSlugs, styleSlugs, sizeCm, notes, radiusKm } = before.row;
  const copy = (await projectsOf(page, server)).find(({ id }) => id !== project.id);
  expect(await stored(copy?.publicToken ?? '')).toMatchObject({
    row: { status: 'DRAFT', sentAt: null, zoneSlugs, styleSlugs, sizeCm, notes, radiusKm },
    // File names aren't copied: anybody with the link can make a copy, and the name may reveal who is in the photo.
    pictures: [{ ...image, name: '' }],
  });
  const refused = await page.request.delete(`/api/projects/${project.publicToken}`);
  expect(refused.status()).toBe(400);
  expect(await stored(project.publicToken)).toEqual(before);
});
