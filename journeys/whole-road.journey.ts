import { eq } from 'drizzle-orm';
import { calendarEntries } from '../server/database/schema/calendar.ts';
import { expect, test } from './journey.ts';
import { answerQuestion, artistOn, choose, pickDate, signIn, signUp, tap, write } from './steps.ts';

const GUEST = { name: 'Ada Neri', email: 'ada.neri@example.org' };

test('an idea on the body map becomes an appointment', async ({ page: guest, browser, server: { db } }) => {
  const newPage = async () => (await browser.newContext()).newPage();
  const [dora, ezio] = [await newPage(), await newPage()];
  const [{ id: artistId }] = await Promise.all([
    artistOn(dora, db, { displayName: 'Dora Vinci', styleSlugs: ['dotwork'] }),
    artistOn(ezio, db, { displayName: 'Ezio Landi', styleSlugs: ['dotwork'] }),
  ]);
  const replyOf = (name: string) => guest.locator('vl-reply-card', { hasText: name });
  const badgeOf = (name: string) => replyOf(name).locator('vl-badge');

  await test.step('a guest describes the tattoo and sends it to two artists', async () => {
    await guest.goto('/app/progetti/brief');
    for (const name of ['Petto', 'Sterno', 'Continua', 'Dotwork', 'Continua', 'Continua']) {
      await tap(guest, name);
    }
    await choose(guest, '300 – 600 €');
    await guest.getByRole('button', { name: 'Passo 8 di 8' }).click();
    await tap(guest, 'Trova artisti compatibili');
    for (const name of ['Dora Vinci', 'Ezio Landi']) await guest.getByRole('checkbox', { name }).click();
    await tap(guest, 'Invia questo progetto a 2 artisti');
    await guest.getByRole('textbox', { name: 'Nome' }).fill(GUEST.name);
    await guest.getByRole('textbox', { name: 'Email' }).fill(GUEST.email);
    await tap(guest, 'Invia a 2 artisti');
    await expect(guest.getByText('2 artisti lo hanno ricevuto.')).toBeVisible();
  });

  await test.step('one of them asks for a detail and gets it', async () => {
    await dora.goto('/artista');
    await tap(dora, 'Apri');
    await tap(dora, 'Chiedi un dettaglio');
    await tap(dora, 'Invia la domanda');
    await expect(dora.getByText('INFO RICHIESTE')).toBeVisible();

    await tap(guest, 'Vai ai miei progetti');
    await guest.getByRole('link', { name: 'Dora Vinci' }).click();
    await expect(badgeOf('Dora Vinci')).toHaveText('INFO RICHIESTE');
    await answerQuestion(guest, 'Eccola, con la luce del mattino');
  });
});
