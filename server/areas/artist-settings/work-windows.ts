/** The guest spots and conventions that an artist announces. */
import { and, eq, inArray, sql, type SQL } from 'drizzle-orm';
import { PERIOD_MAX_DAYS } from '../../../contract/limits.ts';
import type { WorkWindow, WorkWindowBody, WorkWindowPatch } from '../../../contract/settings.ts';
import {
  dateKeyToInstant,
  DAY_MIN,
  daysBetweenKeys,
  minutesOfDay,
  toDateKey,
} from '../../../src/app/domain/dates/day-keys.ts';
import { cityColumns } from '../../artists/derived-columns.ts';
import type { ArtistRef } from '../../auth/person.ts';
import { isoNow } from '../../base/clock.ts';
import { HttpError } from '../../base/errors.ts';
import { lockCalendar } from '../../calendar/calendar-writes.ts';
import { daysOf } from '../../calendar/days.ts';
import { tellWhoWantedThem } from '../../calendar/open-slots.ts';
import type { Database } from '../../database/connect.ts';
import { isExactly } from '../../database/is-exactly.ts';
import { openSlots, workWindows } from '../../database/schema/calendar.ts';
import { changeWorkplaces } from '../../submissions/appointments/workplace-changes.ts';
import { isOtherCity } from '../../workplaces/workplace.ts';

type WindowRow = typeof workWindows.$inferSelect;

const isNotOver = sql`coalesce(${workWindows.endsAt}, ${workWindows.startsAt}, 'infinity') > now()`;

/**
 * Maximum number of upcoming guest spots and conventions. Nobody needs more, and thousands would fill the
 * walk-in board.
 */
const MOST_TO_COME = 100;

/** Returns guest spots and conventions that aren't over. */
export async function readWindows(db: Database, artistId: string): Promise<WorkWindow[]> {
  const rows = await db
    .select()
    .from(workWindows)
    .where(and(eq(workWindows.artistId, artistId), isNotOver))
    .orderBy(workWindows.startsAt);
  return rows.map(({ dateLabel, ...row }) => ({ ...row, dateLabel: dateLabel ?? undefined }));
}

export async function addWindow(db: Database, artist: ArtistRef, body: WorkWindowBody): Promise<void> {
  if (!canBeAnnounced(artist, body)) throw new HttpError('INVALID');
  const { createdAt, ...facts } = { ...columnsOf(body), artistId: artist.id };
  await changeWorkplaces(db, artist, async (tx) => {
    await lockCalendar(tx, artist.userId);
    if (await tx.$count(workWindows, isExactly(workWindows, facts))) return;
    const toCome = await tx.$count(workWindows, and(eq(workWindows.artistId, artist.id), isNotOver));
    if (toCome >= MOST_TO_COME) throw new HttpError('JOURNEYS_FULL');
    const [window] = await tx
      .insert(workWindows)
      .values({ ...facts, createdAt })
      .returning();
    await openWalkIns(tx, artist.timezone, window);
  });
}

export async function changeWindow(
  db: Database,
  artist: ArtistRef,
  id: string,
  patch: WorkWindowPatch,
): Promise<void> {
  const own = ownWindow(artist, id);
  await changeWorkplaces(db, artist, async (tx) => {
    const [before] = await tx.select().from(workWindows).where(own).for('update');
    if (!before) throw new HttpError('NOT_FOUND');
    const after = { ...before, ...patch };
    if (!canBeAnnounced(artist, after)) throw new HttpError('STATE_CHANGED');
    // Clients asked for these days in the old city. `openWalkIns` puts them on the board again, for the new one.
    if (isOtherCity(before.city, after.city)) await removeWalkIns(tx, eq(openSlots.windowId, id));
    const [window] = await tx.update(workWindows).set(columnsOf(after)).where(own).returning();
    await openWalkIns(tx, artist.timezone, window);
  });
}

/** Deletes a guest spot or convention. `changeWorkplaces` notifies clients with an appointment there. */
export async function removeWindow(db: Database, artist: ArtistRef, id: string): Promise<void> {
  await changeWorkplaces(db, artist, async (tx) => {
    await removeWalkIns(tx, and(eq(openSlots.windowId, id), eq(openSlots.artistId, artist.id)));
    await tx.delete(workWindows).where(ownWindow(artist, id));
  });
}

const ownWindow = (artist: ArtistRef, id: string) =>
  and(eq(workWindows.id, id), eq(workWindows.artistId, artist.id));

type WindowFacts = Omit<WorkWindowBody, 'dateLabel'> & { readonly dateLabel?: string | null };

function columnsOf({ city, venue, dateLabel, ...facts }: WindowFacts) {
  return {
    ...facts,
    ...cityColumns(city),
    venue: venue || null,
    dateLabel: dateLabel || null,
    // A changed window counts as new, so that clients with an alert are notified of the new dates too.
    createdAt: isoNow(),
  };
}

function canBeAnnounced({ timezone }: ArtistRef, { kind, city, startsAt, endsAt }: WindowFacts): boolean {
  if (kind === 'GUEST_SPOT' && !city) return false;
  if (!startsAt || !endsAt) return true;
  const days = daysBetweenKeys(toDateKey(timezone, startsAt), toDateKey(timezone, endsAt));
  return Date.parse(endsAt) >= Date.parse(startsAt) && days <= PERIOD_MAX_DAYS;
}

/**
 * Puts the days of a convention with walk-ins on the walk-in board. Days that are already there keep their
 * row, and with it the claims of clients.
 */
async function openWalkIns(tx: Database, zone: string, window: WindowRow): Promise<void> {
  const known = await tx.select().from(openSlots).where(eq(openSlots.windowId, window.id));
  const left = new Map(known.map((slot) => [toDateKey(zone, slot.startsAt), slot.id]));
  for (const hours of walkInDays(zone, window)) {
    const day = toDateKey(zone, hours.startsAt);
    const id = left.get(day);
    left.delete(day);
    if (id) await tx.update(openSlots).set(hours).where(eq(openSlots.id, id));
    else {
      await tx
        .insert(openSlots)
        .values({ ...hours, artistId: window.artistId, windowId: window.id, kind: 'HOURS' });
    }
  }
  if (left.size) await removeWalkIns(tx, inArray(openSlots.id, [...left.values()]));
}

/** Takes days of a convention off the walk-in board, and notifies the clients who asked for them. */
async function removeWalkIns(tx: Database, where: SQL | undefined): Promise<void> {
  await tellWhoWantedThem(tx, where);
  await tx.delete(openSlots).where(where);
}

/** Returns the hours of each day of the convention, from its start time to its end time. */
function walkInDays(zone: string, { kind, walkIns, startsAt, endsAt }: WindowRow) {
  if (kind !== 'CONVENTION' || !walkIns || !startsAt || !endsAt) return [];
  const [opens, closes] = [startsAt, endsAt].map((time) => minutesOfDay(zone, time));
  const span = { start: Date.parse(startsAt), end: Date.parse(endsAt) };
  return daysOf(zone, span).map(({ key }) => ({
    startsAt: dateKeyToInstant(zone, key, opens).toISOString(),
    endsAt: dateKeyToInstant(zone, key, closes > opens ? closes : DAY_MIN).toISOString(),
  }));
}
