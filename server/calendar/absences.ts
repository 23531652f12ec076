import { and, eq } from 'drizzle-orm';
import type { ArtistRef } from '../auth/person.ts';
import type { Database } from '../database/connect.ts';
import { calendarEntries } from '../database/schema/calendar.ts';
import { daysOf } from './days.ts';
import { beginsWithin, isLiveBooking, type EntryRow } from './entries.ts';
import { spanOf } from './spans.ts';
import { isAbsent, readStudio } from './studio-times.ts';
import { readDaysOff } from './working-week.ts';

type Session = Pick<EntryRow, 'id' | 'startsAt' | 'endsAt' | 'clientName' | 'studioId'>;

/** The appointments to come for which their artist won't be there: on days off, or while a studio knows them elsewhere. */
export async function missedSessions(db: Database, artist: ArtistRef): Promise<Session[]> {
  const { userId, timezone } = artist;
  const { id, personId, startsAt, endsAt, clientName, studioId } = calendarEntries;
  const coming = await db
    .select({ id, startsAt, endsAt, clientName, studioId })
    .from(calendarEntries)
    .where(and(eq(personId, userId), isLiveBooking, beginsWithin({ start: Date.now() })))
    .orderBy(startsAt);
  if (!coming.length) return [];
  const daysOff = await readDaysOff(db, artist);
  const isOff = (session: Session) =>
    daysOf(timezone, spanOf(session)).some(({ key }) =>
      daysOff.some(({ startsOn, endsOn }) => startsOn <= key && key <= endsOn),
    );
  const studioIds = new Set(coming.flatMap((session) => session.studioId ?? []));
  const studios = await Promise.all([...studioIds].map((each) => readStudio(db, each)));
  const isElsewhere = (session: Session) =>
    studios.some((studio) => studio?.id === session.studioId && isAbsent(studio, userId, spanOf(session)));
  return coming.filter((session) => isOff(session) || isElsewhere(session));
}
