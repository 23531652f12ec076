import { and, eq } from 'drizzle-orm';
import { describe, expect, it } from 'vitest';
import type { Convention, GuestSpot, GuestSpotCity, WalkIn } from '../../../contract/discovery.ts';
import { cityColumns } from '../../artists/derived-columns.ts';
import { DAY, HOUR, isoNow, SECOND } from '../../base/clock.ts';
import { outbox, users } from '../../database/schema/accounts.ts';
import { artists, conventions } from '../../database/schema/artists.ts';
import { calendarEntries, openSlotClaims, openSlots, workWindows } from '../../database/schema/calendar.ts';
import { studioGuests, studioMembers, studios } from '../../database/schema/studios.ts';
import { openTestApp } from '../../testing.ts';
import { Browser, signUp } from '../../testing/people.ts';
import { newStudio } from '../../testing/studios.ts';
import { inDays, newArtist } from '../../testing/submissions.ts';

const { app, db } = await openTestApp();
const guest = new Browser(app);

async function artistIn(city: string, profile: Partial<typeof artists.$inferInsert> = {}) {
  const artist = await newArtist(db);
  await db
    .update(artists)
    .set({ ...cityColumns(city), ...profile })
    .where(eq(artists.id, artist.id));
  return artist;
}

const read = async <T>(path: string, who = guest) => (await who.get(path)).json<T>();

