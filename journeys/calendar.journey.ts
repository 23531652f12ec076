import type { Locator, Page } from '@playwright/test';
import { and, eq } from 'drizzle-orm';
import sharp from 'sharp';
import { addMinutes, isoNow } from '../server/base/clock.ts';
import type { Database } from '../server/database/connect.ts';
import { outbox } from '../server/database/schema/accounts.ts';
import { calendarEntries, openSlotClaims, openSlots } from '../server/database/schema/calendar.ts';
import { threadItems } from '../server/database/schema/projects.ts';
import { enterAppointment } from '../server/submissions/appointments/appointments.ts';
import { inDays, newRequest } from '../server/testing/submissions.ts';
import { DEFAULT_TIME_ZONE, toDateKey } from '../src/app/domain/dates/day-keys.ts';
import { expect, expectNoBarriers, test } from './journey.ts';
import { artistOn, choose, tap } from './steps.ts';

const dayOf = (days: number) => toDateKey(DEFAULT_TIME_ZONE, inDays(days, 12));
const HOURS = 10;

/** Creates an artist with two appointments on the same day: Marta from 10:00 to 13:00 and Leo from 15:00 to 17:00. */
async function withTwoAppointments(page: Page, db: Database) {
  const artist = await artistOn(page, db);
  const request = await newRequest(db, artist);
  const appointment = {
    clientEmail: null,
    clientPhone: null,
    submissionId: null,
    status: 'CONFIRMED',
  } as const;
  const marta = await enterAppointment(db, artist, {
    ...appointment,
    clientName: 'Marta Rossi',
    submissionId: request.id,
    startsAt: inDays(4, 10),
    durationMin: 180,
  });
  const leo = await enterAppointment(db, artist, {
    ...appointment,
    clientName: 'Leo Bianchi',
    startsAt: inDays(4, 15),
    durationMin: 120,
  });
  // Mark the emails about these appointments as sent. A move would otherwise update them instead of sending new ones.
  await db.update(outbox).set({ sentAt: isoNow() });
  const stored = async () => {
    const { startsAt, endsAt } = calendarEntries;
    const [time] = await db
      .select({ startsAt, endsAt })
      .from(calendarEntries)
      .where(eq(calendarEntries.id, marta.id));
    return time;
  };
  return { artist, request, marta, leo, stored, path: `/artista/calendario?vista=giorno&giorno=${dayOf(4)}` };
}

const block = (page: Page, name: RegExp) => page.locator('vl-cal-grid').getByRole('button', { name });
async function hourHeight(page: Page): Promise<number> {
  const surface = await page.locator('vl-cal-grid .surface').boundingBox();
  return (surface?.height ?? 0) / HOURS;
}
async function centre(of: Locator): Promise<{ x: number; y: number }> {
  const box = await of.boundingBox();
  if (!box) throw new Error('The element isn’t visible.');
  return { x: box.x + box.width / 2, y: box.y + box.height / 2 };
}

