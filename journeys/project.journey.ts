import type { Page } from '@playwright/test';
import { and, eq } from 'drizzle-orm';
import { calendarEntries } from '../server/database/schema/calendar.ts';
import { offeredDates, submissions, threadItems } from '../server/database/schema/projects.ts';
import { setAppointmentStatus } from '../server/submissions/appointments/appointments.ts';
import { propose } from '../server/submissions/proposals/proposals.ts';
import { ask } from '../server/submissions/proposals/questions.ts';
import { inDays, newArtist, newRequest, stageOfRequest } from '../server/testing/submissions.ts';
import { expect, expectNoBarriers, test } from './journey.ts';
import { attach, PICTURE, tap } from './steps.ts';

const PAYMENT_PAGE = 'https://pay.example/nina';

test('a client accepts a proposal and pays the deposit', async ({ page, context, server: { db } }) => {
  await context.route(PAYMENT_PAGE, (route) => route.fulfill({ body: 'Nina Ferri: 100 €' }));
  const terms = { depositCents: 10_000, paymentLink: PAYMENT_PAGE, cancellationHours: 48 };
  const artist = await newArtist(db, terms);
  const { id, project } = await newRequest(db, artist);
  const starts = [inDays(9, 10), inDays(11, 15)];
  const slots = starts.map((startsAt) => ({ startsAt, durationMin: 180 }));
  await propose(db, artist, id, { priceCents: 45_000, estimatedHours: 3, sessions: 1, slots });

  await page.goto(`/app/progetti/${project.publicToken}`);
  const reply = page.locator('vl-reply-card');
  await expect(reply.locator('vl-badge')).toHaveText('PROPOSTA');
  for (const text of ['450 € stima totale', '3 h totali · 1 seduta', '100 € caparra', 'DATE PROPOSTE']) {
    await expect(reply).toContainText(text);
  }

  await expectNoBarriers(page);
  await page.getByRole('button', { name: 'Scegli una data' }).click();
  const sheet = page.getByRole('dialog', { name: 'Scegli una data' });
  await sheet.getByRole('button', { name: 'Continua' }).press('Enter');
  await expect(sheet).toBeVisible();
  await sheet.getByRole('radio').last().click();
  await expectNoBarriers(page);
  await sheet.getByRole('button', { name: 'Continua' }).click();
  const confirmation = page.getByRole('dialog', { name: 'Conferma appuntamento' });
  await expect(confirmation).toBeVisible();
  await test.step('a double tap doesn’t confirm the appointment', async () => {
    await page.mouse.down({ clickCount: 2 });
    await page.mouse.up({ clickCount: 2 });
  });
  await expect(confirmation.locator('vl-kv-row')).toHaveText([
    /Stima totale\s*450 €/,
    /Caparra ora\s*100 €/,
    /Disdetta gratuita\s*fino a 48 h prima/,
  ]);
  await expectNoBarriers(page);
  const opened = context.waitForEvent('page');
  await confirmation.getByRole('button', { name: 'Paga 100 € e conferma' }).click();
  const payment = await opened;
  await payment.waitForURL(PAYMENT_PAGE);
  expect(await payment.evaluate('window.opener')).toBeNull();
  await payment.close();
  await expect(reply.locator('vl-badge')).toHaveText('CAPARRA');
  await expect(reply).toContainText('100 € caparra da versare');
  await expect(reply).toContainText('350 € residuo stimato');
  await expect(page.getByRole('link', { name: 'Paga la caparra di 100 €' })).toHaveAttribute(
    'href',
    PAYMENT_PAGE,
  );

  const [booking, ...others] = await db
    .select()
    .from(calendarEntries)
    .where(eq(calendarEntries.submissionId, id));
  expect(others).toEqual([]);
  expect(booking).toMatchObject({ status: 'PENDING', startsAt: starts[1], depositState: 'DUE' });
  const dates = await db
    .select({ status: offeredDates.status })
    .from(offeredDates)
    .where(eq(offeredDates.submissionId, id))
    .orderBy(offeredDates.startsAt);
  expect(dates.map(({ status }) => status)).toEqual(['WITHDRAWN', 'CHOSEN']);

  await setAppointmentStatus(db, artist, booking.id, 'CONFIRMED');
  await page.reload();
  await expect(reply.locator('vl-badge')).toHaveText('PRENOTATO');
  await expect(reply).toContainText('100 € pagati');

  await page.getByRole('link', { name: 'Messaggi' }).click();
  await expect(page.getByRole('heading', { name: 'Nina Ferri', level: 1 })).toBeVisible();
  await expect(page.locator('vl-thread-message strong')).toHaveText([
    ...['BRIEF INVIATO', 'PROPOSTA RICEVUTA', 'DATA SCELTA'],
    ...['CAPARRA DA VERSARE', 'CAPARRA PAGATA', 'APPUNTAMENTO CONFERMATO'],
  ]);
  await expectNoBarriers(page);
});

