/**
 * The directory shows first who can be sat with first. That stands in the artists' calendars, far too many to
 * read for each visitor, so the date is kept with the artist and looked up anew by and by.
 */
import { and, asc, gt, sql } from 'drizzle-orm';
import type { Instant } from '../../../contract/shared.ts';
import { nextAvailability, type NextAvailability } from '../../artists/next-availability.ts';
import { instantOf, isPast, MINUTE } from '../../base/clock.ts';
import type { Database } from '../../database/connect.ts';
import { artists } from '../../database/schema/artists.ts';

/** Who has time now and who has time in some minutes are equals. */
const STEP = 30 * MINUTE;

/** Stands for the next start, which would have to be written anew at each step. */
const NOW = '2000-01-01T00:00:00.000Z';

/** After every date, and before those who take nobody. */
const TO_BE_AGREED = '9000-01-01T00:00:00.000Z';

/** The place in the order. Who takes clients but has no day to name stands behind all who have one. */
export function dateToSit({ hint, from }: NextAvailability): Instant | null {
  if (!from) return null;
  // Books that are to open today are still closed.
  if (!hint?.startsAt || (hint.kind === 'BOOKS_OPENING' && isPast(from))) return TO_BE_AGREED;
  const date = Math.floor(Date.parse(from) / STEP) * STEP;
  return date < Date.now() + STEP ? NOW : instantOf(date);
}

const AT_ONCE = 100;
const A_ROUND = 1000;

/** Before every id. */
const START = '00000000-0000-0000-0000-000000000000';

/** Where the last round stopped. */
let reached = START;

/** Looks up the next artists in turn, so that everybody comes round within minutes. */
export async function refreshNextDates(db: Database): Promise<void> {
  for (let done = 0; done < A_ROUND; done += AT_ONCE) {
    const rows = await db
      .select({ id: artists.id })
      .from(artists)
      .where(and(artists.published, gt(artists.id, reached)))
      .orderBy(asc(artists.id))
      .limit(AT_ONCE);
    const ids = rows.map(({ id }) => id);
    await storeNextDates(db, ids);
    reached = ids.at(-1) ?? START;
    if (ids.length < AT_ONCE) {
      reached = START;
      return;
    }
  }
}

async function storeNextDates(db: Database, ids: readonly string[]): Promise<void> {
  const next = await nextAvailability(db, ids);
  const dates = ids.map((id) => {
    const availability = next.get(id);
    return availability ? dateToSit(availability) : null;
  });
  await db.execute(sql`
    UPDATE ${artists} SET next_date = found.next_date
    FROM unnest(${sql.param([...ids])}::uuid[], ${sql.param(dates)}::timestamptz[]) AS found(id, next_date)
    WHERE ${artists.id} = found.id AND ${artists.nextDate} IS DISTINCT FROM found.next_date`);
}
