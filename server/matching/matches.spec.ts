import { randomUUID } from 'node:crypto';
import { eq } from 'drizzle-orm';
import { describe, expect, it } from 'vitest';
import type { Match, Project, ProjectFit, SuggestedArtist } from '../../contract/projects.ts';
import { cityColumns } from '../artists/derived-columns.ts';
import { DAY, isoNow } from '../base/clock.ts';
import { users } from '../database/schema/accounts.ts';
import { alertRules } from '../database/schema/alerts.ts';
import {
  artists,
  artistSettings,
  flashDesigns,
  pageSlugs,
  portfolioItems,
} from '../database/schema/artists.ts';
import { calendarEntries, workingHours, workWindows } from '../database/schema/calendar.ts';
import { submissions } from '../database/schema/projects.ts';
import { openTestApp } from '../testing.ts';
import { Browser, signUp } from '../testing/people.ts';
import { inDays, newArtist } from '../testing/submissions.ts';

const { app, db } = await openTestApp();
const guest = new Browser(app);

type Row = typeof artists.$inferInsert;
type Settings = Partial<typeof artistSettings.$inferInsert>;

async function add(displayName: string, city: string, page: Partial<Row> = {}, settings: Settings = {}) {
  const artist = await newArtist(db, settings);
  const values = { displayName, ...cityColumns(city), styleSlugs: ['fineline'], ...page };
  await db.update(artists).set(values).where(eq(artists.id, artist.id));
  return artist;
}

const milan = await add('Milano', 'Milano');
await add('Monza', 'Monza', {}, { lookingFor: ['Fineline', 'Sterno'] });
await add('Monza, mai lo sterno', 'Monza', {}, { notAccepting: ['Sterno'] });
const closed = await add('Como, chiusa', 'Como', {}, { booksOpen: false });
await add('Torino', 'Torino');
await add('Legnano, senza posizione', 'Legnano');
const guestOfMilan = await add('Bari, ospite a Milano', 'Bari');
await add('Londra', 'Londra');
await add('Milano, maori', 'Milano', { styleSlugs: ['maori'] });
await add('Milano, nascosta', 'Milano', { published: false });
await add('Milano, cara', 'Milano', {}, { priceMinCents: 90_000 });
await add('Milano, solo grandi', 'Milano', {}, { minSizeCm: 20 });
await add('Milano, solo flash', 'Milano', {}, { acceptsCustom: false });
await db.insert(workWindows).values({
  artistId: guestOfMilan.id,
  kind: 'GUEST_SPOT',
  title: 'Ospite',
  ...cityColumns('Milano'),
  startsAt: inDays(10, 10),
  endsAt: inDays(12, 20),
});

const BRIEF = { zoneSlugs: ['sterno'], styleSlugs: ['fineline'], sizeCm: 10, budgetBand: 'B300_600' };

async function project(answers: object, city: string | null = 'Milano', browser = guest): Promise<string> {
  const body = city ? { origin: { city } } : {};
  const { publicToken } = (await browser.post('/projects', body)).json<Project>();
  const saved = await browser.call('PATCH', `/projects/${publicToken}`, { ...BRIEF, ...answers });
  expect(saved.statusCode).toBe(200);
  return publicToken;
}

const matches = async (token: string, browser = guest) =>
  (await browser.get(`/projects/${token}/matches`)).json<Match[]>();
const names = (found: Match[]) => found.map(({ artist }) => artist.displayName);

it('finds artists within range who take the work, best match first', async () => {
  expect(names(await matches(await project({ radiusKm: 50 })))).toEqual([
    'Monza',
    'Milano',
    'Bari, ospite a Milano',
    'Como, chiusa',
    'Milano, maori',
  ]);
  const own = names(await matches(await project({ radiusKm: 0 })));
  expect(own.sort()).toEqual(['Bari, ospite a Milano', 'Milano', 'Milano, maori']);

  const anywhere = names(await matches(await project({ radiusKm: 1200 })));
  expect(anywhere).toEqual(expect.arrayContaining(['Torino', 'Legnano, senza posizione']));
  expect(anywhere).not.toContain('Londra');
  const withoutOrigin = names(await matches(await project({ radiusKm: 50 }, null)));
  expect(withoutOrigin.sort()).toEqual(anywhere.sort());
});

it.each([
  ['a budget', { budgetBand: 'OVER_1200' }, ['Milano, cara']],
  ['a size', { sizeCm: 25 }, ['Milano, solo grandi']],
])(
  'includes artists with a high minimum if the client gives %s that meets it',
  async (_case, answers, more) => {
    const found = names(await matches(await project({ radiusKm: 0, ...answers })));
    expect(found).toEqual(expect.arrayContaining(['Milano', ...more]));
  },
);

