import { eq } from 'drizzle-orm';
import type { BooksPatch, BooksSettings } from '../../../contract/settings.ts';
import { booksStatus } from '../../artists/books.ts';
import { isoNow, isPast, MINUTE } from '../../base/clock.ts';
import { HttpError } from '../../base/errors.ts';
import { isCalendarFull } from '../../calendar/availability.ts';
import { booksCause, closeBooksWhenFull } from '../../calendar/closing-books.ts';
import type { Database } from '../../database/connect.ts';
import { artistSettings } from '../../database/schema/artists.ts';
import { cancelQueued } from '../../outbox/enqueue.ts';
import { closeBooksAtLimit } from '../../submissions/lifecycle/books-limit.ts';
import type { Owner } from '../../submissions/locked-submission.ts';

type SettingsRow = typeof artistSettings.$inferSelect;

export async function readBooks(db: Database, artistId: string): Promise<BooksSettings> {
  const [settings] = await db.select().from(artistSettings).where(eq(artistSettings.artistId, artistId));
  return toBooks(settings);
}

export function toBooks(settings: SettingsRow): BooksSettings {
  return {
    ...settings,
    status: booksStatus(settings),
    until: settings.booksUntil,
    notifyFollowers: !settings.smartRulesOff.includes('BOOKS_OPENING'),
  };
}

export async function changeBooks(db: Database, artist: Owner, patch: BooksPatch): Promise<void> {
  await db.transaction(async (tx) => {
    const mine = eq(artistSettings.artistId, artist.id);
    const [before] = await tx.select().from(artistSettings).where(mine).for('update');
    const changes = changesOf(before, patch);
    const after = { ...before, ...changes };
    const { closeAtLimit, requestLimit, autoCloseWhenFull, autoCloseHorizonDays } = after;
    if (closeAtLimit && requestLimit === null) throw new HttpError('INVALID');
    // Don't notify followers of books that would close again at once.
    const opens = booksStatus(before) !== 'OPEN' && booksStatus(after) === 'OPEN';
    if (opens && autoCloseWhenFull && (await isCalendarFull(tx, artist.userId, autoCloseHorizonDays)))
      throw new HttpError('CALENDAR_FULL');
    if (Object.keys(changes).length) await tx.update(artistSettings).set(changes).where(mine);
    if (patch.status) await cancelQueued(tx, booksCause(artist.id));
    if (patch.closeAtLimit || patch.requestLimit) await closeBooksAtLimit(tx, artist.id);
    if (patch.autoCloseWhenFull) await closeBooksWhenFull(tx, artist.userId);
  });
}

/**
 * Books that reopen within this time count as closed by mistake, perhaps by a setting that closes them
 * automatically. Followers aren't notified then.
 */
const SLIP = 2 * MINUTE;

function changesOf(before: SettingsRow, { status, until, ...settings }: BooksPatch): Partial<SettingsRow> {
  const changes: Partial<SettingsRow> = { ...settings };
  if (until !== undefined) changes.booksUntil = until;
  if (settings.requestLimit === null) changes.closeAtLimit = false;
  if (status) changes.booksOpen = status === 'OPEN';

  const wasOpen = booksStatus(before) === 'OPEN';
  if (status === 'OPEN') {
    changes.nextOpeningAt ??= null;
    changes.booksClosedBy = null;
    const { booksClosedAt, booksOpenedAt } = before;
    const isSlip = !wasOpen && booksClosedAt && !isPast(booksClosedAt, SLIP);
    if (isSlip) changes.booksClosedAt = booksOpenedAt;
    // An end date in the past would keep the books closed.
    if (before.booksUntil && isPast(before.booksUntil)) changes.booksUntil ??= null;
  }
  const isOpen = booksStatus({ ...before, ...changes }) === 'OPEN';
  if (wasOpen && !isOpen) {
    changes.booksClosedBy = 'ARTIST';
    // If the last opening hasn't been announced yet, keep the previous closing time. Otherwise, reopening the
    // books at once would count as a slip, and followers would never be notified.
    const isUntold = before.booksClosedAt && (before.booksOpenedAt ?? '') < before.booksClosedAt;
    if (!isUntold) changes.booksClosedAt = isoNow();
  }
  // The end date closed the books, but no closing time was stored. Store the end date as the closing time, because
  // followers are only notified of an opening that follows a closing.
  if (!wasOpen && before.booksOpen) changes.booksClosedAt = before.booksUntil;
  return changes;
}
