/** The guest spots and conventions that an artist announces. */
import { and, eq, inArray, sql } from 'drizzle-orm';
import { PERIOD_MAX_DAYS } from '../../contract/limits.ts';
import type { WorkWindow, WorkWindowBody } from '../../contract/settings.ts';
import { dateKeyToInstant, daysBetweenKeys, minutesOfDay, toDateKey } from '../../src/app/domain/day-keys.ts';
import { cityColumns } from '../artists/derived-columns.ts';
import type { ArtistRef } from '../auth/person.ts';
import { daysOf } from '../calendar/days.ts';
import { fromNow } from '../clock.ts';
import type { Database } from '../database/connect.ts';
import { openSlots, workWindows } from '../database/schema/calendar.ts';
import { Refusal } from '../errors.ts';
import { followJourney } from '../exchange/changed-places.ts';

type WindowRow = typeof workWindows.$inferSelect;

/** Without those that are over. */
export async function readWindows(db: Database, artistId: string): Promise<WorkWindow[]> {
  const { startsAt, endsAt } = workWindows;
  const rows = await db
    .select()
    .from(workWindows)
    .where(and(eq(workWindows.artistId, artistId), sql`coalesce(${endsAt}, ${startsAt}, 'infinity') > now()`))
    .orderBy(startsAt);
  return rows.map(({ dateLabel, ...row }) => ({ ...row, dateLabel: dateLabel ?? undefined }));
}

/** Changes the window with this id, or announces a new one. */
export async function saveWindow(
  db: Database,
  artist: ArtistRef,
  body: WorkWindowBody,
  id?: string,
): Promise<void> {
  const { city, venue, dateLabel, ...rest } = body;
  refuseOddDates(artist, body);
  if (body.kind === 'GUEST_SPOT' && !city) throw new Refusal('INVALID');
  const values = {
    ...rest,
    ...cityColumns(city),
    venue: venue || null,
    dateLabel: dateLabel || null,
    // Whoever waits for it is told of the new dates, too.
    createdAt: fromNow(),
  };
  await db.transaction(async (tx) => {
    const [window] = id
      ? await tx.update(workWindows).set(values).where(ownWindow(artist, id)).returning()
      : await tx
          .insert(workWindows)
          .values({ ...values, artistId: artist.id })
          .returning();
    if (!window) throw new Refusal('NOT_FOUND');
    await openWalkIns(tx, artist.timezone, window);
    if (id) await followJourney(tx, artist.userId, id);
  });
}

/** Appointments that were made for it stay where they were agreed on. */
export async function removeWindow(db: Database, artist: ArtistRef, id: string): Promise<void> {
  await db.delete(workWindows).where(ownWindow(artist, id));
}

const ownWindow = (artist: ArtistRef, id: string) =>
  and(eq(workWindows.id, id), eq(workWindows.artistId, artist.id));

function refuseOddDates({ timezone }: ArtistRef, { startsAt, endsAt }: WorkWindowBody): void {
  if (!startsAt || !endsAt) return;
  const days = daysBetweenKeys(toDateKey(timezone, startsAt), toDateKey(timezone, endsAt));
  if (Date.parse(endsAt) < Date.parse(startsAt) || days > PERIOD_MAX_DAYS) throw new Refusal('INVALID');
}

/** Puts the days of a convention with walk-ins on their board. Those that people have asked for stay the same ones. */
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
  if (left.size) await tx.delete(openSlots).where(inArray(openSlots.id, [...left.values()]));
}

/** From the hour at which the convention begins to the one at which it ends, on each of its days. */
function walkInDays(zone: string, { kind, walkIns, startsAt, endsAt }: WindowRow) {
  if (kind !== 'CONVENTION' || !walkIns || !startsAt || !endsAt) return [];
  const [opens, closes] = [startsAt, endsAt].map((time) => minutesOfDay(zone, time));
  const span = { start: Date.parse(startsAt), end: Date.parse(endsAt) };
  return daysOf(zone, span).map(({ key }) => ({
    startsAt: dateKeyToInstant(zone, key, opens).toISOString(),
    endsAt: dateKeyToInstant(zone, key, closes > opens ? closes : 24 * 60).toISOString(),
  }));
}
