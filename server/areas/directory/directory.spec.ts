import { and, eq } from 'drizzle-orm';
import { beforeAll, describe, expect, it } from 'vitest';
import type {
  ClaimedArtist,
  DirectoryCityList,
  DirectoryResult,
  PublicStudio,
} from '../../../contract/directory.ts';
import { cityColumns, searchText } from '../../artists/derived-columns.ts';
import { DAY, HOUR, isoNow } from '../../base/clock.ts';
import { users } from '../../database/schema/accounts.ts';
import {
  artists,
  artistSettings,
  flashDesigns,
  pageSlugs,
  portfolioItems,
  profileClaims,
  unclaimedProfiles,
  waitlistEntries,
} from '../../database/schema/artists.ts';
import { unavailablePeriods, workingHours, workWindows } from '../../database/schema/calendar.ts';
import { stations, studioGuests, studioMembers, studios } from '../../database/schema/studios.ts';
import { openTestApp } from '../../testing.ts';
import { Browser, signUp } from '../../testing/people.ts';
import { newStudio } from '../../testing/studios.ts';
import { newArtist } from '../../testing/submissions.ts';
import { refreshNextDates, sortingDate } from './next-dates.ts';

const { app, db } = await openTestApp();
const guest = new Browser(app);

const read = async <T>(path: string) => {
  const answer = await guest.get(path);
  expect([path, answer.statusCode]).toEqual([path, 200]);
  return answer.json<T>();
};

interface Page {
  readonly name: string;
  readonly city?: string;
  readonly studioName?: string;
}

/** Creates an artist with a published page. */
async function openPage(
  { name, city, studioName }: Page,
  settings: Partial<typeof artistSettings.$inferInsert> = {},
  more: Partial<typeof artists.$inferInsert> = {},
) {
  const artist = await newArtist(db, settings);
  await db
    .update(artists)
    .set({
      displayName: name,
      studioName,
      ...cityColumns(city),
      searchText: searchText(city ?? null, name, studioName),
      ...more,
    })
    .where(eq(artists.id, artist.id));
  return artist;
}

async function makeUnclaimed(slug: string, more: Partial<typeof unclaimedProfiles.$inferInsert> = {}) {
  await db.insert(pageSlugs).values({ slug }).onConflictDoNothing();
  const page = { slug, displayName: 'Ada Remoldini', whereText: 'Lecce, in centro', ...cityColumns('Lecce') };
  await db
    .insert(unclaimedProfiles)
    .values({ ...page, searchText: searchText('Lecce', 'Ada Remoldini'), ...more });
}