test('a client answers a question with text and a photo', async ({ page, server: { db } }) => {
  const artist = await newArtist(db);
  const { id, project } = await newRequest(db, artist);
  const question = 'Mi manderesti una foto della zona così com’è adesso?';
  await ask(db, artist, id, { question, preset: 'ZONE_PHOTO' });

  await page.goto(`/app/progetti/${project.publicToken}`);
  const reply = page.locator('vl-reply-card');
  await expect(reply.locator('vl-badge')).toHaveText('INFO RICHIESTE');
  await expect(reply).toContainText('Nina vuole sapere una cosa');
  const send = reply.getByRole('button', { name: 'Invia risposta' });
  await send.click();
  await expect(reply.getByRole('alert')).toHaveText('Scrivi prima la risposta, poi inviala.');

  await reply.getByRole('textbox', { name: 'La tua risposta' }).fill('Eccola');
  const noPhoto = { name: 'foto.png', mimeType: 'image/png', buffer: Buffer.from('Non sono una foto.') };
  await attach(page, '+ Foto', noPhoto);
  await expect(reply.getByRole('alert')).toContainText('Questo file non è un’immagine');
  await attach(page, '+ Foto', PICTURE);
  const photos = reply.getByRole('list', { name: 'Foto allegate' }).getByRole('listitem');
  await expect(photos).toHaveCount(1);
  await page.getByRole('link', { name: 'Progetti' }).click();
  await expect(reply).toHaveCount(0);
  await page.goBack();
  await expect(photos).toHaveCount(1);
  await send.click();

  const rows = page.locator('vl-thread-message');
  await expect(rows.filter({ hasText: question })).toBeVisible();
  const answer = rows.filter({ hasText: 'Eccola' });
  await expect(answer.getByRole('link', { name: 'Apri allegato 1' })).toBeVisible();
  expect(await stageOfRequest(db, id)).toBe('NEW');
  const [request] = await db.select().from(submissions).where(eq(submissions.id, id));
  expect(request).toMatchObject({
    answerText: 'Eccola',
    answerAttachments: [expect.stringContaining('/media/')],
  });
});

test('messages from two tabs arrive once and in order, even if requests fail', async ({
  page,
  context,
  server: { db },
}) => {
  const artist = await newArtist(db);
  const { id, project } = await newRequest(db, artist);
  const tabs = [page, await context.newPage()];
  for (const tab of tabs) await tab.goto(`/app/progetti/${project.publicToken}/${artist.slug}`);
  const write = async (tab: Page, text: string) => {
    await tab.getByRole('textbox', { name: 'Messaggio' }).fill(text);
    await tap(tab, 'Invia');
  };
  let answers = 0;
  await context.route(/\/thread\/messages$/, async (route) => {
    // The first message is stored, but its response is lost. Its retry fails, and so do the first four attempts to send
    // the second message.
    if (++answers === 1) await route.fetch();
    if (answers <= 6) await route.abort();
    else await route.continue();
  });
  const own = page.locator('vl-thread-message.mine');
  await write(page, 'Alfa');
  await expect(own).toContainText([/Alfa.*\d\d:\d\d/]);
  await write(page, 'Beta');
  await expect(page.getByRole('alert')).toContainText('Non siamo riusciti a inviare il messaggio.');
  await write(tabs[1], 'Gamma');
  await expect(own).toContainText([/Alfa/, /Beta/, /Gamma\s*In attesa/]);
  await expectNoBarriers(page);

  await tap(page, 'Riprova');
  for (const tab of tabs) {
    const arrived = [/Alfa.*\d\d:\d\d/, /Beta.*\d\d:\d\d/, /Gamma.*\d\d:\d\d/];
    await expect(tab.locator('vl-thread-message.mine')).toContainText(arrived);
  }
  const stored = await db
    .select({ text: threadItems.text })
    .from(threadItems)
    .where(and(eq(threadItems.submissionId, id), eq(threadItems.kind, 'TEXT')))
    .orderBy(threadItems.seq);
  expect(stored.map(({ text }) => text)).toEqual(['Alfa', 'Beta', 'Gamma']);
});
