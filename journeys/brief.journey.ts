import { randomBytes } from 'node:crypto';
import { eq } from 'drizzle-orm';
import sharp from 'sharp';
import { artists } from '../server/database/schema/artists.ts';
import { projects, submissions } from '../server/database/schema/projects.ts';
import { newArtist } from '../server/testing/submissions.ts';
import { expect, expectNoBarriers, projectsOf, test } from './journey.ts';
import { choose, tap } from './steps.ts';

const PHOTO = 'public/img/kitsune.webp';

test('a guest describes a tattoo and sends it to two artists', async ({ page, server }) => {
  // This is the longest of all journeys.
  test.slow();
  const names = ['Lia Costa', 'Olmo Sala'];
  for (const displayName of names) {
    const { id } = await newArtist(server.db);
    await server.db
      .update(artists)
      .set({ displayName, styleSlugs: ['fineline'], city: 'Monza', citySlug: 'monza' })
      .where(eq(artists.id, id));
  }
  const { id: farAway } = await newArtist(server.db);
  const farPlace = { displayName: 'Ugo Serra', city: 'Bari', citySlug: 'bari' };
  await server.db.update(artists).set(farPlace).where(eq(artists.id, farAway));

  await page.goto('/app/progetti/brief');
  await expect(page.getByText('1 di 8')).toBeVisible();
  await expect(page.getByRole('heading', { name: 'Dove vuoi tatuarlo?' })).toBeVisible();
  await expectNoBarriers(page);

  await tap(page, 'Vedi elenco completo');
  await expect(page.getByRole('button', { name: 'Torna alla mappa' })).toBeFocused();
  await page.keyboard.press('Enter');
  await expect(page.getByRole('button', { name: 'Vedi elenco completo' })).toBeFocused();
  await tap(page, 'Braccio sinistro');
  await tap(page, 'Avambraccio sx');
  await expect(page.getByText('Zone scelte')).toBeVisible();
  const edgeOf = (name: string) =>
    page.getByRole('button', { name, exact: true }).evaluate((chip) => getComputedStyle(chip).borderColor);
  expect(await edgeOf('Braccio sx intero'), 'the whole arm must not be highlighted').toBe(
    await edgeOf('Gomito sx'),
  );
  await expectNoBarriers(page);
  await expect
    .poll(() => projectsOf(page, server))
    .toMatchObject([{ status: 'DRAFT', entryMode: 'DISCOVERY', zoneSlugs: ['avambraccio-sx'] }]);

  // The second click of a double click must not answer the next question.
  await page.getByRole('button', { name: 'Continua' }).dblclick({ delay: 90 });
  await tap(page, 'Fineline');
  await expect(page.getByText('Uno stile scelto · fino a 3')).toBeVisible();
  await expectNoBarriers(page);

  await tap(page, 'Continua');
  await expect(page.getByText('Medio · 13 cm')).toBeVisible();
  await page.getByRole('button', { name: 'Grande' }).click();
  await expect(page.getByRole('slider')).toHaveValue('22');
  await expectNoBarriers(page);

  await tap(page, 'Continua');
  await choose(page, '300 – 600 €');
  await tap(page, 'Continua');
  await choose(page, 'Entro 3 mesi');
  await expectNoBarriers(page);
  await tap(page, 'Continua');
  await choose(page, 'Fino a 50 km');
  await page.getByRole('button', { name: 'La mia città' }).click();
  await expect(page.getByRole('dialog', { name: 'La mia città' })).toBeVisible();
  await page.getByRole('searchbox', { name: 'Cerca la tua città' }).fill('mila');
  await page.keyboard.press('Enter');
  await expect(page.getByRole('button', { name: 'La mia città' })).toContainText('Milano');
  await expectNoBarriers(page);
  await tap(page, 'Continua');
  await expectNoBarriers(page);
  await tap(page, 'Continua');

  await expect(page.getByRole('heading', { name: 'Controlla e invia' })).toBeFocused();
  const rows = page.getByRole('listitem').filter({ hasText: 'Modifica' });
  await expect(rows.locator('p')).toHaveText([
    ...['ZONA', 'Avambraccio sx · 22 cm'],
    ...['STILE', 'Fineline'],
    ...['LA TUA FASCIA', '300 – 600 €'],
    ...['QUANDO', 'Entro 3 mesi'],
    ...['DISTANZA', 'Fino a 50 km'],
    ...['REFERENCE', 'Niente aggiunto'],
  ]);
  await expectNoBarriers(page);

  await tap(page, 'Trova artisti compatibili');
  await expect(page).toHaveURL('/app/risultati');
  await expect(projectsOf(page, server)).resolves.toMatchObject([
    { sizeCm: 22, styleSlugs: ['fineline'], budgetBand: 'B300_600', radiusKm: 50 },
  ]);

  await expect(page.getByText('Puoi inviare lo stesso progetto fino a 3 artisti.')).toBeVisible();
  for (const name of names) await page.getByRole('checkbox', { name }).click();
  await expect(page.getByRole('checkbox', { name: 'Ugo Serra' })).toBeHidden();
  await expectNoBarriers(page);

  // From an artist's page, the client can send the project to that artist alone, or go back to all matches.
  await page.getByRole('link', { name: 'Vedi artista' }).first().click();
  await page.getByRole('link', { name: 'Invia questo progetto' }).click();
  await expect(page.getByText('6 di 6')).toBeVisible();
  await page.goBack();
  await page.getByRole('link', { name: 'Invia questo progetto' }).waitFor();
  await page.goBack();
  for (const name of names) await expect(page.getByRole('checkbox', { name })).toBeChecked();
  await tap(page, 'Invia questo progetto a 2 artisti');
  const sheet = page.getByRole('dialog', { name: 'Invia questo progetto a 2 artisti' });
  await expect(sheet.getByText('INVIERAI COME')).toBeVisible();
  await sheet.getByRole('textbox', { name: 'Nome' }).fill('A');
  await sheet.getByRole('textbox', { name: 'Email' }).fill('ada@example.org');
  await tap(page, 'Invia a 2 artisti');
  await expect(sheet.getByRole('alert')).toHaveText('Scrivi il tuo nome: lo vede il tatuatore.');
  await expect(sheet.getByRole('textbox', { name: 'Nome' })).toBeFocused();
  await sheet.getByRole('textbox', { name: 'Nome' }).fill('Ada Neri');
  await tap(page, 'Invia a 2 artisti');

  await expect(page.getByRole('heading', { name: 'Progetto inviato' })).toBeVisible();
  await expect(page.getByText('2 artisti lo hanno ricevuto.')).toBeVisible();
  await expectNoBarriers(page);
  const [{ id, publicToken, ...sent }] = await projectsOf(page, server);
  await expect(page).toHaveURL(`/app/progetti/inviato?progetto=${publicToken}`);
  expect(sent).toMatchObject({ status: 'SENT', contactName: 'Ada Neri', contactEmail: 'ada@example.org' });
  const requests = await server.db.select().from(submissions).where(eq(submissions.projectId, id));
  expect(requests.map(({ state }) => state)).toEqual(['NEW', 'NEW']);

  await tap(page, 'Vai ai miei progetti');
  await expect(page).toHaveURL('/app/progetti');
  const card = page.getByRole('article', { name: 'Avambraccio sx · fineline' });
  await expect(card.locator('vl-badge')).toHaveText('IN ATTESA');
  await expect(card).toContainText('In attesa di 2 risposte');
  for (const name of names) {
    await expect(card.getByRole('link', { name })).toContainText(/In attesa\s*Inviato oggi/);
  }
  await expectNoBarriers(page);

  // After the confirmation, going back skips the whole brief.
  await page.goBack();
  await expect(page.getByRole('heading', { name: 'Progetto inviato' })).toBeVisible();
  await page.goBack();
  await expect(page).toHaveURL('/app/progetti');
  await page.goBack();
  await expect(page).toHaveURL('about:blank');
});

