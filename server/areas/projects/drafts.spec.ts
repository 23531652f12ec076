import { eq } from 'drizzle-orm';
import { describe, expect, it } from 'vitest';
import type { Project } from '../../../contract/projects.ts';
import { HOUR, isoNow } from '../../base/clock.ts';
import { artists, flashDesigns, wantedPosts } from '../../database/schema/artists.ts';
import { projects, submissions } from '../../database/schema/projects.ts';
import { studioMembers, studios } from '../../database/schema/studios.ts';
import { openTestApp } from '../../testing.ts';
import { Browser, signUp } from '../../testing/people.ts';
import { newArtist } from '../../testing/submissions.ts';

const { app, db } = await openTestApp();
const guest = new Browser(app);

const create = async (body: object = {}, browser = guest) =>
  (await browser.post('/projects', body)).json<Project>();
const patch = (token: string, body: object, browser = guest) =>
  browser.call('PATCH', `/projects/${token}`, body);

async function designOf(artistId: string, values: Partial<typeof flashDesigns.$inferInsert> = {}) {
  const design = { artistId, title: 'Falena', priceCents: 18_000, sizeCm: 9, styleSlug: 'blackwork' };
  const [{ id }] = await db
    .insert(flashDesigns)
    .values({ ...design, ...values })
    .returning();
  return id;
}

async function postOf(artistId: string, values: Partial<typeof wantedPosts.$inferInsert> = {}) {
  const post = { artistId, title: 'Serpenti', sizeMinCm: 15, sizeMaxCm: 25, styleSlugs: ['giapponese'] };
  const [{ id }] = await db
    .insert(wantedPosts)
    .values({ ...post, moodSlugs: ['dark'], ...values })
    .returning();
  return id;
}

describe('a draft', () => {
  it('keeps its answers through partial updates, and lists what is still missing', async () => {
    const { publicToken, missing } = await create({ origin: { city: 'milan' } });
    expect(missing).toEqual(['ZONE', 'TRAVEL']);

    const saved = await patch(publicToken, {
      zoneSlugs: ['avambraccio-sx', 'collo-intero'],
      sizeByZone: { 'avambraccio-sx': 12 },
      styleSlugs: ['japanese', 'horror'],
      moodSlugs: ['dark'],
      budgetBand: 'B300_600',
      conceptText: '',
      radiusKm: 50,
    });
    expect(saved.json()).toMatchObject({
      zones: [{ slug: 'avambraccio-sx', name: 'Avambraccio sx' }, { slug: 'collo-intero' }],
      styles: [{ slug: 'giapponese', name: 'Giapponese' }],
      moods: [{ slug: 'dark' }, { slug: 'horror' }],
      budget: { minCents: 30_000, maxCents: 60_000 },
      conceptText: null,
      missing: ['SCOPE'],
    });
    const sizes = { 'avambraccio-sx': 12, 'collo-intero': 36 };
    expect((await patch(publicToken, { sizeCm: 9, sizeByZone: sizes })).json().sizeCm).toBe(36);
    const later = await patch(publicToken, { sizeScope: 'SEPARATE' });
    expect(later.json()).toMatchObject({ budgetBand: 'B300_600', missing: [] });
    const stored = async () =>
      (await db.select().from(projects).where(eq(projects.publicToken, publicToken)))[0];
    expect(await stored()).toMatchObject({ originCity: 'Milano', originCitySlug: 'milano', ownerId: null });
    await patch(publicToken, { origin: { city: 'Forli' } });
    expect(await stored()).toMatchObject({ originCity: 'Forlì', originCitySlug: 'forli', radiusKm: 50 });
  });

  it.each([
    ['an unknown zone', { zoneSlugs: ['terzo-braccio'] }],
    ['a size for an unknown zone', { sizeByZone: { 'terzo-braccio': 9 } }],
    ['an unknown style', { styleSlugs: ['cubismo'] }],
    ['an unknown mood', { moodSlugs: ['allegro'] }],
    ['a direct request without an artist', { entryMode: 'DIRECT' }],
  ])('saves nothing if a value is invalid: %s', async (_case, body) => {
    const { publicToken } = await create();
    const answer = await patch(publicToken, { title: 'Nuovo titolo', ...body });
    expect([answer.statusCode, answer.json().code]).toEqual([400, 'INVALID']);
    expect((await guest.get(`/projects/${publicToken}`)).json().title).toBeNull();
  });

  it('can’t be changed from an outdated version', async () => {
    const { publicToken, changedAt: from } = await create();
    const first = await patch(publicToken, { from, notes: 'Una rosa' });
    expect(first.statusCode).toBe(200);
    expect((await patch(publicToken, { from, notes: 'Una' })).json().code).toBe('STATE_CHANGED');
    expect((await guest.get(`/projects/${publicToken}`)).json()).toEqual(first.json());
  });

  it('counts a left and a right zone as one tattoo', async () => {
    const { publicToken } = await create();
    const zones = { zoneSlugs: ['avambraccio-sx', 'avambraccio-dx'], radiusKm: 0 };
    expect((await patch(publicToken, zones)).json().missing).toEqual([]);
  });

  it('can be deleted until it is sent', async () => {
    const artist = await newArtist(db);
    const [{ publicToken: gone }, { publicToken: sent }] = [await create(), await create()];
    expect((await guest.call('DELETE', `/projects/${gone}`)).statusCode).toBe(204);
    expect((await guest.get(`/projects/${gone}`)).statusCode).toBe(404);

    await patch(sent, { zoneSlugs: ['sterno'], radiusKm: 50 });
    const contact = { contactName: 'A', contactEmail: 'a@example.org' };
    await guest.post(`/projects/${sent}/send`, { artistIds: [artist.id], ...contact });
    for (const refused of [await guest.call('DELETE', `/projects/${sent}`), await patch(sent, {})]) {
      expect([refused.statusCode, refused.json().code]).toEqual([400, 'ALREADY_SENT']);
    }
  });
});

