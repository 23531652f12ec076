import { and, eq } from 'drizzle-orm';
import type { BlockTimeBody } from '../../../contract/calendar.ts';
import { addMinutes } from '../../base/clock.ts';
import { HttpError } from '../../base/errors.ts';
import { hasBegun } from '../../calendar/availability.ts';
import { lockCalendar, refuseClash, settleCalendar } from '../../calendar/calendar-writes.ts';
import type { Database } from '../../database/connect.ts';
import { calendarEntries } from '../../database/schema/calendar.ts';

/** Blocks time in the person's calendar for anything other than an appointment. */
export function blockTime(
  db: Database,
  personId: string,
  { startsAt, durationMin, note }: BlockTimeBody,
): Promise<void> {
  if (hasBegun(startsAt)) throw new HttpError('IN_THE_PAST');
  const time = { personId, startsAt, endsAt: addMinutes(startsAt, durationMin) };
  return db.transaction(async (tx) => {
    await lockCalendar(tx, personId);
    await refuseClash(tx, { ...time, isBlock: true });
    await tx.insert(calendarEntries).values({ ...time, kind: 'BLOCK', notes: note || null });
    await settleCalendar(tx, personId);
  });
}

/** Removes a block. Succeeds if it is already gone. */
export async function unblockTime(db: Database, personId: string, id: string): Promise<void> {
  const { id: entryId, personId: owner, kind } = calendarEntries;
  await db.delete(calendarEntries).where(and(eq(entryId, id), eq(owner, personId), eq(kind, 'BLOCK')));
}