test('an appointment can be moved with the mouse or the keyboard', async ({
  page,
  context,
  server: { db },
}) => {
  const { request, path, stored } = await withTwoAppointments(page, db);
  await page.goto(path);
  const marta = block(page, /^Marta R\. · avambraccio/);
  await expect(marta).toBeVisible();
  await expectNoBarriers(page);
  const old = await context.newPage();
  await old.goto(path);
  await expect(block(old, /^Leo Bianchi/)).toBeVisible();

  const [start, hour] = [await centre(marta), await hourHeight(page)];
  await page.mouse.move(start.x, start.y);
  await page.mouse.down();
  for (const hours of [0.5, 1, 1.5, 2]) await page.mouse.move(start.x, start.y + hours * hour, { steps: 4 });
  await expect(marta).toContainText('Occupato');
  await page.mouse.up();
  const sheet = page.getByRole('dialog', { name: 'Spostare l’appuntamento?' });
  await expect(sheet).toContainText(/PRIMA.* · 10:00.*DOPO.* · 11:30/);
  await expect(sheet.getByRole('switch', { name: 'Avvisa il cliente del nuovo orario' })).toBeChecked();
  await expectNoBarriers(page);
  await tap(sheet, 'Conferma spostamento');
  await expect(sheet).toBeHidden();
  await expect(marta).toContainText('11:30 – 14:30');
  await page.reload();
  await expect(marta).toContainText('11:30 – 14:30');
  expect(await stored()).toEqual({
    startsAt: addMinutes(inDays(4, 11), 30),
    endsAt: addMinutes(inDays(4, 14), 30),
  });
  const moves = and(eq(threadItems.submissionId, request.id), eq(threadItems.kind, 'RESCHEDULED'));
  expect(await db.$count(threadItems, moves)).toBe(1);
  const told = and(eq(outbox.template, 'moved'), eq(outbox.toEmail, 'marta@example.org'));
  expect(await db.$count(outbox, told)).toBe(1);

  await marta.click();
  await page.keyboard.press('Escape');
  await expect(marta).toBeFocused();
  await page.keyboard.press('Shift+ArrowUp');
  await expect(marta).toContainText('11:30 – 14:00');
  await expect(marta).toBeFocused();
  await page.keyboard.press('Enter');
  const length = page.getByRole('dialog', { name: 'Modificare la durata?' });
  await expect(length).toContainText(/PRIMA3 ore.*DOPO2,5 ore/);
  await tap(length, 'Annulla');
  await expect(marta).toContainText('11:30 – 14:30');
  for (const key of ['ArrowUp', 'Shift+ArrowUp', 'Enter']) await marta.press(key);
  const both = page.getByRole('dialog', { name: 'Spostare l’appuntamento e cambiarne la durata?' });
  await expect(both).toContainText(/PRIMA.* · 11:30 · 3 ore.*DOPO.* · 11:00 · 2,5 ore/);
  await tap(both, 'Annulla');

  // The other window is outdated and still shows the slot as free.
  const leo = block(old, /^Leo Bianchi/);
  const from = await centre(leo);
  await old.mouse.move(from.x, from.y);
  await old.mouse.down();
  await old.mouse.move(from.x, from.y - hour / 2, { steps: 4 });
  await old.mouse.up();
  const late = old.getByRole('dialog', { name: 'Spostare l’appuntamento?' });
  await tap(late, 'Conferma spostamento');
  await expect(late.getByRole('alert')).toContainText('un’altra prenotazione');
  await expect(late.getByRole('button', { name: 'Conferma spostamento' })).toBeDisabled();
});

