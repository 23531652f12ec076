import { and, eq, gt } from 'drizzle-orm';
import type { Instant } from '../../../contract/shared.ts';
import { isBooking } from '../../calendar/entries.ts';
import type { Database } from '../../database/connect.ts';
import { calendarEntries } from '../../database/schema/calendar.ts';
import type { CalendarEvent } from '../../outbox/calendar-file.ts';
import { placeLine, workplacesOf } from '../../workplaces/workplace.ts';

/** Returns the artist's appointments that end after `since`, as events for external calendars. */
export async function ownEvents(db: Database, personId: string, since: Instant): Promise<CalendarEvent[]> {
  const entries = await db
    .select()
    .from(calendarEntries)
    .where(and(eq(calendarEntries.personId, personId), isBooking, gt(calendarEntries.endsAt, since)))
    .orderBy(calendarEntries.startsAt);
  const workplaces = await workplacesOf(db, entries);
  return entries.map(({ id, startsAt, endsAt, clientName, title }, index) => ({
    id,
    startsAt,
    endsAt,
    title: [clientName, title].filter(Boolean).join(' · ') || 'Vellora',
    place: placeLine(workplaces[index]),
  }));
}
