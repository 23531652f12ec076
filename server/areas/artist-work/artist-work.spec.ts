import { eq } from 'drizzle-orm';
import { describe, expect, it } from 'vitest';
import type { ArtistProfile, ArtistProfilePatch, WorkList } from '../../../contract/artist-work.ts';
import type { Flash, FlashStatus, WantedPost } from '../../../contract/discovery.ts';
import type { BooksPatch, BooksSettings } from '../../../contract/settings.ts';
import { DAY, isoNow } from '../../base/clock.ts';
import {
  artists,
  artistSettings,
  flashDesigns,
  portfolioItems,
  waitlistEntries,
} from '../../database/schema/artists.ts';
import { openTestApp } from '../../testing.ts';
import { Browser, signUp } from '../../testing/people.ts';
import { inDays, newRequest } from '../../testing/submissions.ts';

const { app, db } = await openTestApp();

async function signUpArtist(settings: Partial<typeof artistSettings.$inferInsert> = {}) {
  const { browser, user } = await signUp(app, { intent: 'ARTIST' });
  const [artist] = await db.select().from(artists).where(eq(artists.userId, user.id));
  const mine = eq(artistSettings.artistId, artist.id);
  await db
    .update(artistSettings)
    .set({ acceptsFlash: true, ...settings })
    .where(mine);
  const setBooks = async (patch: BooksPatch) =>
    (await browser.post('/studio/books', patch)).json<BooksSettings>();
  const stored = async () => (await db.select().from(artistSettings).where(mine))[0];
  return { browser, artist, setBooks, stored };
}

describe('an artist’s profile', () => {
  const guest = new Browser(app);

  async function newProfile(name: string) {
    const { browser } = await signUp(app, { name });
    await browser.post('/me/artist-profile');
    const read = async () => (await browser.get('/studio/profile')).json<ArtistProfile>();
    const change = async (body: ArtistProfilePatch) => {
      const answer = await browser.call('PATCH', '/studio/profile', body);
      return answer.json<ArtistProfile & { code?: string }>();
    };
    return { browser, read, change };
  }

  it('returns the next step of the onboarding', async () => {
    const { read, change } = await newProfile('Lia Passi');
    const steps = [(await read()).wizardStep];
    const answers: ArtistProfilePatch[] = [
      { workMode: 'SOLO' },
      { city: 'Milan' },
      { styleSlugs: ['blackwork'] },
      { instagram: null },
      { published: false, onboarded: true },
    ];
    for (const answer of answers) steps.push((await change(answer)).wizardStep);
    expect(steps).toEqual([1, 2, 3, 4, 5, null]);
    expect(await read()).toMatchObject({ city: 'Milano', missing: ['COVER', 'PHOTO', 'PORTFOLIO', 'BIO'] });
  });

  it('needs a city and a style to be published, and can’t be opened while unpublished', async () => {
    const { read, change } = await newProfile('Ada Velo');
    expect((await change({ published: true })).code).toBe('PAGE_INCOMPLETE');
    const { slug } = await change({ city: 'Roma', styleSlugs: ['dotwork'], published: true });
    expect((await guest.get(`/artists/${slug}`)).statusCode).toBe(200);
    await change({ published: false });
    expect((await guest.get(`/artists/${slug}`)).statusCode).toBe(404);
    expect((await read()).published).toBe(false);
  });

  it('has a URL that follows the name until the page is first published', async () => {
    const { change } = await newProfile('Ugo Primo');
    await newProfile('Ugo Terzo');
    expect((await change({ displayName: 'Ugo Terzo' })).slug).toBe('ugo-terzo-2');
    expect((await change({ displayName: 'Ugo  Terzo' })).slug).toBe('ugo-terzo-2');
    const published = { city: 'Roma', styleSlugs: ['dotwork'], published: true };
    expect((await change({ ...published, displayName: 'Ugo Primo' })).slug).toBe('ugo-primo');
    expect((await change({ published: false, displayName: 'Altro Nome' })).slug).toBe('ugo-primo');
  });

  it('cleans up what the artist typed, and refuses invalid values', async () => {
    const { change } = await newProfile('Pia Lima');
    const changes = {
      instagram: 'https://www.instagram.com/pia.lima?igsh=abc',
      publicEmail: ' Pia@Example.org ',
      showPublicEmail: true,
      styleSlugs: ['watercolor', 'dotwork'],
      secondaryStyleSlugs: ['dotwork', 'fineline'],
    };
    expect(await change(changes)).toMatchObject({
      socials: { instagram: 'pia.lima', publicEmail: 'pia@example.org' },
      stylesMain: [{ slug: 'acquerello' }, { slug: 'dotwork' }],
      stylesSecondary: [{ slug: 'fineline' }],
    });
    expect(await change({ publicEmail: null })).toMatchObject({ showPublicEmail: false });
    expect((await change({ logoUrl: 'https://example.org/me.webp' })).code).toBe('IMAGE_UNKNOWN');
    expect((await change({ bio: 'x'.repeat(501) })).code).toBe('INVALID');
  });
});