describe('the directory', () => {
  const names = async (query: string) =>
    (await read<DirectoryResult>(`/artists?${query}`)).items.map(({ displayName }) => displayName);

  beforeAll(async () => {
    const soon = { booksOpen: false, nextOpeningAt: isoNow(9 * DAY) };
    await openPage({ name: 'Chiusa', city: 'Roma' }, { booksOpen: false });
    const guestOnly = await openPage({ name: 'Ospite', city: 'Roma' }, { booksOpen: false });
    await openPage({ name: 'Presto', city: 'Bologna', studioName: 'L’Edera' }, soon);
    await openPage(
      { name: 'Élia Fò', city: 'Milano', studioName: '100% Ago' },
      {},
      { secondaryStyleSlugs: ['dotwork'] },
    );
    const away = await openPage(
      { name: 'Tra un mese', city: 'Quarto Oggiaro' },
      {},
      { styleSlugs: ['dotwork'] },
    );
    await db.insert(workWindows).values({
      artistId: guestOnly.id,
      kind: 'GUEST_SPOT',
      title: 'Da Ago',
      ...cityColumns('Milano'),
      startsAt: isoNow(14 * DAY),
      endsAt: isoNow(16 * DAY),
    });
    const [startsOn, endsOn] = [isoNow(-DAY), isoNow(30 * DAY)].map((time) => time.slice(0, 10));
    await db.insert(unavailablePeriods).values({ personId: away.userId, startsOn, endsOn });
    const withoutHours = await openPage({ name: 'Date a voce', city: 'Bologna' });
    await db.delete(workingHours).where(eq(workingHours.personId, withoutHours.userId));
    await openPage({ name: 'Nascosta', city: 'Milano' }, {}, { published: false });
    await makeUnclaimed('ada', { styleSlugs: ['dotwork'] });
    await makeUnclaimed('tolta', { hiddenAt: isoNow() });
  });

  const ALL = ['Élia Fò', 'Presto', 'Ospite', 'Tra un mese', 'Date a voce', 'Chiusa', 'Ada Remoldini'];

  it.each([
    ['all artists, sorted by their next free date', '', ALL],
    ['one page of results at a time', 'pageSize=2&page=3', ALL.slice(4, 6)],
    ['artists with an account', 'availability=on_platform', ALL.slice(0, 6)],
    ['artists with open books', 'availability=books_open', ['Élia Fò', 'Tra un mese', 'Date a voce']],
    [
      'artists with a style as their main or secondary one',
      'style=dotwork',
      ['Élia Fò', 'Tra un mese', 'Ada Remoldini'],
    ],
    ['artists in a city that is named in another language', 'city=milan', ['Élia Fò']],
    ['artists by typing their city in another language', 'q=rome', ['Ospite', 'Chiusa']],
    ['words in any order, without accents', 'q=AGO%20elia', ['Élia Fò']],
    ['a name with a straight or curly apostrophe', "q=l'edera", ['Presto']],
    ['a literal per cent sign', 'q=0%25', ['Élia Fò']],
    ['no artists for an underscore', 'q=_', []],
    [
      'the nearest artists first, and unknown places last',
      'sort=near&lat=41.9&lng=12.5&availability=on_platform',
      ['Ospite', 'Chiusa', 'Presto', 'Date a voce', 'Élia Fò', 'Tra un mese'],
    ],
    [
      'only artists nearby',
      'sort=near&lat=41.9&lng=12.5&withinKm=100&availability=on_platform',
      ['Ospite', 'Chiusa'],
    ],
    ['no artists near an unknown place', 'withinKm=100', []],
  ])('finds %s', async (_case, query, found) => {
    expect(await names(query)).toEqual(found);
    await refreshNextDates(db);
    expect(await names(query)).toEqual(found);
  });

  it('counts all matches, and returns unclaimed pages without books or availability', async () => {
    const { items, ...counts } = await read<DirectoryResult>('/artists?pageSize=6');
    const found = { total: 7, claimedCount: 6, bookableCount: 3, unclaimedCount: 1 };
    expect(counts).toEqual({ page: 1, hasMore: true, ...found });
    expect(items[0]).toMatchObject({
      city: 'Milano',
      studioName: '100% Ago',
      styles: [{ slug: 'dotwork' }],
      booksStatus: 'OPEN',
      next: { kind: 'FIRST_SLOT', startsAt: expect.any(String) },
    });
    const { items: others } = await read<DirectoryResult>('/artists?pageSize=6&page=2');
    expect(others).toMatchObject([
      { claimed: false, where: 'Lecce, in centro', booksStatus: null, next: null },
    ]);
    const ofStyle = { total: 3, claimedCount: 2, bookableCount: 2, unclaimedCount: 1 };
    expect(await read<DirectoryResult>('/artists?style=dotwork')).toMatchObject(ofStyle);
    expect((await guest.get('/artists?style=cubismo')).statusCode).toBe(400);
  });

  it('doesn’t list artists first if their books only open later today', () => {
    const [today, tomorrow] = [-HOUR, DAY].map((time) => {
      const from = isoNow(time);
      const hint = { kind: 'BOOKS_OPENING' as const, startsAt: from, endsAt: null, city: null };
      return Date.parse(sortingDate({ hint, from, isFree: false }) ?? '');
    });
    expect(today).toBeGreaterThan(tomorrow);
  });

  it('lists cities by number of artists or by distance', async () => {
    const cities = async (query: string) => (await read<DirectoryCityList>(`/artists/cities?${query}`)).items;
    expect((await cities('sort=count')).map(({ city, count }) => [city, count])).toEqual([
      ['Bologna', 2],
      ['Roma', 2],
      ['Lecce', 1],
      ['Milano', 1],
      ['Quarto Oggiaro', 1],
    ]);
    const near = await cities('sort=near&lat=45.46&lng=9.19');
    expect(near.map(({ slug, km }) => [slug, km === null])).toEqual([
      ['milano', false],
      ['bologna', false],
      ['roma', false],
      ['lecce', false],
      ['quarto-oggiaro', true],
    ]);
  });
});