describe('the walk-in board', async () => {
  const home = await artistIn('Milano', { studioName: 'Ago Nero' });
  const traveller = await artistIn('Palermo', { studioName: 'Casa' });
  const [fair, stay] = await db
    .insert(workWindows)
    .values([
      {
        artistId: traveller.id,
        kind: 'CONVENTION',
        title: 'Fiera del segno',
        ...cityColumns('Monza'),
        startsAt: isoNow(-HOUR),
        endsAt: isoNow(DAY + HOUR),
        walkIns: true,
      },
      {
        artistId: traveller.id,
        kind: 'GUEST_SPOT',
        title: 'Ospite',
        venue: 'Bottega',
        ...cityColumns('Milano'),
        startsAt: inDays(4, 8),
        endsAt: inDays(5, 20),
      },
    ])
    .returning();
  const slot = (artistId: string, startsAt: string, more: Partial<typeof openSlots.$inferInsert> = {}) => ({
    artistId,
    startsAt,
    endsAt: isoNow(Date.parse(startsAt) - Date.now() + 2 * HOUR),
    ...more,
  });
  const [day, atHome, away, , given, far] = await db
    .insert(openSlots)
    .values([
      slot(traveller.id, isoNow(-HOUR), { kind: 'HOURS', windowId: fair.id }),
      slot(home.id, inDays(2, 15), { note: 'Solo linee' }),
      slot(traveller.id, inDays(4, 10)),
      slot(home.id, isoNow(-HOUR)),
      slot(home.id, inDays(3, 15), { status: 'FILLED' }),
      slot(home.id, inDays(9, 15)),
      // A duplicate of the first entry, for the same day.
      slot(traveller.id, isoNow(-HOUR + SECOND), { kind: 'HOURS', windowId: fair.id }),
    ])
    .returning();

  it('lists slots of the next few days near the client, in the city where the artist works that day', async () => {
    expect(await read<WalkIn[]>('/walk-ins?from=Milano')).toMatchObject([
      {
        id: day.id,
        kind: 'HOURS',
        openNow: true,
        venue: 'Fiera del segno',
        city: 'Monza',
        durationMin: null,
      },
      {
        id: atHome.id,
        kind: 'SLOT',
        studioName: 'Ago Nero',
        note: 'Solo linee',
        distanceKm: 0,
        durationMin: 120,
        opensAtMin: null,
      },
      { id: away.id, venue: stay.venue, studioName: null, city: 'Milano' },
    ]);
    const ids = async (query: string) => (await read<WalkIn[]>(`/walk-ins?${query}`)).map(({ id }) => id);
    expect(await ids('from=Palermo')).toEqual([]);
    expect(await ids('from=Milano&days=1')).toEqual([day.id]);
    expect(await ids('')).toHaveLength(3);
    expect(await ids(`from=Palermo&place=${far.id}`)).toEqual([far.id]);
    expect(await ids(`from=Palermo&place=${given.id}`)).toEqual([]);
    expect(await read('/walk-ins/count?from=Milano')).toEqual({ today: 1 });
    expect(await read('/walk-ins/count?from=Palermo')).toEqual({ today: 0 });
  });

  it('accepts one claim per email address until the slot is filled', async () => {
    const { browser } = await signUp(app);
    const claim = (who: Browser, id: string, email: string, note?: string) =>
      who.post(`/walk-ins/${id}/claim`, { name: 'Anna', email, note });
    expect((await claim(browser, atHome.id, 'anna@example.org')).json()).toEqual({ queued: false });
    expect((await claim(guest, atHome.id, 'Bea@Example.org')).json()).toEqual({ queued: true });
    expect((await claim(browser, atHome.id, 'anna@example.org', 'Una rosa')).json()).toEqual({
      queued: true,
    });
    const { browser: stranger } = await signUp(app);
    for (const who of [stranger, guest]) await claim(who, atHome.id, 'bea@example.org', 'Non vengo più');
    const claims = await db.select().from(openSlotClaims).where(eq(openSlotClaims.openSlotId, atHome.id));
    expect(claims.map(({ email, note }) => [email, note]).sort()).toEqual([
      ['anna@example.org', 'Una rosa'],
      ['bea@example.org', null],
    ]);
    const { browser: anna, user } = await signUp(app, { email: 'anna@example.org' });
    await db.update(users).set({ emailProvenAt: isoNow() }).where(eq(users.id, user.id));
    const mine = async (who: Browser) =>
      (await read<WalkIn[]>('/walk-ins?from=Milano', who)).find(({ id }) => id === atHome.id)?.claimedByMe;
    expect([await mine(browser), await mine(guest), await mine(stranger)]).toEqual([true, false, false]);
    // The owner of a verified email address takes over a claim that somebody else made with it.
    await claim(anna, atHome.id, 'anna@example.org', 'Il mio numero: 333 555');
    expect([await mine(browser), await mine(anna)]).toEqual([false, true]);

    await db.update(openSlots).set({ status: 'FILLED' }).where(eq(openSlots.id, atHome.id));
    expect((await claim(guest, atHome.id, 'carla@example.org')).json()).toMatchObject({
      code: 'PLACE_TAKEN',
    });
    expect((await claim(guest, away.id, 'nessuno')).json()).toMatchObject({ code: 'EMAIL_INVALID' });
  });

  it('emails the artist every claim for a walk-in day, with the client’s email address for the reply', async () => {
    const ask = (note: string) =>
      guest.post(`/walk-ins/${day.id}/claim`, { name: 'Anna', email: 'anna@example.org', note });
    await ask('Una rosa');
    await ask('Una rosa');
    const mails = await db.select().from(outbox).where(eq(outbox.template, 'walk-in-claim'));
    expect(mails.filter(({ channel }) => channel === 'MAIL')).toMatchObject([
      { userId: traveller.userId, replyTo: 'anna@example.org', data: { note: 'Una rosa' } },
    ]);
  });

  it('emails the artist every claim for a freed session, so that they can choose a client', async () => {
    const { browser } = await signUp(app);
    const ask = (who: Browser, email: string, note?: string) =>
      who.post(`/walk-ins/${far.id}/claim`, { name: 'Anna', email, note });
    for (const note of [undefined, undefined, 'Una rosa']) await ask(browser, 'anna@example.org', note);
    for (const note of [undefined, 'Non vengo più']) await ask(guest, 'bea@example.org', note);
    const mails = await db
      .select()
      .from(outbox)
      .where(and(eq(outbox.template, 'slot-claim'), eq(outbox.userId, home.userId)))
      .orderBy(outbox.createdAt);
    const sent = mails.filter(({ channel, data }) => channel === 'MAIL' && data['slotId'] === far.id);
    expect(sent.map(({ data }) => data['note'])).toEqual([null, 'Una rosa', null]);
  });

  it('uses the studio’s city if it differs from the artist’s', async () => {
    const studio = await newStudio(db, { name: 'Ago Nero', city: 'Torino', citySlug: 'torino' });
    const [{ userId }] = await db.select().from(artists).where(eq(artists.id, home.id));
    const member = { studioId: studio.id, userId, name: 'Nina', email: 'nina@example.org' };
    await db.insert(studioMembers).values({ ...member, role: 'ARTIST', status: 'ACTIVE' });
    // The city is the same whether or not the artist's page names the studio.
    for (const studioId of [null, studio.id]) {
      await db.update(artists).set({ studioId }).where(eq(artists.id, home.id));
      expect(await read('/walk-ins?from=Torino&days=10')).toMatchObject([
        { id: far.id, studioName: 'Ago Nero', city: 'Torino', distanceKm: 0 },
      ]);
    }
  });
});