it('returns the city, distance, next opening, designs and alert of each artist', async () => {
  const { browser, user } = await signUp(app);
  await db.insert(alertRules).values({ userId: user.id, kind: 'ARTIST_BOOKS', target: closed.id });
  const design = { artistId: milan.id, title: 'Rosa', priceCents: 9000, sizeCm: 5 };
  await db.insert(flashDesigns).values([design, { ...design, status: 'SOLD' }]);
  const photo = { artistId: milan.id, imageUrl: '/img/rose.webp', healed: true, zoneSlug: 'sterno' };
  await db.insert(portfolioItems).values(photo);
  // Today and tomorrow are taken, so the first free time is the morning after.
  await db
    .insert(calendarEntries)
    .values({ personId: milan.userId, kind: 'BLOCK', startsAt: isoNow(), endsAt: inDays(2, 0) });

  const found = await matches(await project({ radiusKm: 50 }, 'Milano', browser), browser);
  const of = (name: string) => found.find(({ artist }) => artist.displayName === name);
  expect(of('Milano')).toMatchObject({
    city: 'Milano',
    distanceKm: 0,
    flashCount: 1,
    alertActive: false,
    reasons: [{ code: 'HEALED_PROOF' }],
    next: { kind: 'FIRST_SLOT', startsAt: inDays(2, 10) },
    artist: { id: milan.id, slug: milan.slug, booksStatus: 'OPEN' },
  });
  expect(of('Como, chiusa')).toMatchObject({
    next: null,
    alertActive: true,
    artist: { booksStatus: 'CLOSED' },
    checks: expect.arrayContaining([{ code: 'AVAILABILITY', ok: false }]),
  });
  expect(of('Bari, ospite a Milano')).toMatchObject({ city: 'Milano', distanceKm: 0 });
});

it('still finds a willing artist when hundreds of others refuse the work', async () => {
  const refuse = { booksOpen: true, notAccepting: ['Petto'] };
  const cremona = cityColumns('Cremona');
  const people = Array.from({ length: 210 }, (_, index) => ({ id: randomUUID(), slug: `rifiuta-${index}` }));
  await db
    .insert(users)
    .values(people.map(({ id, slug }) => ({ id, name: slug, email: `${slug}@example.org` })));
  await db.insert(pageSlugs).values(people.map(({ slug }) => ({ slug })));
  await db.insert(artists).values(
    people.map(({ id, slug }) => ({
      ...cremona,
      ...{ id, userId: id, slug, displayName: slug, styleSlugs: ['fineline'], published: true },
    })),
  );
  await db.insert(artistSettings).values(people.map(({ id }) => ({ artistId: id, ...refuse })));
  await add('Cremona', 'Cremona', {}, { booksOpen: false });
  expect(names(await matches(await project({ radiusKm: 0 }, 'Cremona')))).toEqual(['Cremona']);
});

describe('an artist’s next opening', () => {
  const stay = (artistId: string, city: string, flashOnly = false) => ({
    ...cityColumns(city),
    ...{ artistId, kind: 'GUEST_SPOT' as const, title: 'Ospite', flashOnly },
    startsAt: inDays(10, 0),
    endsAt: inDays(12, 23),
  });
  const withoutHours = async ({ userId }: { userId: string }) => {
    await db.delete(workingHours).where(eq(workingHours.personId, userId));
  };

  it('is the one that suits the client best, both in the results and on the artist’s page', async () => {
    const [visitor, designs, full, asks] = await Promise.all(
      ['Ospite', 'Solo flash', 'Al completo', 'Ospite, date a voce'].map((name) => add(name, 'Catania')),
    );
    const closed = await add('Chiusa, va a Napoli', 'Palermo', {}, { booksOpen: false });
    await add('Apre presto', 'Palermo', {}, { booksOpen: false, nextOpeningAt: inDays(9, 0) });
    const open = await add('Date a voce', 'Palermo');
    const away = await add('Via da domani', 'Palermo');
    await withoutHours(asks);
    await withoutHours(open);
    await db
      .insert(workWindows)
      .values([
        ...[visitor, full, asks].map(({ id }) => stay(id, 'Palermo')),
        stay(designs.id, 'Palermo', true),
        stay(closed.id, 'Napoli'),
        { ...stay(away.id, 'Napoli'), startsAt: inDays(0, 0) },
      ]);
    const booked = { kind: 'BOOKING' as const, clientName: 'Leo' };
    await db
      .insert(calendarEntries)
      .values({ ...booked, personId: full.userId, startsAt: inDays(10, 8), endsAt: inDays(12, 23) });

    const token = await project({ radiusKm: 0, timeWindow: 'WITHIN_1_MONTH' }, 'Palermo');
    const found = await matches(token);
    const told = found.map(({ artist, next, checks }) => [
      artist.displayName,
      next && [next.kind, next.city, next.startsAt],
      checks.find(({ code }) => code === 'AVAILABILITY')?.ok,
    ]);
    expect(Object.fromEntries(told.map(([name, ...rest]) => [name, rest]))).toEqual({
      Ospite: [['GUEST_SPOT', 'Palermo', inDays(10, 0)], true],
      'Ospite, date a voce': [['GUEST_SPOT', 'Palermo', inDays(10, 0)], undefined],
      'Via da domani': [['FIRST_SLOT', null, inDays(13, 10)], true],
      'Apre presto': [['BOOKS_OPENING', null, inDays(9, 0)], undefined],
      'Date a voce': [['BOOKS_OPEN', null, null], undefined],
      'Chiusa, va a Napoli': [null, false],
    });
    for (const { artist, checks } of found) {
      const fit = (await guest.get(`/projects/${token}/fit/${artist.slug}`)).json<ProjectFit>();
      expect(fit.rows).toEqual(checks);
    }
  });

  it('is found even if the session is longer than the artist’s working day', async () => {
    const short = await add('Mezze giornate', 'Trento');
    await db.update(workingHours).set({ endMin: 840 }).where(eq(workingHours.personId, short.userId));
    const [{ next }] = await matches(await project({ radiusKm: 0, sizeCm: 31, budgetBand: null }, 'Trento'));
    expect(next?.kind).toBe('FIRST_SLOT');
  });
});

