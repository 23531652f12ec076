import { eq } from 'drizzle-orm';
import { addMinutes } from '../server/base/clock.ts';
import { calendarEntries, consents } from '../server/database/schema/calendar.ts';
import { studioMembers, studios } from '../server/database/schema/studios.ts';
import { inDays, newArtist } from '../server/testing/submissions.ts';
import { expect, expectNoBarriers, test } from './journey.ts';
import { choose, register, tap } from './steps.ts';

const DESK = { name: 'Rita Salvini', email: 'rita.consents@example.org' };
const CLIENT = { clientName: 'Beatrice Sala', clientEmail: 'beatrice.consents@example.org' };
const POINTS = [
  'Ho letto le informazioni su rischi e guarigione.',
  'Non prendo farmaci che alterano la coagulazione.',
  'Non ho allergie note a pigmenti o lattice.',
  'Acconsento alle foto del lavoro.',
];

test('a client reads the consent form at home and signs it on paper in the studio', async ({
  page,
  server: { db },
  mailedLinks,
  browser,
}) => {
  await register(page.request, DESK);
  const { user } = await (await page.request.get('/api/auth/session')).json();
  const [studio] = await db
    .insert(studios)
    .values({ slug: 'dodici-aghi', name: 'Dodici Aghi', city: 'Milano' })
    .returning();
  const artist = await newArtist(db);
  const member = { studioId: studio.id, status: 'ACTIVE' as const };
  await db.insert(studioMembers).values([
    { ...member, ...DESK, userId: user.id, role: 'RECEPTION' },
    { ...member, name: 'Nina', email: 'nina.consents@example.org', userId: artist.userId, role: 'ARTIST' },
  ]);
  const startsAt = inDays(0, 15);
  const [{ id }] = await db
    .insert(calendarEntries)
    .values({
      ...CLIENT,
      personId: artist.userId,
      studioId: studio.id,
      kind: 'BOOKING',
      startsAt,
      endsAt: addMinutes(startsAt, 120),
    })
    .returning();
  const stored = async () => (await db.select().from(consents).where(eq(consents.entryId, id)))[0];

  await page.goto(`/studio/${studio.id}/consensi`);
  const card = page.getByRole('list', { name: 'Consensi' }).getByRole('listitem');
  await expect(card).toContainText('QUESTIONARIO NON COMPILATO');
  await expect(card).toContainText('oggi 15:00');
  await expectNoBarriers(page);
  await tap(card, 'Manda il questionario');
  await expect(card).toContainText('INVIATO · DA STAMPARE');

  await test.step('the client ticks every point, and nothing is sent or stored', async () => {
    await expect.poll(() => mailedLinks(CLIENT.clientEmail), { timeout: 15_000 }).toHaveLength(1);
    const [link] = mailedLinks(CLIENT.clientEmail);
    const context = await browser.newContext();
    const client = await context.newPage();
    await client.goto(link);
    await expect(client.getByText('DODICI AGHI · CON NINA FERRI')).toBeVisible();
    await expectNoBarriers(client);
    const before = await stored();
    const calls: string[] = [];
    client.on('request', (request) => void (request.url().includes('/api/') && calls.push(request.url())));
    for (const name of POINTS) await client.getByRole('checkbox', { name }).click();
    await expect(client.getByRole('status')).toHaveText(
      'Tutto spuntato. Porta un documento: il modulo lo firmi in studio.',
    );
    expect([calls, await stored()]).toEqual([[], before]);
    await context.close();
  });

  await test.step('the desk prints the form for a minor, on a single page', async () => {
    await tap(card, 'Stampa il modulo');
    const sheet = page.getByRole('dialog', { name: 'Questionario di consenso' });
    await sheet.getByRole('switch', { name: 'Cliente minorenne' }).click();
    await expectNoBarriers(page);
    await expect.poll(async () => (await stored()).isMinor).toBe(true);
    const opened = page.waitForEvent('popup');
    await tap(sheet, 'Stampa il modulo');
    const tab = await opened;
    await expect(tab.getByText('Firma di chi esercita la responsabilità genitoriale')).toBeVisible();

    // The first tab is blocked by its print dialog.
    const form = await page.context().newPage();
    await form.goto(tab.url().replace('?autoprint=1', ''));
    await form.emulateMedia({ media: 'print' });
    const paper = await form.pdf({ preferCSSPageSize: true });
    expect(paper.toString('latin1').match(/\/Type \/Page\b/g)).toHaveLength(1);
    const isCut = await form.locator('main').evaluate((main) => main.scrollHeight > main.clientHeight);
    expect(isCut).toBe(false);
    await Promise.all([form.close(), tab.close()]);
  });

  await expect(card).toContainText('STAMPATO · DA FIRMARE');
  await page.reload();
  await expect(card).toContainText('STAMPATO · DA FIRMARE');
  await tap(card, 'Segna come firmato');
  await expect(card).toContainText('FIRMATO IN STUDIO');
  await choose(page, 'Da stampare');
  await expect(page.getByText('Tutto firmato.')).toBeVisible();
  await choose(page, 'Archivio');
  await expect(card).toContainText('Beatrice Sala');
});