describe('guest spots', async () => {
  const artist = await artistIn('Torino', { styleSlugs: ['fineline'], secondaryStyleSlugs: ['dotwork'] });
  const [studio] = await db
    .insert(studios)
    .values({ slug: 'ago', name: 'Ago', ...cityColumns('Bologna'), city: 'Bologna', published: true })
    .returning();
  const member = { studioId: studio.id, name: 'Nina', email: 'nina@example.org', userId: artist.userId };
  const [{ id: memberId }] = await db
    .insert(studioMembers)
    .values({ ...member, role: 'GUEST', status: 'ACTIVE', joinedAt: isoNow() })
    .returning();
  const stay = { artistId: artist.id, kind: 'GUEST_SPOT' as const, title: 'Ospite' };
  await db.insert(workWindows).values([
    { ...stay, ...cityColumns('Bologna'), startsAt: inDays(20, 9), endsAt: inDays(22, 20) },
    { ...stay, ...cityColumns('Roma'), startsAt: inDays(30, 9), endsAt: inDays(32, 20) },
    { ...stay, ...cityColumns('Roma'), startsAt: inDays(-9, 9), endsAt: inDays(-7, 20) },
    { ...stay, ...cityColumns('Roma'), dateLabel: 'in primavera' },
  ]);
  const dates = { startsAt: inDays(20, 0), endsAt: inDays(22, 23) };
  await db
    .insert(studioGuests)
    .values({ studioId: studio.id, memberId, name: 'Nina', slotsTotal: 3, ...dates });
  await db.insert(calendarEntries).values({
    personId: artist.userId,
    kind: 'BOOKING',
    studioId: studio.id,
    startsAt: inDays(21, 10),
    endsAt: inDays(21, 13),
  });
  await db
    .insert(openSlots)
    .values({ artistId: artist.id, startsAt: inDays(31, 10), endsAt: inDays(31, 12) });
  const here = await artistIn('Lecce');
  await db.insert(workWindows).values({
    ...{ ...stay, artistId: here.id, ...cityColumns('Lecce') },
    ...{ startsAt: inDays(-1, 9), endsAt: inDays(2, 20) },
  });
  await db.insert(openSlots).values({ artistId: here.id, startsAt: inDays(-1, 10), endsAt: inDays(-1, 12) });
  const board = async (query = '') =>
    (await read<GuestSpot[]>(`/guest-spots?${query}`)).filter(({ artist: { slug } }) => slug === artist.slug);

  it('are listed once, with the number of free slots, and only those near the viewer if there are any', async () => {
    expect(await board('from=Palermo')).toHaveLength(2);
    expect([...(await board('from=Bologna')), ...(await board('city=Roma'))]).toMatchObject([
      { venue: 'Ago', city: 'Bologna', distanceKm: 0, slotsFree: 2, artist: { city: 'Torino' }, ...dates },
      { venue: null, city: 'Roma', slotsFree: 1, waitlistOpen: true, startsAt: inDays(30, 9) },
    ]);
  });

  it('aren’t shown as full when an unclaimed slot has passed, nor as a journey within the artist’s own city', async () => {
    const stays = await read<GuestSpot[]>('/guest-spots?city=Lecce');
    expect(stays).toMatchObject([{ slotsFree: null, artist: { city: null } }]);
  });

  it('aren’t shown as full when the only offered slot is filled', async () => {
    const place = and(eq(openSlots.artistId, artist.id), eq(openSlots.startsAt, inDays(31, 10)));
    await db.update(openSlots).set({ status: 'FILLED' }).where(place);
    expect(await board('city=Roma')).toMatchObject([{ slotsFree: null }]);
  });

  it('aren’t shown as full while the artist has an open slot, even if the studio’s quota is used up', async () => {
    await db.update(studioGuests).set({ slotsTotal: 1 }).where(eq(studioGuests.memberId, memberId));
    expect(await board('city=Bologna')).toMatchObject([{ slotsFree: 0 }]);
    const place = { startsAt: inDays(21, 15), endsAt: inDays(21, 17) };
    await db.insert(openSlots).values({ artistId: artist.id, ...place });
    expect(await board('city=Bologna')).toMatchObject([{ slotsFree: 1 }]);
  });

  it.each([
    ['city=roma', ['Roma']],
    ['style=fineline', ['Bologna', 'Roma']],
    ['style=dotwork', ['Bologna', 'Roma']],
    ['style=giapponese', []],
    ['city=Nessundove', []],
  ])('filtered by "%s" are in %j', async (query, cities) => {
    expect((await board(query)).map(({ city }) => city)).toEqual(cities);
  });

  it('have a list of the cities that guests come to', async () => {
    const cities = await read<GuestSpotCity[]>('/guest-spots/cities');
    expect(cities.map(({ city }) => city)).toEqual(['Bologna', 'Lecce', 'Milano', 'Roma']);
  });
});

