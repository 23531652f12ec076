/**
 * The directory sorts artists by their next available date. Reading it from the calendars is too slow for each request,
 * so the date is stored with the artist and refreshed in the background.
 */
import { and, asc, gt, sql } from 'drizzle-orm';
import type { Instant } from '../../../contract/shared.ts';
import { nextAvailability, type NextAvailability } from '../../artists/next-availability.ts';
import { instantOf, isPast, MINUTE } from '../../base/clock.ts';
import type { Database } from '../../database/connect.ts';
import { artists } from '../../database/schema/artists.ts';

/** Dates are rounded to this step, so that a difference of minutes doesn't affect the order. */
const STEP = 30 * MINUTE;

/** Sorts after all real dates, but before artists who accept no clients. */
const TO_BE_AGREED = '9000-01-01T00:00:00.000Z';

/** Returns the date by which an artist is sorted. Null if they accept no clients. */
export function sortingDate({ hint, from }: NextAvailability): Instant | null {
  if (!from) return null;
  // Books that open later today are still closed.
  if (!hint?.startsAt || (hint.kind === 'BOOKS_OPENING' && isPast(from))) return TO_BE_AGREED;
  return instantOf(Math.floor(Date.parse(from) / STEP) * STEP);
}

const BATCH_SIZE = 100;
const MAX_PER_RUN = 1000;

/** Sorts before every id. */
const START = '00000000-0000-0000-0000-000000000000';

/** Id of the last artist that the previous run refreshed. */
let reached = START;

/** Refreshes the next artists in turn, so that each one is updated every few minutes. */
export async function refreshNextDates(db: Database): Promise<void> {
  for (let done = 0; done < MAX_PER_RUN; done += BATCH_SIZE) {
    const rows = await db
      .select({ id: artists.id })
      .from(artists)
      .where(and(artists.published, gt(artists.id, reached)))
      .orderBy(asc(artists.id))
      .limit(BATCH_SIZE);
    const ids = rows.map(({ id }) => id);
    await storeNextDates(db, ids);
    reached = ids.at(-1) ?? START;
    if (ids.length < BATCH_SIZE) {
      reached = START;
      return;
    }
  }
}

async function storeNextDates(db: Database, ids: readonly string[]): Promise<void> {
  const next = await nextAvailability(db, ids);
  const dates = ids.map((id) => {
    const availability = next.get(id);
    return availability ? sortingDate(availability) : null;
  });
  await db.execute(sql`
    UPDATE ${artists} SET next_date = found.next_date
    FROM unnest(${sql.param([...ids])}::uuid[], ${sql.param(dates)}::timestamptz[]) AS found(id, next_date)
    WHERE ${artists.id} = found.id AND ${artists.nextDate} IS DISTINCT FROM found.next_date`);
}