describe('photos of a draft', () => {
  const add = async (token: string, kind: string, url = '/img/rose.webp') =>
    guest.post(`/projects/${token}/references`, { url, name: 'rosa.jpg', kind });

  it('are stored once each, with at most five references and one zone photo', async () => {
    const { publicToken } = await create();
    for (let count = 0; count < 5; count++) await add(publicToken, 'REFERENCE', `/img/rose-${count}.webp`);
    expect((await add(publicToken, 'REFERENCE', '/img/rose-4.webp')).json().references).toHaveLength(5);
    expect((await add(publicToken, 'REFERENCE')).json().code).toBe('INVALID');
    await add(publicToken, 'ZONE_PHOTO');
    const withPhoto: Project = (await add(publicToken, 'ZONE_PHOTO', '/img/hand.webp')).json();
    expect(withPhoto.references.filter(({ kind }) => kind === 'ZONE_PHOTO')).toMatchObject([
      { url: '/img/hand.webp' },
    ]);

    const path = `/projects/${publicToken}/references/${withPhoto.references[0].id}`;
    await guest.call('DELETE', path);
    expect((await guest.call('DELETE', path)).json().references).toHaveLength(5);
    const noTattoo: Project = (await patch(publicToken, { hasExistingTattoo: false })).json();
    expect(noTattoo.references.map(({ kind }) => kind)).toEqual(Array(4).fill('REFERENCE'));
  });

  it('must be uploaded to this site', async () => {
    const { publicToken } = await create();
    expect((await add(publicToken, 'REFERENCE', 'https://example.org/a.png')).json().code).toBe(
      'IMAGE_UNKNOWN',
    );
  });
});

