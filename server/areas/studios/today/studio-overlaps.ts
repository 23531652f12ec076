/** Conflicts among the upcoming appointments of a studio. */
import { and, eq, exists, gt, inArray, isNull, or, sql, type SQL } from 'drizzle-orm';
import { alias } from 'drizzle-orm/pg-core';
import type { Instant } from '../../../../contract/shared.ts';
import { instantOf } from '../../../base/clock.ts';
import { boundingSpan, spanOf, type Span } from '../../../calendar/spans.ts';
import { isAbsent, readStudioCalendar, type StudioTimes } from '../../../calendar/studio-times.ts';
import type { Database } from '../../../database/connect.ts';
import { isAnyOf } from '../../../database/is-any-of.ts';
import { calendarEntries } from '../../../database/schema/calendar.ts';
import { studioGuests } from '../../../database/schema/studios.ts';
import { inTheWayOf, readSessions, type Session } from '../agenda/studio-entries.ts';

interface Overlap {
  readonly id: string;
  /** Whether a station or an artist is double-booked. */
  readonly what: 'STATION' | 'ARTIST';
  /** Null if an artist is double-booked, or if all stations are taken and there is more than one. */
  readonly station: string | null;
  readonly artist: string | null;
  /**
   * The artists who need the same station, or the clients of a double-booked artist. Null for clients in
   * other studios, for privacy.
   */
  readonly names: readonly (string | null)[];
  readonly startsAt: Instant;
  readonly endsAt: Instant;
}

interface Conflicts {
  readonly overlaps: readonly Overlap[];
  /** Appointments whose artist will be away. */
  readonly absent: readonly Session[];
}

/** Upcoming appointments that conflict with something else, and those whose artist will be away. */
export async function comingConflicts(db: Database, studio: StudioTimes): Promise<Conflicts> {
  const start = Date.now();
  const { id: studioId, stays, plans } = studio;
  const travellers = [...Object.keys(stays), ...Object.keys(plans).filter((person) => plans[person].length)];
  const mayBeAbsent = or(calendarEntries.placeLost, isAnyOf(calendarEntries.personId, travellers));
  return {
    overlaps: await overlapsAmong(
      db,
      studio,
      await readSessions(db, studioId, { start }, mayOverlap(db, studio)),
    ),
    absent: (await readSessions(db, studioId, { start }, mayBeAbsent))
      .filter((session) => spanOf(session).start > start)
      .filter((session) => session.placeLost || isAbsent(studio, session.personId, spanOf(session))),
  };
}

/**
 * Matches the appointments that can have a conflict: those saved despite one, those that overlap such an
 * appointment of the same artist, those without a station, and those at a station reserved for a guest.
 */
function mayOverlap(db: Database, { id: studioId, stationsEnabled }: StudioTimes): SQL | undefined {
  const { personId, stationId, span, forced } = calendarEntries;
  const other = alias(calendarEntries, 'other');
  const elsewhere = db
    .select()
    .from(other)
    .where(
      and(
        other.forced,
        gt(other.endsAt, sql`now()`),
        eq(other.personId, personId),
        sql`${other.span} && ${span}`,
      ),
    );
  const promised = db
    .select({ id: studioGuests.stationId })
    .from(studioGuests)
    .where(and(eq(studioGuests.studioId, studioId), gt(studioGuests.endsAt, sql`now()`)));
  return or(
    forced,
    exists(elsewhere),
    stationsEnabled ? or(isNull(stationId), inArray(stationId, promised)) : undefined,
  );
}

async function overlapsAmong(
  db: Database,
  studio: StudioTimes,
  sessions: readonly Session[],
): Promise<Overlap[]> {
  if (!sessions.length) return [];
  const during = boundingSpan(sessions.map(spanOf));
  const people = [...new Set(sessions.map(({ personId }) => personId))];
  const calendar = await readStudioCalendar(db, studio, people, during);
  const { chairs, stationNames } = calendar;
  const overlaps = new Map<string, Overlap>();
  const add = (session: Session, other: Span & { entryId: string | null }, what: OverlapTexts) => {
    // Each overlap is found twice, once from either session.
    const id = [session.id, other.entryId ?? other.start].sort().join(':');
    if (overlaps.has(id)) return;
    const { start, end } = spanOf(session);
    const [startsAt, endsAt] = [Math.max(start, other.start), Math.min(end, other.end)].map(instantOf);
    overlaps.set(id, { id, artist: session.artistName, startsAt, endsAt, ...what });
  };
  // Start with the appointments that were saved despite a conflict: the overlap is described from their side.
  for (const session of sessions.toSorted((one, other) => Number(other.forced) - Number(one.forced))) {
    const { seated, taken } = inTheWayOf(calendar, session);
    const station = stationNames.get(session.stationId ?? (chairs.length === 1 ? chairs[0] : null)) ?? null;
    for (const other of seated) {
      add(session, other, { what: 'STATION', station, names: [session.artistName, other.who] });
    }
    for (const other of taken) {
      const client = other.studioId === studio.id ? other.who : null;
      add(session, other, { what: 'ARTIST', station: null, names: [session.clientName, client] });
    }
  }
  return [...overlaps.values()];
}

type OverlapTexts = Pick<Overlap, 'what' | 'station' | 'names'>;
