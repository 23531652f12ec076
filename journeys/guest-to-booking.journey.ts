import { expect, test } from './journey.ts';
import { answerQuestion, artistOn, choose, pickDate, signIn, signUp, tap, write } from './steps.ts';

const GUEST = { name: 'Ada Neri', email: 'ada.neri@example.org' };

test('a guest gets from the body map to a booked appointment', async ({
  page: guest,
  browser,
  server: { db },
}) => {
  const newPage = async () => (await browser.newContext()).newPage();
  const [dora, ezio] = [await newPage(), await newPage()];
  await Promise.all([
    artistOn(dora, db, { displayName: 'Dora Vinci', styleSlugs: ['dotwork'] }),
    artistOn(ezio, db, { displayName: 'Ezio Landi', styleSlugs: ['dotwork'] }),
  ]);
  const replyOf = (name: string) => guest.locator('vl-reply-card', { hasText: name });
  const badgeOf = (name: string) => replyOf(name).locator('vl-badge');

  await test.step('the guest describes the tattoo and sends it to two artists', async () => {
    await guest.goto('/app/progetti/brief');
    for (const name of ['Petto', 'Sterno', 'Continua', 'Dotwork', 'Continua', 'Continua']) {
      await tap(guest, name);
    }
    await choose(guest, '300 – 600 €');
    for (const name of ['Continua', 'Continua']) await tap(guest, name);
    await choose(guest, 'Fino a 50 km');
    for (const name of ['Continua', 'Continua', 'Trova artisti compatibili']) await tap(guest, name);
    for (const name of ['Dora Vinci', 'Ezio Landi']) await guest.getByRole('checkbox', { name }).click();
    await tap(guest, 'Invia questo progetto a 2 artisti');
    await guest.getByRole('textbox', { name: 'Nome' }).fill(GUEST.name);
    await guest.getByRole('textbox', { name: 'Email' }).fill(GUEST.email);
    await tap(guest, 'Invia a 2 artisti');
    await expect(guest.getByText('2 artisti lo hanno ricevuto.')).toBeVisible();
  });

  await test.step('one artist asks a question and gets the answer', async () => {
    await dora.goto('/artista');
    await tap(dora, 'Apri');
    await tap(dora, 'Chiedi un dettaglio');
    await tap(dora, 'Invia la domanda');
    await expect(dora.getByText('INFO RICHIESTE')).toBeVisible();

    await tap(guest, 'Vai ai miei progetti');
    await guest.getByRole('link', { name: 'Sterno · dotwork' }).click();
    await expect(badgeOf('Dora Vinci')).toHaveText('INFO RICHIESTE');
    await expect(badgeOf('Ezio Landi')).toHaveText('IN ATTESA');
    await answerQuestion(guest, 'Eccola, con la luce del mattino');
  });

  await test.step('the first artist sends a proposal, and the other one declines', async () => {
    await dora.getByRole('link', { name: 'Richieste' }).click();
    await dora.getByRole('link', { name: 'Sterno, dotwork' }).click();
    await expect(dora.getByText('«Eccola, con la luce del mattino»')).toBeVisible();
    await expect(dora.getByRole('button', { name: /^Apri la foto . della risposta$/ })).toHaveCount(1);
    await tap(dora, 'Manda una proposta');
    await expect(dora.getByRole('button', { pressed: true })).toHaveCount(2);
    await dora.getByRole('textbox', { name: 'Prezzo in euro' }).fill('350');
    await tap(dora, 'Manda la proposta');
    await expect(dora.getByText('PROPOSTA INVIATA')).toBeVisible();

    await ezio.goto('/artista');
    await tap(ezio, 'Declina');
    await tap(ezio.getByRole('dialog'), 'Declina');
    await expect(ezio.getByText('Richiesta declinata')).toBeVisible();
  });

  await test.step('the guest picks a date, and both sides see the appointment', async () => {
    await tap(guest, 'Indietro');
    await expect(badgeOf('Dora Vinci')).toHaveText('PROPOSTA');
    await expect(badgeOf('Ezio Landi')).toHaveText('DECLINATA');
    await pickDate(guest);
    await dora.reload();
    await expect(dora.getByText('PRENOTATA', { exact: true })).toBeVisible();
  });

  await test.step('the guest and the artist exchange messages', async () => {
    await replyOf('Dora Vinci').getByRole('link', { name: 'Messaggi' }).click();
    await write(guest, 'Porto il disegno di mia nonna');
    await dora.reload();
    await dora.getByRole('link', { name: 'Messaggi 2 NUOVI' }).click();
    await expect(dora.locator('vl-thread-message.theirs').last()).toContainText('Porto il disegno');
    await write(dora, 'Bello, ti aspetto');
    await guest.reload();
    await expect(guest.locator('vl-thread-message.theirs').last()).toContainText('ti aspetto');
  });

  await test.step('the guest signs up, and finds the appointment and the project on any device', async () => {
    await guest.goto('/app/appuntamenti');
    await guest.getByRole('tab', { name: 'Crea un account' }).click();
    await signUp(guest, GUEST);
    await expect(guest.locator('vl-appointment-hero')).toContainText('DORA VINCI');
    const elsewhere = await newPage();
    await elsewhere.goto('/accedi?ritorno=/app/progetti');
    await signIn(elsewhere, GUEST.email);
    const card = elsewhere.getByRole('article', { name: 'Sterno · dotwork' });
    await expect(card.locator('vl-badge')).toHaveText('PRENOTATO');
    await expect(card.getByRole('link', { name: 'Dora Vinci' })).toBeVisible();
  });
});