it('the list of conventions merges the operator’s with those announced by artists', async () => {
  const [one, two, three] = await Promise.all(['Roma', 'Roma', 'Bari'].map((city) => artistIn(city)));
  const dates = { startsAt: inDays(40, 10), endsAt: inDays(42, 20) };
  await db.insert(conventions).values({
    ...{
      name: 'Città d’Inchiostro',
      nameKey: 'citta d’inchiostro',
      city: 'Roma',
      citySlug: 'roma',
      ...dates,
    },
    lineupComplete: true,
  });
  const going = (artist: { id: string }, title: string, city: string, day: number) => ({
    ...{ artistId: artist.id, kind: 'CONVENTION' as const, title, ...cityColumns(city) },
    ...{ startsAt: inDays(day, 11), endsAt: inDays(day + 1, 18) },
  });
  await db
    .insert(workWindows)
    .values([
      going(one, 'Citta d’inchiostro', 'Roma', 40),
      going(two, 'Notte degli aghi', 'Bari', 50),
      going(three, 'Notte degli Aghi', 'Bari', 51),
      going(three, 'Notte degli Aghi', 'Bari', 90),
      going(three, 'Finita', 'Bari', -9),
    ]);
  await db.insert(openSlots).values({
    ...{ artistId: one.id, startsAt: inDays(40, 12), endsAt: inDays(40, 14), status: 'FILLED' },
  });
  const all = await read<Convention[]>('/events?kind=CONVENTION&from=Roma');
  expect(all.filter(({ name }) => name !== 'Fiera del segno')).toMatchObject([
    {
      name: 'Città d’Inchiostro',
      distanceKm: 0,
      lineupComplete: true,
      artists: [{ slug: one.slug, slotsFree: 0 }],
    },
    {
      city: 'Bari',
      startsAt: inDays(50, 11),
      endsAt: inDays(52, 18),
      onPlatformCount: 2,
      lineupComplete: true,
      artists: [{ slotsFree: null }, { slotsFree: null }],
    },
    { city: 'Bari', onPlatformCount: 1 },
  ]);
});
