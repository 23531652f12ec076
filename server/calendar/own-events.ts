import { and, eq, gt } from 'drizzle-orm';
import type { Instant } from '../../contract/shared.ts';
import type { Database } from '../database/connect.ts';
import { calendarEntries } from '../database/schema/calendar.ts';
import type { CalendarEvent } from './calendar-file.ts';
import { takesTime } from './entries.ts';
import { placeLine, placesOf } from './places.ts';

/** An artist's appointments that end after this moment, as the artist's other calendars show them. */
export async function ownEvents(db: Database, personId: string, since: Instant): Promise<CalendarEvent[]> {
  const { id, startsAt, endsAt, clientName, title } = calendarEntries;
  const entries = await db
    .select({ id, startsAt, endsAt, clientName, title })
    .from(calendarEntries)
    .where(
      and(
        eq(calendarEntries.personId, personId),
        eq(calendarEntries.kind, 'BOOKING'),
        takesTime,
        gt(endsAt, since),
      ),
    )
    .orderBy(startsAt);
  const places = await placesOf(
    db,
    entries.map((entry) => entry.id),
  );
  return entries.map(({ clientName, title, ...entry }) => ({
    ...entry,
    title: [clientName, title].filter(Boolean).join(' · ') || 'Vellora',
    place: placeLine(places.get(entry.id)),
  }));
}