describe('a project’s target', () => {
  it('fills in the answers that it implies, and can be replaced by another target', async () => {
    const artist = await newArtist(db, { acceptsCoverUp: false });
    const post = await create({ entryMode: 'WANTED', sourceWantedId: await postOf(artist.id) });
    expect(post).toMatchObject({
      target: { slug: artist.slug, booksStatus: 'OPEN', acceptsCoverUp: false },
      source: { kind: 'WANTED', title: 'Serpenti', sizeMaxCm: 25, holdUntil: null },
      styles: [{ slug: 'giapponese' }],
      moods: [{ slug: 'dark' }],
    });
    const design = await designOf(artist.id);
    const flash = await patch(post.publicToken, {
      entryMode: 'FLASH',
      sourceFlashId: design,
      sourceWantedId: null,
    });
    expect(flash.json()).toMatchObject({
      source: { kind: 'FLASH', priceCents: 18_000, sizeMaxCm: 9 },
      missing: ['ZONE', 'TIMING'],
    });
    const open = (await patch(post.publicToken, { entryMode: 'DISCOVERY', sourceFlashId: null })).json();
    expect([open.entryMode, open.target, open.source]).toEqual(['DISCOVERY', null, null]);
  });

  it('lists what an artist requires until the client has answered it', async () => {
    const artist = await newArtist(db, { formOptional: ['EXTRA_NOTES'] });
    const { publicToken, target } = await create({ entryMode: 'DIRECT', targetArtistSlug: artist.slug });
    expect(target?.lacking).toEqual(['Idea o concept', 'Reference', 'Disponibilità']);
    const image = { url: '/img/rose.webp', name: 'rosa.jpg', kind: 'REFERENCE' };
    await guest.post(`/projects/${publicToken}/references`, image);
    const answers = { conceptText: 'Una rosa', prefDays: [6], hasExistingTattoo: true };
    const saved = (await patch(publicToken, answers)).json<Project>();
    expect(saved.target?.lacking).toEqual(['Foto del tatuaggio esistente']);
  });

  it('can be a studio, with the member whom the client prefers', async () => {
    const [studio, other] = await db
      .insert(studios)
      .values(['ago', 'punta'].map((slug) => ({ slug, name: slug, published: true })))
      .returning();
    const { userId } = await newArtist(db);
    const member = {
      userId,
      name: 'Noa',
      email: 'noa@example.org',
      role: 'ARTIST' as const,
      status: 'ACTIVE' as const,
    };
    const [noa, elsewhere] = await db
      .insert(studioMembers)
      .values([studio, other].map(({ id }) => ({ ...member, studioId: id })))
      .returning();
    const entry = { entryMode: 'STUDIO', targetStudioSlug: 'ago' };
    const { publicToken } = await create({ ...entry, targetMemberId: noa.id });
    const named = { targetStudio: { slug: 'ago', name: 'ago' } };
    expect((await patch(publicToken, { title: 'Luna' })).json()).toMatchObject({
      ...named,
      targetMemberId: noa.id,
    });
    for (const targetMemberId of [elsewhere.id, 'nessuno', undefined]) {
      const changed = (await patch(publicToken, { ...entry, targetMemberId })).json();
      expect(changed).toMatchObject({ ...named, targetMemberId: null });
    }
  });

  it('rejects new drafts while it is closed, but existing ones can still be saved', async () => {
    const hidden = await newArtist(db);
    await db.update(artists).set({ published: false }).where(eq(artists.id, hidden.id));
    const noFlash = await newArtist(db, { acceptsFlash: false });
    const closed = await newArtist(db, { booksOpen: false });
    const willing = await newArtist(db, { booksOpen: false, flashWhenBooksClosed: true });
    await db.insert(studios).values({ slug: 'filo', name: 'Filo' });
    const ended = { expiresAt: isoNow(-HOUR) };

    const cases: [object, string | undefined][] = [
      [{ entryMode: 'DIRECT', targetArtistSlug: hidden.slug }, 'TARGET_CLOSED'],
      [{ entryMode: 'DIRECT', targetArtistSlug: 'nessuno' }, 'TARGET_CLOSED'],
      [{ entryMode: 'DIRECT', targetArtistSlug: closed.slug }, undefined],
      [{ entryMode: 'WANTED', sourceWantedId: await postOf(closed.id, ended) }, 'TARGET_CLOSED'],
      [
        { entryMode: 'WANTED', sourceWantedId: await postOf(closed.id, { status: 'PAUSED' }) },
        'TARGET_CLOSED',
      ],
      [{ entryMode: 'FLASH', sourceFlashId: await designOf(noFlash.id) }, 'TARGET_CLOSED'],
      [{ entryMode: 'FLASH', sourceFlashId: await designOf(closed.id) }, 'TARGET_CLOSED'],
      [{ entryMode: 'FLASH', sourceFlashId: await designOf(willing.id) }, undefined],
      [{ entryMode: 'FLASH', sourceFlashId: await designOf(willing.id, { status: 'SOLD' }) }, 'FLASH_TAKEN'],
      [
        { entryMode: 'FLASH', sourceFlashId: await designOf(willing.id, { availableUntil: isoNow(-HOUR) }) },
        'FLASH_TAKEN',
      ],
      [{ entryMode: 'STUDIO', targetStudioSlug: 'filo' }, 'TARGET_CLOSED'],
    ];
    for (const [body, code] of cases) {
      const answer = await guest.post('/projects', body);
      expect([body, answer.statusCode, answer.json().code]).toEqual([body, code ? 409 : 200, code]);
    }

    const direct = { entryMode: 'DIRECT', targetArtistSlug: closed.slug };
    const { publicToken } = await create(direct);
    await db.update(artists).set({ published: false }).where(eq(artists.id, closed.id));
    expect((await patch(publicToken, { ...direct, title: 'Salvato' })).json().title).toBe('Salvato');
  });

  it('isn’t copied if it no longer accepts briefs', async () => {
    const artist = await newArtist(db);
    const sourceFlashId = await designOf(artist.id);
    const { publicToken } = await create({ entryMode: 'FLASH', sourceFlashId });
    await patch(publicToken, { zoneSlugs: ['polso-dx', 'mano-dx'], sizeScope: 'ONE', timeWindow: 'ASAP' });
    // An unnamed project gets this title when it is sent.
    await patch(publicToken, { title: 'Falena' });
    const copy = async () => (await guest.post(`/projects/${publicToken}/duplicate`)).json<Project>();
    const same = { entryMode: 'FLASH', source: { id: sourceFlashId }, missing: [] };
    expect(await copy()).toMatchObject({ ...same, title: null });
    await db.update(flashDesigns).set({ status: 'SOLD' }).where(eq(flashDesigns.id, sourceFlashId));
    const open = {
      entryMode: 'DISCOVERY',
      target: null,
      source: null,
      title: null,
      missing: ['SCOPE', 'TRAVEL'],
    };
    expect(await copy()).toMatchObject({ ...open, zones: [{ slug: 'polso-dx' }, {}], timeWindow: 'ASAP' });
    await db.delete(flashDesigns).where(eq(flashDesigns.id, sourceFlashId));
    expect(await copy()).toMatchObject(open);
  });
});

