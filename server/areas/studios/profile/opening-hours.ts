import { eq, sql } from 'drizzle-orm';
import type { HoursRule, Weekday } from '../../../../contract/shared.ts';
import type { OpeningHoursBody } from '../../../../contract/studios.ts';
import { daysOf, openHours } from '../../../calendar/days.ts';
import { contains, spanOf } from '../../../calendar/spans.ts';
import { readStudio } from '../../../calendar/studio-times.ts';
import { changedWeek } from '../../../calendar/working-week.ts';
import type { Database } from '../../../database/connect.ts';
import { studioHours } from '../../../database/schema/studios.ts';
import { lockStudio } from '../../../workplaces/lock.ts';
import { readSessions } from '../agenda/studio-entries.ts';

/** Returns the studio's opening hours. If there are none, no day counts as closed. */
export function readOpeningHours(db: Database, studioId: string): Promise<HoursRule[]> {
  const { weekday, startMin, endMin } = studioHours;
  return db
    .select({ weekday: sql<Weekday>`${weekday}`, startMin, endMin })
    .from(studioHours)
    .where(eq(studioHours.studioId, studioId))
    .orderBy(weekday);
}

/** Replaces the studio's weekly hours. Existing appointments don't move. */
export async function saveOpeningHours(
  db: Database,
  studioId: string,
  change: OpeningHoursBody,
): Promise<void> {
  await db.transaction(async (tx) => {
    await lockStudio(tx, studioId);
    const rules = changedWeek(await readOpeningHours(tx, studioId), change);
    await tx.delete(studioHours).where(eq(studioHours.studioId, studioId));
    const rows = rules.map(({ weekday, startMin, endMin }) => ({ studioId, weekday, startMin, endMin }));
    if (rows.length) await tx.insert(studioHours).values(rows);
  });
}

/** Counts the studio's upcoming appointments that aren't completely within its opening hours. */
export async function countOutsideHours(db: Database, studioId: string): Promise<number> {
  const studio = await readStudio(db, studioId);
  if (!studio.hours.length) return 0;
  const start = Date.now();
  const coming = (await readSessions(db, studioId, { start }))
    .map(spanOf)
    .filter((span) => span.start > start);
  return coming.filter((span) => !contains(openHours(studio, daysOf(studio.zone, span)), span)).length;
}
