import { eq } from 'drizzle-orm';
import { describe, expect, it } from 'vitest';
import type { Flash, WantedPost } from '../../../contract/discovery.ts';
import { DAY, HOUR, isoNow } from '../../base/clock.ts';
import { artists, flashDesigns, wantedPosts } from '../../database/schema/artists.ts';
import { declineRequests } from '../../submissions/lifecycle/declining.ts';
import { openTestApp } from '../../testing.ts';
import { Browser, signUp } from '../../testing/people.ts';
import { newArtist, newRequest } from '../../testing/submissions.ts';

const { app, db } = await openTestApp();
const guest = new Browser(app);

describe('the flash board', async () => {
  const artist = await newArtist(db);
  const closed = await newArtist(db, { booksOpen: false });
  const willing = await newArtist(db, { booksOpen: false, flashWhenBooksClosed: true });
  const noFlash = await newArtist(db, { acceptsFlash: false });
  const hidden = await newArtist(db);
  await db.update(artists).set({ published: false }).where(eq(artists.id, hidden.id));

  let age = 0;
  const design = (title: string, artistId: string, more: Partial<typeof flashDesigns.$inferInsert> = {}) => ({
    title,
    artistId,
    priceCents: 9000,
    sizeCm: 8,
    createdAt: isoNow(-HOUR * ++age),
    ...more,
  });
  const rows = await db
    .insert(flashDesigns)
    .values([
      design('Falena', artist.id, { styleSlug: 'blackwork' }),
      design('Venduta', artist.id, { status: 'SOLD', styleSlug: 'blackwork' }),
      design('Scaduta', artist.id, { availableUntil: isoNow(-HOUR) }),
      design('Archiviata', artist.id, { status: 'ARCHIVED', archivedAt: isoNow() }),
      design('Chiusa', closed.id),
      design('Aperta', willing.id),
      design('Niente flash', noFlash.id),
      design('Nascosta', hidden.id),
    ])
    .returning();
  const idOf = (wanted: string) => rows.find(({ title }) => title === wanted)?.id ?? '';
  const board = async (query: string, who = guest) => (await who.get(`/flash?${query}`)).json<Flash[]>();

  it.each([
    ['includeSold=true', ['Falena', 'Venduta', 'Chiusa', 'Aperta']],
    ['includeSold=true&style=blackwork', ['Falena', 'Venduta']],
    ['', ['Falena', 'Chiusa', 'Aperta']],
    ['includeSold=true&onlyAvailable=true', ['Falena', 'Chiusa', 'Aperta']],
  ])('with "%s" lists the matching designs, newest first', async (query, titles) => {
    expect((await board(query)).map(({ title }) => title)).toEqual(titles);
  });

  it('shows viewers which designs they can request, have requested or are watching', async () => {
    const { browser, user } = await signUp(app);
    const flashId = idOf('Falena');
    const answers = { sourceFlashId: flashId, targetArtistId: artist.id, ownerId: user.id };
    const { id, project } = await newRequest(db, artist, answers);
    await browser.post('/alerts', { kind: 'ARTIST_BOOKS', artistId: closed.id });
    const states = async (who: Browser, query = '') =>
      (await board(query, who)).map(({ requestable, myRequestToken, watchedByMe }) => [
        requestable,
        myRequestToken,
        watchedByMe,
      ]);
    const token = project.publicToken;
    expect(await states(browser)).toEqual([
      [true, token, false],
      [false, null, true],
      [true, null, false],
    ]);
    const tokens = `tokens=nessuno,${token}`;
    expect((await states(guest, tokens))[0]).toEqual([true, token, false]);
    expect((await states((await signUp(app)).browser, tokens))[0]).toEqual([true, null, false]);

    // The response for a single design is the same for everybody.
    expect((await browser.get(`/flash/${flashId}`)).json()).toMatchObject({
      status: 'RESERVED',
      myRequestToken: null,
      artist: { slug: artist.slug, booksStatus: 'OPEN' },
    });
    await declineRequests(db, artist, [id], { reason: 'STYLE', suggestAlternatives: false });
    expect((await states(browser))[0]).toEqual([true, null, false]);
  });

  it('returns a single design unless its artist is hidden', async () => {
    const statusOf = async (title: string) => (await guest.get(`/flash/${idOf(title)}`)).statusCode;
    expect(await Promise.all(['Archiviata', 'Niente flash', 'Nascosta'].map(statusOf))).toEqual([
      200, 200, 404,
    ]);
  });
});

it('wanted posts are listed while they are open, and show whether the viewer has replied', async () => {
  const artist = await newArtist(db);
  const post = { artistId: artist.id, sizeMinCm: 15, sizeMaxCm: 25, zoneSlugs: ['sterno'] };
  const [open, expired, paused] = await db
    .insert(wantedPosts)
    .values([
      { ...post, title: 'Aperto', expiresAt: isoNow(DAY) },
      { ...post, title: 'Scaduto', expiresAt: isoNow(-DAY) },
      { ...post, title: 'In pausa', status: 'PAUSED' },
    ])
    .returning();
  const { project } = await newRequest(db, artist, { sourceWantedId: open.id, targetArtistId: artist.id });
  const board = async (query = '') => (await guest.get(`/wanted${query}`)).json<WantedPost[]>();
  expect(await board()).toMatchObject([
    { title: 'Aperto', zones: [{ slug: 'sterno' }], artist: { slug: artist.slug }, respondedByMe: false },
  ]);
  expect(await board(`?tokens=${project.publicToken}`)).toMatchObject([
    { respondedByMe: true, respondedProjectToken: project.publicToken },
  ]);
  const codes = [open, expired, paused, { id: artist.id }].map(async ({ id }) => {
    const answer = await guest.get(`/wanted/${id}`);
    return answer.json().code ?? answer.statusCode;
  });
  expect(await Promise.all(codes)).toEqual([200, 'TARGET_CLOSED', 'TARGET_CLOSED', 'NOT_FOUND']);
});