describe('an artist’s page', () => {
  it('shows only what the artist has made public', async () => {
    const artist = await openPage(
      { name: 'Irene', city: 'Milano', studioName: 'Ago' },
      { booksUntil: isoNow(20 * DAY) },
      {
        instagram: 'irene.ink',
        website: 'irene.example',
        publicEmail: 'hidden@example.org',
        coverUrl: '/media/a.webp',
        logoUrl: '/img/rose.webp',
      },
    );
    const facts = { artistId: artist.id, styleSlug: 'dotwork', zoneSlug: 'sterno' };
    const images = [2, 1].map((position) => ({ imageUrl: `/img/${position}.webp`, position }));
    await db.insert(portfolioItems).values(images.map((item) => ({ ...item, ...facts })));
    const design = { artistId: artist.id, title: 'Falena', priceCents: 9000, sizeCm: 8 };
    await db.insert(flashDesigns).values([design, { ...design, title: 'Venduta', status: 'SOLD' }]);
    const past = { startsAt: isoNow(-9 * DAY), endsAt: isoNow(-8 * DAY) };
    const coming = { startsAt: isoNow(9 * DAY), endsAt: isoNow(11 * DAY) };
    const spot = { artistId: artist.id, kind: 'GUEST_SPOT', city: 'Roma' } as const;
    await db.insert(workWindows).values([
      { ...spot, ...past, title: 'Passato' },
      { ...spot, ...coming, title: 'Da Filo' },
    ]);

    const answer = await guest.get(`/artists/${artist.slug}`);
    expect(answer.headers['cache-control']).toBe('public, max-age=0, must-revalidate');
    const page = answer.json<ClaimedArtist>();
    expect(page).toMatchObject({
      claimed: true,
      id: artist.id,
      photoUrl: '/img/rose.webp',
      publicEmail: null,
      coverUrls: [expect.stringMatching(/^http.*\/api\/media\/a\.webp$/)],
      books: { status: 'OPEN', agendaFullUntil: null, guestOnly: false },
      portfolio: [
        { imageUrl: '/img/1.webp', style: { slug: 'dotwork' }, zone: { slug: 'sterno' } },
        { imageUrl: '/img/2.webp' },
      ],
      socials: [{ label: '@irene.ink' }, { url: 'https://irene.example/', label: 'irene.example' }],
      flashAvailable: [{ title: 'Falena', requestable: true }],
      tour: [
        { kind: 'BASE', city: 'Milano', venue: 'Ago', weekdays: [1, 2, 3, 4, 5, 6, 7] },
        { kind: 'GUEST_SPOT', title: 'Da Filo' },
      ],
    });
    expect(answer.body).not.toContain('hidden@example.org');

    await db
      .update(artistSettings)
      .set({ acceptsFlash: false, booksOpen: false })
      .where(eq(artistSettings.artistId, artist.id));
    const closed = await read<ClaimedArtist>(`/artists/${artist.slug}`);
    expect([closed.flashAvailable, closed.flashRequestable, closed.books]).toMatchObject([
      [],
      false,
      { status: 'CLOSED', until: null, guestOnly: true },
    ]);
    await db.update(artists).set({ published: false }).where(eq(artists.id, artist.id));
    expect((await guest.get(`/artists/${artist.slug}`)).statusCode).toBe(404);
  });

  it('shows the studio’s city if it differs from the artist’s, as does the directory', async () => {
    const name = 'Bottega Nera';
    const artist = await openPage({ name: 'Tina', city: 'Torino', studioName: name });
    const [{ userId }] = await db.select().from(artists).where(eq(artists.id, artist.id));
    const studio = await newStudio(db, { name, city: 'Milano', citySlug: 'milano' });
    const earlier = await newStudio(db, { city: 'Torino', citySlug: 'torino' });
    for (const { id: studioId } of [earlier, studio]) {
      const member = { studioId, userId, name: 'Tina', email: 'tina@example.org', joinedAt: isoNow() };
      await db.insert(studioMembers).values({ ...member, role: 'ARTIST', status: 'ACTIVE' });
    }
    await db.update(artists).set({ studioId: studio.id }).where(eq(artists.id, artist.id));

    const page = await read<ClaimedArtist>(`/artists/${artist.slug}`);
    expect(page).toMatchObject({
      city: 'Torino',
      studio: { name, city: 'Milano' },
      tour: [{ kind: 'BASE', city: 'Milano', venue: name }],
    });
    const { items } = await read<DirectoryResult>('/artists?q=Tina');
    expect(items).toMatchObject([{ city: 'Torino', studioName: 'Bottega Nera, Milano' }]);
  });

  it('created by staff stays public until the artist publishes their own', async () => {
    await makeUnclaimed('fausto', { instagram: 'fausto.ink' });
    const { browser } = await signUp(app);
    const claim = (email: string, instagram = 'fausto.ink', who = browser) =>
      who.post('/artists/fausto/claim', { instagram, email });
    expect((await claim('Fausto@Example.org')).statusCode).toBe(204);
    expect((await claim('fausto@example.org', 'fausto')).statusCode).toBe(204);
    const { browser: stranger } = await signUp(app);
    // The response doesn't reveal that somebody else has already claimed the page with this email address.
    for (const who of [stranger, guest]) {
      expect((await claim('fausto@example.org', 'ladro', who)).statusCode).toBe(204);
    }
    expect((await claim('nessuno')).json().code).toBe('EMAIL_INVALID');
    expect(await db.select().from(profileClaims)).toMatchObject([
      { unclaimedSlug: 'fausto', email: 'fausto@example.org', instagram: 'fausto', status: 'PENDING' },
    ]);
    const { browser: himself, user } = await signUp(app, { email: 'fausto@example.org' });
    await db.update(users).set({ emailProvenAt: isoNow() }).where(eq(users.id, user.id));
    await claim('fausto@example.org', 'fausto.vero', himself);
    const taken = { instagram: 'fausto.vero', userId: user.id, name: user.name };
    expect(await db.select().from(profileClaims)).toMatchObject([taken]);

    const owner = await openPage({ name: 'Fausto' }, {}, { published: false });
    await db.update(artists).set({ slug: 'fausto' }).where(eq(artists.id, owner.id));
    await db
      .update(unclaimedProfiles)
      .set({ artistId: owner.id })
      .where(eq(unclaimedProfiles.slug, 'fausto'));
    expect((await claim('altro@example.org')).json().code).toBe('PAGE_CLAIMED');
    expect(await read('/artists/fausto')).toMatchObject({ claimed: false, instagram: 'fausto.ink' });
    const publish = { published: true, firstPublishedAt: isoNow() };
    await db.update(artists).set(publish).where(eq(artists.id, owner.id));
    expect(await read('/artists/fausto')).toMatchObject({ claimed: true, id: owner.id });
    await db.update(artists).set({ published: false }).where(eq(artists.id, owner.id));
    expect((await guest.get('/artists/fausto')).statusCode).toBe(404);
  });

  it('adds visitors to its waiting list, and lets each of them change only their own entry', async () => {
    const artist = await newArtist(db);
    const { browser, user } = await signUp(app);
    const join = (who: Browser, body: object) =>
      who.post(`/waitlist/${artist.slug}`, { name: 'Marta', email: 'Marta@example.org', ...body });
    const listed = () =>
      db
        .select()
        .from(waitlistEntries)
        .where(eq(waitlistEntries.artistId, artist.id))
        .orderBy(waitlistEntries.createdAt);
    const german = new Browser(app, { 'accept-language': 'de' });
    expect((await join(german, { neededHours: 3 })).statusCode).toBe(204);
    await join(browser, { email: user.email });
    await join(browser, { email: 'sister@example.org' });
    const before = await listed();
    expect(before).toMatchObject([
      { email: 'marta@example.org', locale: 'de', neededHours: 3, userId: null },
      { email: user.email, userId: user.id },
      { email: 'sister@example.org', userId: null },
    ]);
    const change = { name: 'Marta R.', noticeHours: 48 };
    for (const who of [guest, browser]) expect((await join(who, change)).statusCode).toBe(204);
    await join(guest, { ...change, email: user.email });
    expect(await listed()).toEqual(before);

    await join(browser, { ...change, email: user.email });
    const { browser: marta, user: owner } = await signUp(app, { email: 'marta@example.org' });
    await join(marta, change);
    expect(await listed()).toMatchObject([before[0], { ...before[1], ...change }, before[2]]);
    await db.update(users).set({ emailProvenAt: isoNow() }).where(eq(users.id, owner.id));
    await join(marta, change);
    expect((await listed())[0]).toMatchObject({ ...change, userId: owner.id });
    expect((await guest.post('/waitlist/nessuno', { name: 'A', email: 'a@example.org' })).statusCode).toBe(
      404,
    );
  });
});

