import { eq } from 'drizzle-orm';
import { flashDesigns, wantedPosts } from '../server/database/schema/artists.ts';
import { projects } from '../server/database/schema/projects.ts';
import { expect, expectNoBarriers, test } from './journey.ts';
import { tap } from './steps.ts';

test.use({ settings: { sampleData: true } });

/** Links that open a brief for an artist, a design, a wanted post or a studio, with the number of steps for each. */
const ENTRIES = [
  { query: 'artista=irene-bortolan', target: 'Irene Bortolan', mode: 'DIRECT', steps: 6 },
  { query: 'flash=', target: 'Lupo senza branco', mode: 'FLASH', steps: 4 },
  { query: 'wanted=', target: 'Bestiario', mode: 'WANTED', steps: 5 },
  { query: 'studio=tredici-aghi', target: 'Tredici Aghi', mode: 'STUDIO', steps: 7 },
] as const;

for (const { query, target, mode, steps } of ENTRIES) {
  test(`a guest sends a brief to "${target}"`, async ({ page, server: { db }, mailedLinks }) => {
    const isTarget = ({ title }: { title: string }) => title === target;
    const design = (await db.select().from(flashDesigns)).find(isTarget);
    const named = design ?? (await db.select().from(wantedPosts)).find(isTarget);
    await page.goto(`/app/progetti/brief?${query}${named?.id ?? ''}`);
    await expect(page.getByText(target).first()).toBeVisible();
    await expect(page.getByText(`1 di ${steps}`)).toBeVisible();
    await tap(page, 'Petto');
    await tap(page, 'Sterno');
    if (mode === 'FLASH') {
      await tap(page, 'Continua');
      await page.getByRole('radio', { name: 'Entro 3 mesi' }).click();
    }
    await page.getByRole('button', { name: `Passo ${steps} di ${steps}` }).click();
    await expectNoBarriers(page);

    const contactEmail = `${mode.toLowerCase()}@example.org`;
    await page.getByRole('button', { name: /^(Invia|Richiedi)/ }).click();
    const sheet = page.getByRole('dialog');
    await sheet.getByRole('textbox', { name: 'Nome' }).fill('Marta Rossi');
    await sheet.getByRole('textbox', { name: 'Email' }).fill(contactEmail);
    await sheet.getByRole('button', { name: /^(Invia|Richiedi)/ }).click();
    await expect(page.getByRole('heading', { name: 'Progetto inviato' })).toBeVisible();
    await expectNoBarriers(page);

    const [sent] = await db.select().from(projects).where(eq(projects.contactEmail, contactEmail));
    expect(sent).toMatchObject({ status: 'SENT', entryMode: mode });
    if (design) expect(sent.sizeCm).toBe(design.sizeCm);
    await expect
      .poll(() => mailedLinks(contactEmail), { timeout: 15_000 })
      .toEqual([expect.stringContaining(`/app/progetti/${sent.publicToken}`)]);

    await page.goBack();
    await expect(page).toHaveURL('/app/progetti');
    await page.goBack();
    await expect(page).toHaveURL('about:blank');
  });
}