test.describe('on a phone', () => {
  test.use({ hasTouch: true, viewport: { width: 390, height: 844 } });

  test('a short touch scrolls, and a long press moves an appointment', async ({ page, server: { db } }) => {
    const { path, stored } = await withTwoAppointments(page, db);
    await page.goto(path);
    await tap(page, 'Ho capito');
    const marta = block(page, /^Marta R\./);
    const finger = await page.context().newCDPSession(page);
    const touch = (
      type: 'touchStart' | 'touchMove' | 'touchEnd',
      ...touchPoints: { x: number; y: number }[]
    ) => finger.send('Input.dispatchTouchEvent', { type, touchPoints });
    const drag = async (from: { x: number; y: number }, dy: number, rest: number) => {
      await touch('touchStart', from);
      await page.waitForTimeout(rest);
      for (const part of [0.1, 0.3, 0.5, 0.7, 0.9, 1])
        await touch('touchMove', { x: from.x, y: from.y + part * dy });
      await touch('touchEnd');
    };
    const scrolled = () => page.evaluate(() => document.querySelector('main')?.parentElement?.scrollTop ?? 0);

    const hour = await hourHeight(page);
    await drag(await centre(marta), -60, 0);
    await expect.poll(() => marta.boundingBox().then((box) => box?.y)).toBeLessThan(300);
    await expect(page.getByRole('dialog')).toBeHidden();
    expect(await scrolled()).toBeGreaterThanOrEqual(0);

    await drag(await centre(marta), hour, 450);
    const sheet = page.getByRole('dialog', { name: 'Spostare l’appuntamento?' });
    await expect(sheet).toContainText(/DOPO.* · 11:00/);
    await tap(sheet, 'Conferma spostamento');
    await expect(marta).toContainText('11:00 – 14:00');
    expect(await stored()).toEqual({ startsAt: inDays(4, 11), endsAt: inDays(4, 14) });

    // Moves the appointment by tapping instead of dragging.
    await marta.tap();
    await tap(page, 'Sposta');
    await expect(page.getByText('Tocca il nuovo orario per Marta R.')).toBeVisible();
    await block(page, /^Leo Bianchi/).tap();
    // The page has a second copy of this text for screen readers.
    const refusal = page.getByText('C’è già Leo Bianchi dalle 15:00 alle 17:00. Tocca un orario libero.');
    await expect(refusal.first()).toBeVisible();
    await page.locator('vl-cal-grid .surface').tap({ position: { x: 80, y: hour / 4 } });
    await expect(sheet).toContainText(/PRIMA.* · 11:00.*DOPO.* · 10:00/);

    // Going back cancels the move, but stays on the page.
    await page.goBack();
    await expect(sheet).toBeHidden();
    await marta.tap();
    await tap(page, 'Sposta');
    await page.goBack();
    await expect(page.getByText('Tocca il nuovo orario per Marta R.')).toBeHidden();
    await expect(marta).toContainText('11:00 – 14:00');
  });

  test('pinch-to-zoom works everywhere on the page', async ({ page, server: { db } }) => {
    const { path } = await withTwoAppointments(page, db);
    const fingers = await page.context().newCDPSession(page);
    for (const [view, under] of [
      ['giorno', '.event'],
      ['giorno', '.grip'],
      ['mese', 'vl-cal-month button'],
      ['mese', 'vl-week-strip'],
    ]) {
      await page.goto(path.replace('giorno', view));
      const { x, y } = await centre(page.locator(under).first());
      const spread = (type: 'touchStart' | 'touchMove', apart: number) =>
        fingers.send('Input.dispatchTouchEvent', {
          type,
          touchPoints: [
            { x: x - apart, y },
            { x: x + apart, y },
          ],
        });
      await spread('touchStart', 10);
      for (const apart of [20, 40, 60, 80]) await spread('touchMove', apart);
      await fingers.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] });
      await expect.poll(() => page.evaluate(() => window.visualViewport?.scale), under).toBeGreaterThan(1.2);
    }
  });
});

test('the current-time line doesn’t cross names on other days', async ({ page, server: { db } }) => {
  await artistOn(page, db);
  await page.clock.setFixedTime(inDays(0, 13));
  await page.goto('/artista/calendario?vista=3-giorni');
  const line = page.locator('vl-cal-grid .now');
  await expect(line).toHaveText('13:00');
  const top = Math.round((await centre(line)).y) - 1;
  const path = test.info().outputPath('line.png');
  await page.screenshot({ path });
  const brightness = async (day: number) => {
    const { x } = await centre(page.locator('vl-cal-grid .column').nth(day));
    const across = { left: Math.round(x), top, width: 1, height: 3 };
    return Math.max(...(await sharp(path).removeAlpha().extract(across).raw().toBuffer()));
  };
  const today = await brightness(1);
  for (const day of [0, 2]) expect(await brightness(day)).toBeLessThan(today / 2);
});