it('a copy doesn’t go to an artist who declined the original', async () => {
  const artist = await newArtist(db);
  const { publicToken } = await create({ entryMode: 'DIRECT', targetArtistSlug: artist.slug });
  await patch(publicToken, { zoneSlugs: ['sterno'] });
  const marta = { contactName: 'Marta', contactEmail: 'marta@example.org' };
  await guest.post(`/projects/${publicToken}/send`, marta);
  const copy = async () => (await guest.post(`/projects/${publicToken}/duplicate`)).json<Project>();
  expect(await copy()).toMatchObject({ entryMode: 'DIRECT', target: { slug: artist.slug } });
  await db.update(submissions).set({ state: 'DECLINED' }).where(eq(submissions.artistId, artist.id));
  expect(await copy()).toMatchObject({ entryMode: 'DISCOVERY', target: null });
});

it('a copy has the same answers and photos, and doesn’t affect the original', async () => {
  const { publicToken } = await create({ origin: { city: 'Bari' } });
  await patch(publicToken, { zoneSlugs: ['sterno'], radiusKm: 50, title: 'Cigno' });
  for (const url of ['/img/rose.webp', '/img/hand.webp']) {
    await guest.post(`/projects/${publicToken}/references`, { url, name: '', kind: 'REFERENCE' });
  }
  const before: Project = (await guest.get(`/projects/${publicToken}`)).json();
  const copy: Project = (await guest.post(`/projects/${publicToken}/duplicate`)).json();
  expect(copy.publicToken).not.toBe(publicToken);
  const withoutIds = ({ references, publicToken: _, changedAt: __, ...rest }: Project) => ({
    ...rest,
    references: references.map(({ id: _id, ...reference }) => reference),
  });
  expect(withoutIds(copy)).toEqual(withoutIds(before));
  await patch(copy.publicToken, { title: 'Altro' });
  expect((await guest.get(`/projects/${publicToken}`)).json()).toEqual(before);
});

it('a project opens for its owner, and for guests with its token', async () => {
  const owner = await signUp(app);
  const stranger = await signUp(app);
  const owned = await create({}, owner.browser);
  const free = await create();
  const cases: [string, string, Browser, number][] = [
    ['its owner', owned.publicToken, owner.browser, 200],
    ['a guest with the key', owned.publicToken, guest, 200],
    ['another account', owned.publicToken, stranger.browser, 403],
    ['any account, while nobody owns it', free.publicToken, stranger.browser, 200],
    ['a wrong key', 'x'.repeat(43), owner.browser, 404],
  ];
  for (const [who, token, browser, status] of cases) {
    const calls = [
      await browser.get(`/projects/${token}`),
      await browser.get(`/projects/${token}/matches`),
      await patch(token, { title: 'Mio' }, browser),
      await browser.get(`/me/projects/${token}/suggestions`),
    ];
    expect([who, ...calls.map(({ statusCode }) => statusCode)]).toEqual([who, ...Array(4).fill(status)]);
  }
});
