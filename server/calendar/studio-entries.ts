/** What a studio's agenda holds. */
import { and, eq, sql } from 'drizzle-orm';
import { instantOf } from '../clock.ts';
import type { Database } from '../database/connect.ts';
import { users } from '../database/schema/accounts.ts';
import { artists } from '../database/schema/artists.ts';
import { calendarEntries } from '../database/schema/calendar.ts';
import { meets, takesTime, type EntryRow } from './entries.ts';
import { overlap, spanOf, type Span } from './spans.ts';
import { isAbsent, readStudioCalendar, studioConflicts, type StudioCalendar } from './studio-times.ts';

type Session = Pick<
  EntryRow,
  'id' | 'personId' | 'startsAt' | 'endsAt' | 'clientName' | 'title' | 'stationId' | 'forced'
> & {
  /** Also after the artist has left. Null for what is no appointment. */
  readonly artistName: string | null;
};

export interface StudioEntry extends Omit<Session, 'forced'> {
  readonly kind: EntryRow['kind'];
  /** Can't take place as it stands. */
  readonly conflict: boolean;
}

/**
 * The studio's appointments that touch the span, and whatever else takes these people's time: that says no more
 * than when. The earliest come first.
 */
export async function readStudioEntries(
  db: Database,
  studioId: string,
  personIds: readonly string[],
  span: Span,
): Promise<StudioEntry[]> {
  const calendar = await readStudioCalendar(db, studioId, personIds, span);
  if (!calendar) return [];
  const sessions = await readSessions(db, studioId, span);
  const known = new Set<string | null>(sessions.map(({ id }) => id));
  const appointments = sessions.map(({ forced, ...session }): StudioEntry => {
    const conflict = isDouble(calendar, session) || (forced && breaksRules(calendar, session));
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
  return [...appointments, ...blocks].sort((one, other) => (one.startsAt < other.startsAt ? -1 : 1));
}

function readSessions(db: Database, studioId: string, during: Span): Promise<Session[]> {
  const { id, personId, startsAt, endsAt, clientName, title, stationId, forced } = calendarEntries;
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
      artistName: sql<string>`coalesce(${artists.displayName}, ${users.name})`,
    })
    .from(calendarEntries)
    .innerJoin(users, eq(users.id, personId))
    .leftJoin(artists, eq(artists.userId, personId))
    .where(
      and(
        eq(calendarEntries.studioId, studioId),
        eq(calendarEntries.kind, 'BOOKING'),
        meets(during),
        takesTime,
      ),
    );
}

type Planned = Pick<Session, 'id' | 'personId' | 'stationId' | 'startsAt' | 'endsAt'>;

/** One of two in a chair, of a person in two places, or of somebody who isn't there. */
function isDouble({ studio, people, sitters }: StudioCalendar, session: Planned): boolean {
  const { id, personId, stationId } = session;
  const span = spanOf(session);
  const inTheWay = (other: Span & { entryId: string | null }) =>
    other.entryId !== null && other.entryId !== id && overlap(other, span);
  return (
    sitters.some((other) => stationId !== null && other.stationId === stationId && inTheWay(other)) ||
    (people.get(personId)?.taken.some(inTheWay) ?? false) ||
    isAbsent(studio, personId, span)
  );
}

const breaksRules = (calendar: StudioCalendar, session: Planned) =>
  studioConflicts(calendar, { ...session, ignoreEntryId: session.id }).length > 0;
