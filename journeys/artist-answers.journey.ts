import type { Browser, Page } from '@playwright/test';
import { asc, eq } from 'drizzle-orm';
import type { Database } from '../server/database/connect.ts';
import { calendarEntries } from '../server/database/schema/calendar.ts';
import { offeredDates, proposals, submissions, threadItems } from '../server/database/schema/projects.ts';
import { inDays, newRequest } from '../server/testing/submissions.ts';
import { formatDayMonth } from '../src/app/domain/dates/date-texts.ts';
import { DEFAULT_TIME_ZONE, toDateKey } from '../src/app/domain/dates/day-keys.ts';
import { expect, expectNoBarriers, test } from './journey.ts';
import { answerQuestion, artistOn, attach, PICTURE, pickDate, tap, write } from './steps.ts';

/** Creates a new request for an artist who is signed in on `page`. The client uses another browser. */
async function newRequestFor(page: Page, browser: Browser, db: Database) {
  const artist = await artistOn(page, db);
  const request = await newRequest(db, artist);
  const client = await (await browser.newContext()).newPage();
  return { ...request, artist, client, path: `/artista/richieste/${request.id}` };
}

const storedThread = async (db: Database, id: string) => {
  const items = await db
    .select()
    .from(threadItems)
    .where(eq(threadItems.submissionId, id))
    .orderBy(asc(threadItems.seq));
  return items.map(({ kind }) => kind);
};

test('an artist proposes dates, one of them entered by hand, and the client books it', async ({
  page,
  browser,
  server: { db },
}) => {
  const { id, project, client, path } = await newRequestFor(page, browser, db);
  const startsAt = inDays(4, 14);

  await page.goto('/artista/richieste');
  await expect(page.getByRole('radio', { name: 'Nuove · 1' })).toBeVisible();
  await page.getByRole('link', { name: 'Lupo sul braccio' }).click();
  await expect(page).toHaveURL(new RegExp(`^[^?]*${path}`));
  await expectNoBarriers(page);
  await tap(page, 'Manda una proposta');
  const sheet = page.getByRole('dialog', { name: 'La tua proposta' });
  await expect(sheet).toBeVisible();
  await page.goBack();
  await expect(sheet).toBeHidden();
  await tap(page, 'Manda una proposta');
  await expect(sheet).toContainText('Solo le finestre libere che tengono 4 ore filate.');
  const dates = sheet.getByRole('group', { name: 'Fino a tre date' });
  const picked = dates.getByRole('button', { pressed: true });
  await expect(picked).toHaveCount(2);
  await expectNoBarriers(page);

  await sheet.getByRole('textbox', { name: 'Prezzo in euro' }).fill('350');
  const windows = page.waitForResponse(/calendar\/times\?durationMin=180/);
  await sheet.getByRole('textbox', { name: 'Ore di lavoro' }).fill('3');
  await expect(sheet).toContainText('Solo le finestre libere che tengono 3 ore filate.');
  await windows;
  await expect(picked).toHaveCount(2);
  await tap(page, 'Scegli tu giorno e ora');
  await sheet.getByLabel('Giorno').fill(toDateKey(DEFAULT_TIME_ZONE, startsAt));
  await sheet.getByLabel('Inizio').fill('14:00');
  await expectNoBarriers(page);
  await tap(page, 'Aggiungi la data');
  await expect(picked.filter({ hasText: 'SCELTA DA TE' })).toBeVisible();
  await expect(picked).toHaveCount(3);
  await tap(page, 'Manda la proposta');

  await expect(page.getByText('PROPOSTA INVIATA')).toBeVisible();
  await expect(
    page.getByText('Inviata oggi: 350 € · 2 sedute · 3 date. Ora sceglie il cliente.'),
  ).toBeVisible();
  await expect(page.getByRole('button', { name: 'Manda una nuova proposta' })).toBeVisible();
  await page.goto('/artista/richieste?stato=in-corso');
  const row = page.getByRole('link', { name: 'Lupo sul braccio' });
  await expect(row).toContainText('tre date proposte');
  await expect(row).toContainText('proposta inviata');

  await client.goto(`/app/progetti/${project.publicToken}`);
  await expect(client.locator('vl-reply-card vl-badge')).toHaveText('PROPOSTA');
  const [, day, month] = /(\d+) (\S+)/.exec(formatDayMonth(startsAt)) ?? [];
  await pickDate(client, new RegExp(`\\b${day} ${month}.* 14:00`));
  await page.goto(path);
  await expect(page.getByText('PRENOTATA', { exact: true })).toBeVisible();
  await expect(page.getByRole('link', { name: 'Email marta@example.org' })).toHaveAttribute(
    'href',
    'mailto:marta@example.org',
  );

  const [request] = await db.select().from(submissions).where(eq(submissions.id, id));
  expect(request.state).toBe('ACCEPTED');
  const sent = await db.select().from(proposals).where(eq(proposals.submissionId, id));
  expect(sent).toMatchObject([{ priceCents: 35_000, estimatedHours: 3, sessions: 2 }]);
  const bookings = await db.select().from(calendarEntries).where(eq(calendarEntries.submissionId, id));
  const endsAt = inDays(4, 17);
  expect(bookings).toMatchObject([{ status: 'CONFIRMED', startsAt, endsAt }]);
  const offered = await db.select().from(offeredDates).where(eq(offeredDates.submissionId, id));
  expect(offered.map(({ status }) => status).sort()).toEqual(['CHOSEN', 'WITHDRAWN', 'WITHDRAWN']);
  expect(await storedThread(db, id)).toEqual(['BRIEF_RECEIVED', 'PROPOSAL_SENT', 'DATE_CHOSEN', 'BOOKED']);
});

