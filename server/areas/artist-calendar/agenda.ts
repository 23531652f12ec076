/** Counts and lists appointments and empty guest spot days, for the overviews of artists and studios. */
import { and, eq, type SQL } from 'drizzle-orm';
import { toDateKey, type DateKey } from '../../../src/app/domain/dates/day-keys.ts';
import type { ArtistRef } from '../../auth/person.ts';
import { freeTime } from '../../calendar/availability.ts';
import { daysOf } from '../../calendar/days.ts';
import { beginsWithin, isBooking, isLiveBooking, type EntryRow } from '../../calendar/entries.ts';
import { publishedSlots } from '../../calendar/open-slots.ts';
import { overlap, type Span } from '../../calendar/spans.ts';
import type { Database } from '../../database/connect.ts';
import { calendarEntries } from '../../database/schema/calendar.ts';
import { readStays } from './day-records.ts';
import { MIN_GAP_MINUTES } from './gaps.ts';

/** Counts the person's appointments that start within the span, including completed ones. */
export function countAppointments(db: Database, personId: string, span: Span): Promise<number> {
  return db.$count(
    calendarEntries,
    and(eq(calendarEntries.personId, personId), isBooking, beginsWithin(span)),
  );
}

const isComing = (personId: string, where?: SQL) =>
  and(eq(calendarEntries.personId, personId), isLiveBooking, beginsWithin({ start: Date.now() }), where);

/** Returns a person's upcoming appointments, earliest first. */
export function comingSessions(db: Database, personId: string, where?: SQL): Promise<EntryRow[]> {
  return db.select().from(calendarEntries).where(isComing(personId, where)).orderBy(calendarEntries.startsAt);
}

/** Counts a person's upcoming appointments in a studio. */
export function countComing(db: Database, personId: string, studioId: string): Promise<number> {
  return db.$count(calendarEntries, isComing(personId, eq(calendarEntries.studioId, studioId)));
}

/** Returns the days of the artist's guest spots that have free time, but no appointments or open slots yet. */
export async function emptyGuestDays(
  db: Database,
  { id, userId, timezone }: ArtistRef,
  span: Span,
): Promise<{ date: DateKey; city: string }[]> {
  const stays = await readStays(db, id, span);
  if (!stays.length) return [];
  const appointments = await db
    .select({ startsAt: calendarEntries.startsAt })
    .from(calendarEntries)
    .where(and(eq(calendarEntries.personId, userId), isBooking, beginsWithin(span)));
  const published = await publishedSlots(db, id, span);
  const settled = new Set(
    [...appointments, ...published].map(({ startsAt }) => toDateKey(timezone, startsAt)),
  );
  const free = await freeTime(db, userId, span, MIN_GAP_MINUTES);
  const isFree = (day: Span) => free.some((stretch) => overlap(stretch, day));
  return daysOf(timezone, span).flatMap((day) => {
    const stay = stays.find((each) => overlap(each, day));
    const isOwn = stay?.context.kind === 'GUEST_SPOT' && !stay.studioId;
    return isOwn && !settled.has(day.key) && isFree(day) ? { date: day.key, city: stay.context.city } : [];
  });
}