describe('an artist’s work', () => {
  it('lists new photos first, and can only be changed by the artist', async () => {
    const { browser } = await signUpArtist();
    const photo = { healed: false, position: 0 };
    for (const key of ['kitsune', 'hannya-bw']) {
      await browser.post('/studio/work/portfolio', { ...photo, imageUrl: `/img/${key}.webp` });
    }
    const read = async () => (await browser.get('/studio/work')).json<WorkList>().portfolio;
    const [newest] = await read();
    expect(newest.imageUrl).toBe('/img/hannya-bw.webp');

    const path = `/studio/work/portfolio/${newest.id}`;
    const facts = { styleSlug: 'japanese', zoneSlug: 'coscia-dx', sizeCm: 30, hours: 6 };
    expect((await browser.call('PATCH', path, facts)).json()).toMatchObject({
      style: { slug: 'giapponese' },
      zone: { slug: 'coscia-dx', regionId: expect.any(String) },
      sizeCm: 30,
      hours: 6,
    });
    expect((await browser.call('PATCH', path, { zoneSlug: null })).json()).toMatchObject({ zone: null });
    const stranger = (await signUpArtist()).browser;
    expect((await stranger.call('PATCH', path, { healed: true })).statusCode).toBe(404);
    await stranger.call('DELETE', path);
    expect(await read()).toHaveLength(2);
    await browser.call('DELETE', path);
    expect(await read()).toHaveLength(1);
  });

  it('is limited to 2000 photos', async () => {
    const { browser, artist } = await signUpArtist();
    const add = async (imageUrl: string) =>
      (await browser.post('/studio/work/portfolio', { imageUrl, healed: false, position: 0 })).statusCode;
    const stored = { artistId: artist.id, imageUrl: '/img/hannya-bw.webp' };
    await db.insert(portfolioItems).values(Array.from({ length: 1999 }, () => stored));
    expect([await add('/img/kitsune.webp'), await add('/img/corpse-bride.webp')]).toEqual([200, 409]);
  });

  it('isn’t duplicated when a request is repeated', async () => {
    const { browser } = await signUpArtist();
    const image = { imageUrl: '/img/kitsune.webp' };
    const wanted = {
      title: 'Cerco schiene',
      description: '',
      zoneSlugs: ['sterno'],
      styleSlugs: [],
      moodSlugs: [],
    };
    const size = { sizeMinCm: 5, sizeMaxCm: 9 };
    const [startsAt, endsAt] = [inDays(20, 10), inDays(22, 18)];
    const cases: [string, object][] = [
      ['/studio/work/portfolio', { ...image, healed: false, position: 0 }],
      [
        '/studio/work/flash',
        {
          ...image,
          title: 'Volpe',
          priceCents: 26_000,
          sizeCm: 12,
          availableUntil: endsAt,
          styleSlug: null,
        },
      ],
      [
        '/studio/wanted',
        { ...wanted, ...size, sessions: 1, reducedRate: false, priceNote: '', city: null, expiresAt: endsAt },
      ],
      ['/studio/unavailable', { startsOn: startsAt.slice(0, 10), endsOn: endsAt.slice(0, 10) }],
      [
        '/studio/settings/windows',
        { kind: 'GUEST_SPOT', title: 'Da Ada', city: 'Torino', startsAt, endsAt, venue: null },
      ],
    ];
    for (const [path, body] of cases) {
      const [first, second] = [await browser.post(path, body), await browser.post(path, body)];
      expect([path, second.statusCode, second.body]).toEqual([path, first.statusCode, first.body]);
      expect(first.statusCode).toBeLessThan(300);
    }
  });

  it('lists archived designs separately, and can republish a design whose last day has passed', async () => {
    const { browser, artist } = await signUpArtist();
    const design = { imageUrl: '/img/kitsune.webp', title: 'Volpe', priceCents: 26_000, sizeCm: 12 };
    const body = { ...design, availableUntil: isoNow(-DAY), styleSlug: null };
    const { id, status } = (await browser.post('/studio/work/flash', body)).json<Flash>();
    expect(status).toBe('AVAILABLE');
    const move = async (to: FlashStatus) =>
      (await browser.post(`/studio/work/flash/${id}/status`, { status: to })).json<Flash>();
    const onPage = async () =>
      (await browser.get(`/artists/${artist.slug}`)).json<{ flashAvailable: Flash[] }>().flashAvailable;
    await db.update(artists).set({ published: true }).where(eq(artists.id, artist.id));
    expect(await onPage()).toEqual([]);

    await move('SOLD');
    await move('ARCHIVED');
    const read = async (query = '') => (await browser.get(`/studio/work${query}`)).json<WorkList>();
    expect(await read()).toMatchObject({ flash: [], counts: { ARCHIVED: 1 } });
    expect((await read('?archived=1')).flash).toMatchObject([{ id, status: 'ARCHIVED' }]);
    await move('SOLD');
    expect(await move('AVAILABLE')).toMatchObject({ status: 'AVAILABLE', availableUntil: null });
    expect(await onPage()).toMatchObject([{ id }]);

    await db
      .update(flashDesigns)
      .set({ availableUntil: isoNow(-DAY) })
      .where(eq(flashDesigns.id, id));
    await move('AVAILABLE');
    expect(await onPage()).toMatchObject([{ id, availableUntil: null }]);
  });
});