it('a studio’s page lists its artists and guests, and links only published pages', async () => {
  const [{ id: studioId }] = await db
    .insert(studios)
    .values({ slug: 'ago', name: 'Àncora', city: 'Milano', published: true })
    .returning();
  const [owner, hidden, visitor] = [
    await openPage({ name: 'Olga' }),
    await openPage({ name: 'Ugo' }, {}, { published: false }),
    await openPage({ name: 'Luka', city: 'Trieste' }),
  ];
  const [{ id: deskId }] = await db
    .insert(users)
    .values({ name: 'Desk', email: 'desk@example.org' })
    .returning();
  const join = (userId: string, role: typeof studioMembers.$inferInsert.role, joinedAt: number) => ({
    studioId,
    userId,
    role,
    email: `${role}@example.org`,
    name: role,
    status: 'ACTIVE' as const,
    joinedAt: isoNow(joinedAt),
  });
  const members = await db
    .insert(studioMembers)
    .values([
      join(owner.userId, 'OWNER', -9 * DAY),
      join(hidden.userId, 'ARTIST', -8 * DAY),
      join(deskId, 'RECEPTION', -7 * DAY),
      join(visitor.userId, 'GUEST', -6 * DAY),
    ])
    .returning();
  const stay = { studioId, name: 'Luka C.', memberId: members[3].id };
  await db.insert(studioGuests).values([
    { ...stay, startsAt: isoNow(-HOUR), endsAt: isoNow(DAY) },
    { ...stay, startsAt: isoNow(-9 * DAY), endsAt: isoNow(-8 * DAY) },
    { studioId, name: 'Ada', city: 'Lecce', startsAt: isoNow(DAY), endsAt: isoNow(2 * DAY) },
  ]);
  await db.insert(stations).values({ studioId, name: 'Vetrina', position: 0 });

  const page = await read<PublicStudio>('/studios/p/ago');
  expect(page).toMatchObject({
    team: [
      { artistSlug: owner.slug, name: 'Olga', booksStatus: 'OPEN' },
      { artistSlug: null, name: 'ARTIST', photoUrl: null, booksStatus: null },
    ],
    guests: [
      { artistSlug: visitor.slug, name: 'Luka', city: 'Trieste', state: 'IN_PROGRESS' },
      { artistSlug: null, name: 'Ada', city: 'Lecce', state: 'UPCOMING' },
    ],
    stationsCount: null,
  });
  expect([page.team.length, page.guests.length]).toEqual([2, 2]);
  // A stay that only the studio has entered also appears on the artist's page.
  expect((await read<ClaimedArtist>(`/artists/${visitor.slug}`)).tour).toMatchObject([
    { kind: 'BASE' },
    { kind: 'GUEST_SPOT', city: 'Milano', venue: 'Àncora' },
  ]);
  // Members are found by their studio's name, and their pages show the studio, even if they never typed it.
  const found = await read<DirectoryResult>('/artists?q=ancora');
  expect([found.total, found.items.map(({ displayName }) => displayName)]).toEqual([1, ['Olga']]);
  expect((await read<ClaimedArtist>(`/artists/${owner.slug}`)).tour).toMatchObject([{ venue: 'Àncora' }]);

  await db.update(studios).set({ stationsEnabled: true }).where(eq(studios.id, studioId));
  expect((await read<PublicStudio>('/studios/p/ago')).stationsCount).toBe(1);
  await db
    .update(studios)
    .set({ closedAt: isoNow() })
    .where(and(eq(studios.id, studioId)));
  expect((await guest.get('/studios/p/ago')).statusCode).toBe(404);
});