test('an artist asks a question and receives the client’s answer', async ({
  page,
  browser,
  server: { db },
}) => {
  const { id, project, client, path } = await newRequestFor(page, browser, db);
  const question = 'Mi manderesti una foto della zona così com’è adesso?';
  await page.goto(path);
  await tap(page, 'Chiedi un dettaglio');
  const sheet = page.getByRole('dialog', { name: 'Chiedi un dettaglio' });
  await expect(sheet.getByRole('radio', { name: 'Foto della zona' })).toBeChecked();
  await expect(sheet.getByRole('textbox', { name: 'La domanda' })).toHaveValue(question);
  await expectNoBarriers(page);
  await tap(page, 'Invia la domanda');
  await expect(page.getByText('INFO RICHIESTE')).toBeVisible();
  await expect(
    page.getByText('Hai chiesto foto della zona oggi. Quando risponde, la richiesta torna qui.'),
  ).toBeVisible();

  await client.goto(`/app/progetti/${project.publicToken}`);
  await expect(client.locator('vl-reply-card vl-badge')).toHaveText('INFO RICHIESTE');
  await answerQuestion(client, 'Eccola');

  await page.goto('/artista/richieste');
  await page.getByRole('link', { name: 'Lupo sul braccio' }).click();
  await expect(page.getByText(/^HA RISPOSTO · (ADESSO|UN MINUTO FA)$/)).toBeVisible();
  await expect(page.getByText('«Eccola»')).toBeVisible();
  await expect(page.getByText(`Hai chiesto: «${question}»`)).toBeVisible();
  await expectNoBarriers(page);
  await tap(page, 'Apri la foto 1 della risposta');
  const viewer = page.getByRole('dialog', { name: 'La sua risposta' });
  await expect(viewer.getByRole('img')).toHaveJSProperty('complete', true);
  await expectNoBarriers(page);

  const [request] = await db.select().from(submissions).where(eq(submissions.id, id));
  expect(request).toMatchObject({ state: 'NEW', answerText: 'Eccola' });
  const image = [expect.stringContaining('/media/')];
  expect(request.answerAttachments).toEqual(image);
  const items = await db.select().from(threadItems).where(eq(threadItems.submissionId, id));
  expect(items.map(({ kind }) => kind).sort()).toEqual([
    ...['BRIEF_RECEIVED', 'INFO_ANSWERED', 'INFO_REQUESTED', 'TEXT'],
  ]);
  expect(items.find(({ kind }) => kind === 'TEXT')).toMatchObject({ text: 'Eccola', attachments: image });
});

test('an artist and a client exchange messages until the artist declines the request', async ({
  page,
  context,
  browser,
  server: { db },
}) => {
  const { id, artist, project, client, path } = await newRequestFor(page, browser, db);
  await client.goto(`/app/progetti/${project.publicToken}/${artist.slug}`);
  await page.goto(path);
  await page.getByRole('link', { name: 'Messaggi' }).click();
  await expect(page.getByRole('heading', { name: 'Marta R.', level: 1 })).toBeVisible();

  const field = page.getByRole('textbox', { name: 'Messaggio' });
  const own = page.locator('vl-thread-message.mine');
  await write(page, 'Ciao');
  await tap(page, 'Allega');
  await attach(page, 'Bozza del disegno', PICTURE);
  const drawing = own.filter({ hasText: 'Bozza del disegno' });
  await expect(drawing).toContainText(/\d\d:\d\d/);
  await expectNoBarriers(page);
  await drawing.getByRole('button', { name: 'Apri allegato 1' }).click();
  await expect(page.getByRole('dialog', { name: 'Allegato' }).getByRole('img')).toBeVisible();
  await page.keyboard.press('Escape');

  const theirs = client.locator('vl-thread-message.theirs');
  await expect(theirs).toHaveText([/Ciao/, /Bozza del disegno/], { timeout: 20_000 });
  await page.goto(path);
  await write(client, 'Bello!');
  await page.reload();
  await expect(page.getByRole('link', { name: 'Messaggi' })).toContainText('1 NUOVO');

  await page.getByRole('link', { name: 'Messaggi' }).click();
  await field.fill('Ti va bene il giovedì?');
  await context.setOffline(true);
  await field.press('Enter');
  await expect(page.getByRole('alert')).toContainText('Non siamo riusciti a inviare il messaggio.');
  await context.setOffline(false);
  await tap(page, 'Riprova');
  await expect(page.getByRole('alert')).toHaveCount(0);
  await expect(own.filter({ hasText: 'giovedì' })).toContainText(/\d\d:\d\d/);
  const messages = await db.select().from(threadItems).where(eq(threadItems.submissionId, id));
  expect(messages.filter(({ text }) => text === 'Ti va bene il giovedì?')).toHaveLength(1);

  // Stops the client's page from loading new messages.
  await client.route(/\/thread$/, (route) => route.abort());
  await page.goto(path);
  await tap(page, 'Declina la richiesta');
  await page.getByRole('dialog').getByRole('button', { name: 'Declina', exact: true }).click();
  await expect(page.getByText('DECLINATA', { exact: true })).toBeVisible();
  await page.getByRole('link', { name: 'Messaggi' }).click();
  await expect(
    page.getByText('Questa conversazione è chiusa. Per scrivere di nuovo, riapri la richiesta.'),
  ).toBeVisible();
  await expect(field).toHaveCount(0);
  const refusal = client.waitForResponse(/thread\/messages/);
  await client.getByRole('textbox', { name: 'Messaggio' }).fill('Ci sei?');
  await tap(client, 'Invia');
  expect((await refusal).status()).toBe(409);
  await expect(client.getByText('Questa conversazione è chiusa.')).toBeVisible();
});