it('publishes, pauses, reopens and deletes wanted posts', async () => {
  const { browser } = await signUpArtist();
  const post = {
    title: 'Falene',
    description: '',
    zoneSlugs: ['sterno', 'sterno'],
    sizeMinCm: 12,
    sizeMaxCm: 24,
    styleSlugs: ['blackwork'],
    moodSlugs: ['insetti'],
    sessions: 2,
    reducedRate: true,
    priceNote: '',
    city: null,
    expiresAt: isoNow(-DAY),
  };
  expect((await browser.post('/studio/wanted', { ...post, sizeMaxCm: 5 })).json().code).toBe('INVALID');
  const { id, ...published } = (await browser.post('/studio/wanted', post)).json<WantedPost>();
  expect(published).toMatchObject({
    status: 'OPEN',
    answers: 0,
    zones: [{ slug: 'sterno' }],
    priceNote: null,
  });

  const change = async (body: object, who = browser) => who.call('PATCH', `/studio/wanted/${id}`, body);
  expect((await change({ status: 'PAUSED' })).json()).toMatchObject({ status: 'PAUSED', title: 'Falene' });
  const reopened = await change({ status: 'OPEN', expiresAt: null });
  expect(reopened.json()).toMatchObject({ status: 'OPEN', expiresAt: null });
  expect((await change({ status: 'PAUSED' }, (await signUpArtist()).browser)).statusCode).toBe(404);
  await browser.call('DELETE', `/studio/wanted/${id}`);
  expect((await browser.get('/studio/wanted')).json()).toEqual([]);
});

