import { eq } from 'drizzle-orm';
import { describe, expect, it } from 'vitest';
import type { Flash, FlashStatus } from '../../contract/discovery.ts';
import type { BooksPatch, BooksSettings } from '../../contract/settings.ts';
import { DAY, fromNow } from '../clock.ts';
import { artists, artistSettings, flashDesigns } from '../database/schema/artists.ts';
import { openTestApp } from '../testing.ts';
import { newRequest } from '../testing/exchange.ts';
import { signUp } from '../testing/people.ts';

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

describe('books', () => {
  it('open until the day that the artist names, and forget a planned reopening', async () => {
    const { setBooks, stored } = await signUpArtist({ booksOpen: false, nextOpeningAt: fromNow(DAY) });
    const until = fromNow(30 * DAY);
    expect(await setBooks({ status: 'OPEN', until })).toMatchObject({
      status: 'OPEN',
      until,
      nextOpeningAt: null,
    });
    expect(await setBooks({ status: 'CLOSED' })).toMatchObject({ status: 'CLOSED' });
    expect(await stored()).toMatchObject({ booksClosedBy: 'ARTIST', booksClosedAt: expect.any(String) });
    expect(await setBooks({ nextOpeningAt: fromNow(DAY) })).toMatchObject({ status: 'SOON' });
    expect(await setBooks({ status: 'OPEN' })).toMatchObject({ status: 'OPEN', until, nextOpeningAt: null });
    expect((await stored()).booksClosedBy).toBeNull();
  });

  it('open again after their end, which followers hear of', async () => {
    const ended = fromNow(-DAY);
    const { setBooks, stored } = await signUpArtist({ booksUntil: ended });
    expect(await setBooks({ flashWhenBooksClosed: true })).toMatchObject({ status: 'CLOSED' });
    expect(await setBooks({ status: 'OPEN' })).toMatchObject({ status: 'OPEN', until: null });
    expect((await stored()).booksClosedAt).toBe(ended);
  });

  it('close at the limit of requests, once there is one', async () => {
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

it('moves a design as far as its artist may, and nobody else', async () => {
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
});