test('an artist publishes an open slot and gives it to a client', async ({ page, server: { db } }) => {
  const artist = await artistOn(page, db);
  await page.goto('/artista/calendario');
  await tap(page, '+ Aggiungi a mano');
  const form = page.getByRole('dialog', { name: 'Nuova prenotazione' });
  await expect(form.getByRole('button', { name: 'Prenota' })).toBeDisabled();
  await choose(form, 'Domani');
  await choose(form, '11:00');
  await choose(form, 'Disponibile');
  await expectNoBarriers(page);
  await tap(form, 'Prenota');
  const place = page.getByRole('dialog', { name: 'Posto libero' });
  await expect(place).toContainText('Ancora nessuno.');
  await expect(place).toContainText('Nessuna richiesta in attesa e nessuno in lista d’attesa');
  await expectNoBarriers(page);

  const [slot] = await db.select().from(openSlots).where(eq(openSlots.artistId, artist.id));
  const claim = {
    openSlotId: slot.id,
    name: 'Zoe Neri',
    email: 'zoe@example.org',
    note: 'Arrivo in mezz’ora',
  };
  await db.insert(openSlotClaims).values(claim);
  await page.goto('/artista');
  await expect(page.getByText('1 persona vuole lo slot')).toBeVisible();
  await tap(page, 'Vedi chi lo vuole');
  await expect(place.getByRole('link', { name: 'Scrivi a zoe@example.org' })).toBeVisible();
  // The sheet isn't part of the URL, so a reload doesn't reopen it. Going back closes it first.
  await expect(page).toHaveURL(/calendario\?(?!.*slot=)/);
  await page.goBack();
  await expect(place).toBeHidden();
  await block(page, /^Disponibile, /).click();
  await tap(place, 'Dai il posto a Zoe');
  await tap(place, 'Tocca ancora: il posto va a Zoe');
  await expect(place).toBeHidden();
  await expect(block(page, /^Zoe Neri, .*, confermato$/)).toBeVisible();

  const [{ status }] = await db.select().from(openSlots).where(eq(openSlots.id, slot.id));
  expect(status).toBe('FILLED');
  const bookings = await db.select().from(calendarEntries).where(eq(calendarEntries.personId, artist.userId));
  expect(bookings).toMatchObject([
    { status: 'CONFIRMED', clientEmail: 'zoe@example.org', startsAt: slot.startsAt, endsAt: slot.endsAt },
  ]);
});

test('an artist offers a calendar gap to a client, and withdraws the offer', async ({
  page,
  server: { db },
}) => {
  const artist = await artistOn(page, db);
  const { id } = await newRequest(db, artist);
  await page.goto(`/artista/calendario?vista=giorno&giorno=${dayOf(2)}`);
  await tap(page, 'Proponi questo slot a Marta');
  const sheet = page.getByRole('dialog', { name: 'Proponi questo slot' });
  await expect(sheet).toContainText(/ClienteMarta R\.Progetto.*Quando.*10:00 – 13:00Durata3 ore/);
  await tap(sheet, 'Invia proposta');
  await expect(page.getByText('Slot proposto a Marta R.')).toBeVisible();
  await expect(page.getByText('Nessuna richiesta in attesa entra in questo buco.')).toBeVisible();
  const offered = and(eq(threadItems.submissionId, id), eq(threadItems.kind, 'SLOT_OFFERED'));
  expect(await db.$count(threadItems, offered)).toBe(1);
  await page.getByRole('status').getByRole('button', { name: 'Annulla' }).click();
  await expect(page.getByRole('button', { name: 'Proponi questo slot a Marta' })).toBeVisible();
  expect(await db.$count(threadItems, offered)).toBe(0);
});

test('the calendar keeps the selected day and view', async ({ page, server: { db } }) => {
  await artistOn(page, db);
  await page.goto('/artista/calendario');
  const title = page.locator('h2.vl-h2');
  const next = page.getByRole('button', { name: 'Mese successivo' });
  await choose(page, 'Mese');
  await next.press('Enter');
  const month = (await title.textContent()) ?? '';
  await page.reload();
  await expect(title).toHaveText(month);
  await next.press('Enter');
  await expect(title).not.toHaveText(month);
  const later = (await title.textContent()) ?? '';
  await page.getByRole('link', { name: 'Richieste' }).click();
  await expect(page).toHaveURL(/richieste/);
  await page.goBack();
  await expect(title).toHaveText(later);
});