it('lets artists remove clients only from their own waiting list', async () => {
  const { browser, artist } = await signUpArtist();
  const people = ['Primo', 'Secondo'].map((name, second) => ({
    artistId: artist.id,
    name,
    email: `${name}@example.org`,
    createdAt: new Date(second * 1000).toISOString(),
  }));
  await db.insert(waitlistEntries).values(people);
  const read = async () => (await browser.get('/studio/waitlist')).json<{ id: string; name: string }[]>();
  const [first, second] = await read();
  await (await signUpArtist()).browser.call('DELETE', `/studio/waitlist/${first.id}`);
  expect(await read()).toMatchObject([{ name: 'Primo' }, { name: 'Secondo' }]);
  await browser.call('DELETE', `/studio/waitlist/${first.id}`);
  expect(await read()).toEqual([second]);
});

describe('books', () => {
  it('stay open until the date that the artist chose; opening them clears a planned opening date', async () => {
    const { setBooks, stored } = await signUpArtist({ booksOpen: false, nextOpeningAt: isoNow(DAY) });
    const until = isoNow(30 * DAY);
    expect(await setBooks({ status: 'OPEN', until })).toMatchObject({
      status: 'OPEN',
      until,
      nextOpeningAt: null,
    });
    expect(await setBooks({ status: 'CLOSED' })).toMatchObject({ status: 'CLOSED' });
    expect(await stored()).toMatchObject({ booksClosedBy: 'ARTIST', booksClosedAt: expect.any(String) });
    expect(await setBooks({ nextOpeningAt: isoNow(DAY) })).toMatchObject({ status: 'SOON' });
    // The planned opening day has begun.
    expect(await setBooks({ nextOpeningAt: isoNow(-DAY / 2) })).toMatchObject({ status: 'SOON' });
    expect(await setBooks({ status: 'OPEN' })).toMatchObject({ status: 'OPEN', until, nextOpeningAt: null });
    expect((await stored()).booksClosedBy).toBeNull();
  });

  it('can be reopened after their end date, which is saved as the closing time so that followers are notified', async () => {
    const ended = isoNow(-DAY);
    const { setBooks, stored } = await signUpArtist({ booksUntil: ended });
    expect(await setBooks({ flashWhenBooksClosed: true })).toMatchObject({ status: 'CLOSED' });
    expect(await setBooks({ status: 'OPEN' })).toMatchObject({ status: 'OPEN', until: null });
    expect((await stored()).booksClosedAt).toBe(ended);
  });

  it('close at the request limit, if there is one', async () => {
    const { artist, setBooks } = await signUpArtist();
    await newRequest(db, artist);
    expect(await setBooks({ closeAtLimit: true })).toMatchObject({ code: 'INVALID' });
    expect(await setBooks({ requestLimit: 1 })).toMatchObject({ status: 'OPEN' });
    expect(await setBooks({ closeAtLimit: true })).toMatchObject({ status: 'CLOSED' });
    expect(await setBooks({ status: 'OPEN', requestLimit: null })).toMatchObject({
      status: 'OPEN',
      closeAtLimit: false,
    });
  });
});

it('lets only the artist change a design’s status, and only in the allowed order', async () => {
  const { browser, artist } = await signUpArtist();
  const design = { artistId: artist.id, title: 'Rosa', priceCents: 9000, sizeCm: 8 };
  const [{ id }] = await db.insert(flashDesigns).values(design).returning();
  const move = async (status: FlashStatus, who = browser) =>
    (await who.post(`/studio/work/flash/${id}/status`, { status })).json<Flash & { code?: string }>();
  const moves = ['RESERVED', 'RESERVED', 'AVAILABLE', 'ARCHIVED', 'SOLD', 'ARCHIVED', 'AVAILABLE'] as const;
  const answers: (string | undefined)[] = [];
  for (const status of moves) {
    const answer = await move(status);
    answers.push(answer.code ?? answer.status);
  }
  expect(answers).toEqual([
    'RESERVED',
    'RESERVED',
    'AVAILABLE',
    'STATE_CHANGED',
    'SOLD',
    'ARCHIVED',
    'STATE_CHANGED',
  ]);
  expect((await move('SOLD', (await signUpArtist()).browser)).code).toBe('NOT_FOUND');

  // An outdated page still shows the sold design as available.
  await move('SOLD');
  const decided = { status: 'RESERVED', from: 'AVAILABLE' };
  expect((await browser.post(`/studio/work/flash/${id}/status`, decided)).json().code).toBe('STATE_CHANGED');
});
