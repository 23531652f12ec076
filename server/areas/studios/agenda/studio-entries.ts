import { and, eq, sql, type SQL } from 'drizzle-orm';
import { instantOf } from '../../../base/clock.ts';
import { spareChairs, type Occupancy } from '../../../calendar/chair-occupancy.ts';
import { daysOf } from '../../../calendar/days.ts';
import { isBooking, overlapsSpan, type EntryRow } from '../../../calendar/entries.ts';
import type { Taken } from '../../../calendar/person-calendar.ts';
import { overlap, spanOf, subtract, type Span } from '../../../calendar/spans.ts';
import {
  bookableTimes,
  isAbsent,
  readStudioCalendar,
  studioConflicts,
  type StudioCalendar,
  type StudioTimes,
} from '../../../calendar/studio-times.ts';
import type { Database } from '../../../database/connect.ts';
import { users } from '../../../database/schema/accounts.ts';
import { artists } from '../../../database/schema/artists.ts';
import { calendarEntries } from '../../../database/schema/calendar.ts';

export type Session = Pick<
  EntryRow,
  'id' | 'personId' | 'startsAt' | 'endsAt' | 'clientName' | 'title' | 'stationId' | 'forced' | 'placeLost'
> & {
  /** Still known after the artist has left the studio. Null for blocked time. */
  readonly artistName: string | null;
};

export interface StudioEntry extends Omit<Session, 'forced' | 'placeLost'> {
  readonly kind: EntryRow['kind'];
  /** Whether the appointment can't take place as planned. */
  readonly conflict: boolean;
}

/**
 * Returns the studio's appointments that overlap the span, and all other times at which `personIds` are busy,
 * without details. Sorted by start. `timeOff` lists when each of these people can't be booked in the studio.
 */
export async function readStudioEntries(
  db: Database,
  studio: StudioTimes,
  personIds: readonly string[],
  span: Span,
): Promise<{ entries: StudioEntry[]; timeOff: Map<string, Span[]> }> {
  const calendar = await readStudioCalendar(db, studio, personIds, span);
  const sessions = await readSessions(db, studio.id, span);
  const known = new Set<string | null>(sessions.map(({ id }) => id));
  const appointments = sessions.map(({ forced, placeLost, ...session }): StudioEntry => {
    const conflict = placeLost || isDouble(calendar, session) || (forced && breaksRules(calendar, session));
    return { ...session, kind: 'BOOKING', conflict };
  });
  const blocks = [...calendar.people.values()]
    .flatMap(({ taken }) => taken)
    .filter(({ entryId }) => !known.has(entryId))
    .map(({ personId, entryId, start, end }): StudioEntry => {
      const nothing = { clientName: null, title: null, stationId: null, artistName: null };
      const time = { startsAt: instantOf(start), endsAt: instantOf(end) };
      const id = entryId ?? `${personId}:${start}`;
      return { ...nothing, ...time, id, personId, kind: 'BLOCK', conflict: false };
    });
  const days = daysOf(studio.zone, span);
  return {
    entries: [...appointments, ...blocks].sort((one, other) => (one.startsAt < other.startsAt ? -1 : 1)),
    timeOff: new Map(
      [...calendar.people].map(([id, person]) => [
        id,
        subtract(days, bookableTimes(studio, id, person, days)),
      ]),
    ),
  };
}

/** The studio's appointments that overlap the span, earliest first. */
export function readSessions(
  db: Database,
  studioId: string,
  during: Parameters<typeof overlapsSpan>[0],
  where?: SQL,
): Promise<Session[]> {
  const { id, personId, startsAt, endsAt, clientName, title, stationId, forced, placeLost } = calendarEntries;
  return db
    .select({
      id,
      personId,
      startsAt,
      endsAt,
      clientName,
      title,
      stationId,
      forced,
      placeLost,
      artistName: sql<string>`coalesce(${artists.displayName}, ${users.name})`,
    })
    .from(calendarEntries)
    .innerJoin(users, eq(users.id, personId))
    .leftJoin(artists, eq(artists.userId, personId))
    .where(and(eq(calendarEntries.studioId, studioId), isBooking, overlapsSpan(during), where))
    .orderBy(startsAt, id);
}

type Planned = Pick<Session, 'id' | 'personId' | 'stationId' | 'startsAt' | 'endsAt'>;

/**
 * Returns what an appointment conflicts with: other artists at its station, and the artist's other entries at
 * that time. If the appointment has no station because all are taken, returns the first artist who has one.
 */
export function inTheWayOf(
  { people, occupancies, chairs }: Pick<StudioCalendar, 'people' | 'occupancies' | 'chairs'>,
  session: Planned,
): { readonly seated: readonly Occupancy[]; readonly taken: readonly Taken[] } {
  const { id, personId, stationId } = session;
  const span = spanOf(session);
  const meetsIt = (other: Span & { entryId: string | null }) => other.entryId !== id && overlap(other, span);
  const others = occupancies.filter((other) => other.personId !== personId && meetsIt(other));
  const { spare, standing } = spareChairs(chairs, others);
  const isFull = chairs.length > 0 && spare.length <= standing.length;
  const inChair = others.filter((other) => other.stationId === stationId);
  const first = others.find((other) => other.stationId) ?? others.at(0);
  return {
    seated: stationId ? inChair : isFull && first ? [first] : [],
    taken: people.get(personId)?.taken.filter((other) => other.entryId !== null && meetsIt(other)) ?? [],
  };
}

/** Whether the station is taken, or the artist is booked elsewhere or away. */
function isDouble(calendar: StudioCalendar, session: Planned): boolean {
  const { seated, taken } = inTheWayOf(calendar, session);
  return seated.length + taken.length > 0 || isAbsent(calendar.studio, session.personId, spanOf(session));
}

const breaksRules = (calendar: StudioCalendar, session: Planned) =>
  studioConflicts(calendar, { ...session, ignoreEntryId: session.id }).length > 0;