it('returns how well a single artist suits the project', async () => {
  await db.update(artists).set({ lookingForText: 'Cerco fineline' }).where(eq(artists.id, milan.id));
  const token = await project({});
  const fit = (await guest.get(`/projects/${token}/fit/${milan.slug}`)).json<ProjectFit>();
  expect(fit.seekMatch).toBe(true);
  expect(fit.rows).toEqual(expect.arrayContaining([{ code: 'STYLE', ok: true }]));
  expect((await guest.get(`/projects/${token}/fit/nessuno`)).statusCode).toBe(404);
});

it('suggests more artists of the same style, but none who already have the project, declined it or are late', async () => {
  const token = await project({ radiusKm: 50 });
  const best = async (limit = 2) =>
    (await guest.get(`/me/projects/${token}/suggestions?limit=${limit}`)).json<SuggestedArtist[]>();
  const [first, second, ...more] = await best(10);
  expect(more.map(({ artist }) => artist.displayName)).not.toContain('Milano, maori');
  const artistIds = (await matches(token)).slice(0, 1).map(({ artist }) => artist.id);
  const contact = { contactName: 'Marta', contactEmail: 'marta@example.org' };
  await guest.post(`/projects/${token}/send`, { artistIds, ...contact });
  const after = await best();
  expect(after).toHaveLength(2);
  expect(after[0]).toEqual(second);
  expect(after).not.toContainEqual(first);

  await db.update(submissions).set({ state: 'DECLINED' }).where(eq(submissions.artistId, artistIds[0]));
  const copyOf = async (copied: string) =>
    (await guest.post(`/projects/${copied}/duplicate`)).json<Project>().publicToken;
  const copy = await copyOf(token);
  for (const copied of [copy, await copyOf(copy)]) {
    const found = (await matches(copied)).map(({ artist }) => artist.id);
    expect(found.length).toBeGreaterThan(1);
    expect(found).not.toContain(artistIds[0]);
  }
  // A corrected copy can go to an artist who may still respond to the original.
  const isFoundAfter = async (days: number) => {
    const open = { state: 'NEW', receivedAt: isoNow(-days * DAY) } as const;
    await db.update(submissions).set(open).where(eq(submissions.artistId, artistIds[0]));
    return (await matches(copy)).some(({ artist }) => artist.id === artistIds[0]);
  };
  expect([await isFoundAfter(1), await isFoundAfter(9)]).toEqual([true, false]);
});

it('suggests artists near the one who declined if the client has given no city, or others if there are none', async () => {
  const artist = await add('Ancona', 'Ancona');
  await add('Perugia', 'Perugia');
  const direct = { entryMode: 'DIRECT', targetArtistSlug: artist.slug };
  const { publicToken } = (await guest.post('/projects', direct)).json<Project>();
  await guest.call('PATCH', `/projects/${publicToken}`, { ...BRIEF, timeWindow: 'FLEXIBLE' });
  const contact = { contactName: 'Marta', contactEmail: 'marta@example.org' };
  expect((await guest.post(`/projects/${publicToken}/send`, contact)).statusCode).toBe(200);
  await db.update(submissions).set({ state: 'DECLINED' }).where(eq(submissions.artistId, artist.id));
  const suggested = async () =>
    (await guest.get(`/me/projects/${publicToken}/suggestions`))
      .json<SuggestedArtist[]>()
      .map(({ artist }) => artist.displayName);
  expect(await suggested()).toEqual(['Perugia']);
  await db.update(artists).set(cityColumns('Cagliari')).where(eq(artists.id, artist.id));
  expect(await suggested()).toHaveLength(3);
});