test('photos in a brief are uploaded one by one, and can be removed', async ({ page }) => {
  await page.goto('/app/progetti/brief');
  await page.getByRole('button', { name: 'Passo 7 di 8' }).click();
  await page.locator('input[type=file]').setInputFiles('package.json');
  await expect(page.getByRole('alert')).toHaveText(
    'Questo file non è un’immagine: usa PNG, JPEG, WebP o AVIF.',
  );

  await page.locator('input[type=file]').setInputFiles(PHOTO);
  await expect(page.getByRole('button', { name: 'Rimuovi immagine' })).toBeVisible();
  await expect(page.getByRole('alert')).toBeHidden();
  await tap(page, '+ Aggiungi un riquadro');
  await page.locator('input[type=file]').nth(1).setInputFiles(PHOTO);
  await expect(page.getByRole('button', { name: 'Rimuovi immagine' })).toHaveCount(2);

  await choose(page, 'Sì');
  await expect(page.getByText('Foto zona')).toBeVisible();
  await page.locator('input[type=file]').last().setInputFiles(PHOTO);
  await expect(page.getByRole('button', { name: 'Rimuovi la foto della zona' })).toBeVisible();
  await page.getByRole('button', { name: 'Rimuovi immagine' }).first().click();
  await choose(page, 'No');

  await page.waitForLoadState('networkidle');
  await page.reload();
  await expect(page.getByRole('button', { name: 'Rimuovi immagine' })).toHaveCount(1);
  await choose(page, 'Sì');
  await expect(page.getByText('Foto zona')).toBeVisible();
});

test('a camera photo is rotated and resized before the upload', async ({ page }) => {
  const raw = { width: 600, height: 400, channels: 3 } as const;
  const photo = await sharp(randomBytes(600 * 400 * 3), { raw })
    .resize(6000, 4000)
    .withMetadata({ orientation: 6 })
    .jpeg({ quality: 100 })
    .toBuffer();
  await page.goto('/app/progetti/brief');
  await page.getByRole('button', { name: 'Passo 7 di 8' }).click();
  const [upload, added] = [page.waitForRequest(/media\/upload/), page.waitForRequest(/\/references$/)];
  const file = { name: 'photo.jpg', mimeType: 'image/jpeg', buffer: photo };
  await page.locator('input[type=file]').setInputFiles(file);
  expect(Number(await (await upload).headerValue('content-length'))).toBeLessThan(photo.length / 2);
  expect((await added).postDataJSON()).toMatchObject({ url: expect.stringMatching(/-1707\.webp$/) });
});

test('a brief that was filled in offline survives a reload and is saved later', async ({ page, server }) => {
  const zones = async () => (await server.db.select().from(projects)).map(({ zoneSlugs }) => zoneSlugs);
  await page.route('**/api/**', (route) => route.abort());
  await page.goto('/app/progetti/brief');
  await tap(page, 'Petto');
  await tap(page, 'Sterno');
  await expect(
    page.getByText('Non riesco a salvare online: le risposte restano su questo dispositivo.'),
  ).toBeVisible();
  await page.reload();
  await expect(page.getByText('Zone scelte')).toBeVisible();
  expect(await zones()).not.toContainEqual(['sterno']);

  await page.unroute('**/api/**');
  await tap(page, 'Pettorale sx');
  await expect.poll(zones).toContainEqual(['sterno', 'pettorale-sx']);
});
