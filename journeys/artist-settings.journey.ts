import { eq } from 'drizzle-orm';
import { fireAlerts } from '../server/areas/alerts/firing.ts';
import { HOUR, isoNow } from '../server/base/clock.ts';
import { artistSettings } from '../server/database/schema/artists.ts';
import { calendarEntries, workingHours } from '../server/database/schema/calendar.ts';
import { inDays } from '../server/testing/submissions.ts';
import { addDaysToKey, toDateKey } from '../src/app/domain/dates/day-keys.ts';
import { expect, expectNoBarriers, test } from './journey.ts';
import { artistOn, choose, tap } from './steps.ts';

const ROME = 'Europe/Rome';

test('an artist shortens the working day without losing a later appointment', async ({
  page,
  server: { db },
}) => {
  const { userId: personId } = await artistOn(page, db);
  const late = { startsAt: inDays(3, 18), endsAt: inDays(3, 20) };
  await db
    .insert(calendarEntries)
    .values({ ...late, personId, kind: 'BOOKING', clientName: 'Marta Rossi', calendarKey: personId });
  const ends = async () => {
    const rules = await db.select().from(workingHours).where(eq(workingHours.personId, personId));
    return rules.map(({ endMin }) => endMin);
  };
  const close = page.getByRole('button', { name: /^Chiusura/ });
  const outside = page.getByRole('dialog', { name: 'Restano fuori dalla giornata' });
  const closeAtSix = async () => {
    await close.click();
    await choose(page, '18:00');
  };

  await page.goto('/artista/impostazioni');
  await page.getByRole('link', { name: /^Disponibilità/ }).click();
  await expectNoBarriers(page);
  await closeAtSix();
  await expect(outside).toContainText('Con la giornata 10:00 – 18:00, un appuntamento resta fuori.');
  await expect(outside).toContainText(/Marta Rossi.*18:00 – 20:00/);
  await tap(outside, 'Lascia come era');
  await expect(close).toContainText('20:00');
  expect(await ends()).toEqual(Array(7).fill(1200));

  await closeAtSix();
  await tap(outside, 'Applica comunque');
  await expect(close).toContainText('18:00');
  await expect(page.getByText('SALVATO ✓')).toBeVisible();
  expect(await ends()).toEqual(Array(7).fill(1080));
  expect(await db.select().from(calendarEntries).where(eq(calendarEntries.personId, personId))).toMatchObject(
    [{ ...late, status: 'CONFIRMED' }],
  );

  // Changes a single day, using only the keyboard.
  await page.getByRole('button', { name: 'Mercoledì: cambia gli orari' }).press('Enter');
  const start = page.getByRole('combobox', { name: 'Mercoledì, dalle' });
  await expect(start).toBeFocused();
  await start.selectOption('12:00');
  await expectNoBarriers(page);
  await tap(page, 'Salva gli orari');
  await tap(outside, 'Applica comunque');
  await expect(page.getByRole('button', { name: 'Mercoledì: cambia gli orari' })).toHaveText('12:00 – 18:00');
});

test('an artist closes the books and sets a reopening date, and followers are notified when they open', async ({
  page,
  browser,
  mailsTo,
  server: { db },
}) => {
  const artist = await artistOn(page, db);
  const settings = async () =>
    (await db.select().from(artistSettings).where(eq(artistSettings.artistId, artist.id)))[0];
  const visitor = (await browser.newContext()).request;
  const books = async () => (await (await visitor.get(`/api/artists/${artist.slug}`)).json()).books;

  // On a large screen, all settings are on one page.
  await page.setViewportSize({ width: 1280, height: 900 });
  await page.goto('/artista/impostazioni/books');
  const group = page.getByRole('region', { name: 'Books' });
  await expect(group).toBeInViewport();
  await page.getByRole('region', { name: 'Account' }).scrollIntoViewIfNeeded();
  await expect(group).not.toBeInViewport();
  await page.getByRole('link', { name: /^Books/ }).click();
  await expect(group).toBeInViewport();
  await choose(group, 'Chiusi');
  await expect(group.getByText('SALVATO ✓')).toBeVisible();
  await group.getByRole('button', { name: /^Prossima apertura/ }).click();
  await choose(group, 'Scegli un giorno');
  const day = addDaysToKey(toDateKey(ROME, Date.now()), 20);
  const field = page.getByLabel('Giorno', { exact: true });
  await field.fill('2030-12-20');
  await field.pressSequentially('01012031', { delay: 100 });
  await expect(field).toHaveValue('2031-01-01');
  await field.fill(day);
  await tap(page, 'Salva la data');
  await expect.poll(books).toMatchObject({ status: 'SOON', nextOpeningAt: inDays(20, 0) });

  const address = 'lia.attende@example.org';
  const rule = { email: address, kind: 'ARTIST_BOOKS', artistId: artist.slug };
  expect((await visitor.post('/api/alerts', { data: rule })).ok()).toBe(true);
  // Books that were only closed for a moment don't trigger an alert.
  await db
    .update(artistSettings)
    .set({ booksClosedAt: isoNow(-HOUR) })
    .where(eq(artistSettings.artistId, artist.id));
  await choose(group, 'Aperti');
  await expect.poll(books).toMatchObject({ status: 'OPEN', nextOpeningAt: null });
  expect((await settings()).nextOpeningAt).toBeNull();
  await fireAlerts(db);
  await expect.poll(() => mailsTo(address).length, { timeout: 15_000 }).toBe(1);
});
