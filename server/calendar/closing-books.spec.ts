import { and, eq } from 'drizzle-orm';
import { expect, it } from 'vitest';
import type { ArtistToday } from '../../contract/requests.ts';
import type { ApiError } from '../../contract/shared.ts';
import type { BooksPatch, BooksSettings } from '../../contract/settings.ts';
import { outbox } from '../database/schema/accounts.ts';
import { calendarEntries } from '../database/schema/calendar.ts';
import { openTestApp } from '../testing.ts';
import { inDays, workEveryDay } from '../testing/submissions.ts';
import { signUp } from '../testing/people.ts';
import { closeAllFullBooks } from './closing-books.ts';

const { app, db } = await openTestApp();

async function signUpArtist() {
  const { browser, user } = await signUp(app, { name: 'Nina Ferri', intent: 'ARTIST', city: 'Milano' });
  await workEveryDay(db, user.id);
  return {
    /** Blocks the calendar for this many days. */
    isBusyFor: (days: number) =>
      db
        .insert(calendarEntries)
        .values({ personId: user.id, kind: 'BLOCK', startsAt: inDays(0, 0), endsAt: inDays(days, 23) }),
    cards: async () =>
      (await browser.get('/studio/today')).json<ArtistToday>().attention.map(({ kind }) => kind),
    refusal: async (change: BooksPatch) =>
      (await browser.post('/studio/books', change)).json<ApiError>().code,
    books: async (change: BooksPatch = {}) =>
      (await browser.post('/studio/books', change)).json<BooksSettings>().status,
    mails: () => {
      const mail = and(eq(outbox.userId, user.id), eq(outbox.template, 'books-closed'));
      return db
        .select({ data: outbox.data })
        .from(outbox)
        .where(and(mail, eq(outbox.channel, 'MAIL')));
    },
  };
}

it('closes the books when the calendar is full, only for artists who want that, and notifies them', async () => {
  const { isBusyFor, cards, books, refusal, mails } = await signUpArtist();
  await isBusyFor(40);
  await closeAllFullBooks(db);
  expect([await cards(), await books()]).toEqual([['BOOKS_FULL'], 'OPEN']);
  expect(await books({ autoCloseWhenFull: true })).toBe('CLOSED');
  expect(await mails()).toEqual([{ data: { reason: 'FULL' } }]);
  // Books that would close again at once can't be opened.
  expect([await refusal({ status: 'OPEN' }), await books()]).toEqual(['CALENDAR_FULL', 'CLOSED']);
  expect(await books({ status: 'OPEN', autoCloseWhenFull: false })).toBe('OPEN');
  // The email hadn't been sent yet, so it was dropped.
  expect(await mails()).toEqual([{ data: {} }]);
});

it('closes the books once no free hour is left in the period that the artist chose, and not before', async () => {
  const [full, free] = [await signUpArtist(), await signUpArtist()];
  for (const { books } of [full, free]) expect(await books({ autoCloseWhenFull: true })).toBe('OPEN');
  await full.isBusyFor(40);
  await free.isBusyFor(20);
  await closeAllFullBooks(db);
  await closeAllFullBooks(db);
  expect([await full.books(), await free.books()]).toEqual(['CLOSED', 'OPEN']);
  expect([await full.mails(), await free.mails()]).toEqual([[{ data: { reason: 'FULL' } }], []]);
});
