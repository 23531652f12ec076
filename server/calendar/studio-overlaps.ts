/** What a studio has agreed to although it can't all take place. */
import { and, eq, exists, gt, inArray, isNull, or, sql, type SQL } from 'drizzle-orm';
import { alias } from 'drizzle-orm/pg-core';
import type { Instant } from '../../contract/shared.ts';
import { instantOf } from '../base/clock.ts';
import type { Database } from '../database/connect.ts';
import { calendarEntries } from '../database/schema/calendar.ts';
import { studioGuests } from '../database/schema/studios.ts';
import { around, spanOf, type Span } from './spans.ts';
import { inTheWayOf, readSessions, type Session } from './studio-entries.ts';
import { isAbsent, readStudioCalendar, type StudioTimes } from './studio-times.ts';

interface Overlap {
  readonly id: string;
  /** What two need at once. */
  readonly what: 'STATION' | 'ARTIST';
  /** Null for an artist, and when the last of several chairs is missing. */
  readonly station: string | null;
  readonly artist: string | null;
  /** Of the artists who need a chair, else of the clients: null in another studio, where they are nobody's business. */
  readonly names: readonly (string | null)[];
  readonly startsAt: Instant;
  readonly endsAt: Instant;
}

interface Conflicts {
  readonly overlaps: readonly Overlap[];
  /** Appointments of people who won't be there. */
  readonly absent: readonly Session[];
}

/** Of the appointments to come: those that can't take place beside something else, and those without their artist. */
export async function comingConflicts(db: Database, studio: StudioTimes): Promise<Conflicts> {
  const start = Date.now();
  const { id: studioId, stays, away } = studio;
  const travellers = [...Object.keys(stays), ...Object.keys(away).filter((person) => away[person].length)];
  const ofTravellers = travellers.length
    ? await readSessions(db, studioId, { start }, inArray(calendarEntries.personId, travellers))
    : [];
  return {
    overlaps: await overlapsAmong(
      db,
      studio,
      await readSessions(db, studioId, { start }, mayOverlap(db, studio)),
    ),
    absent: ofTravellers
      .filter((session) => spanOf(session).start > start)
      .filter((session) => isAbsent(studio, session.personId, spanOf(session))),
  };
}

/**
 * The only appointments that can be in each other's way: what was stored over a clash, also by another studio, what has
 * no chair, and what has one that is promised to a guest.
 */
function mayOverlap(db: Database, { id: studioId, hasStations }: StudioTimes): SQL | undefined {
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
    hasStations ? or(isNull(stationId), inArray(stationId, promised)) : undefined,
  );
}

async function overlapsAmong(
  db: Database,
  studio: StudioTimes,
  sessions: readonly Session[],
): Promise<Overlap[]> {
  if (!sessions.length) return [];
  const during = around(sessions.map(spanOf));
  const people = [...new Set(sessions.map(({ personId }) => personId))];
  const calendar = await readStudioCalendar(db, studio, people, during);
  const { chairs, stationNames } = calendar;
  const overlaps = new Map<string, Overlap>();
  const add = (session: Session, other: Span & { entryId: string | null }, what: OverlapTexts) => {
    // Each of the two meets the other.
    const id = [session.id, other.entryId ?? other.start].sort().join(':');
    if (overlaps.has(id)) return;
    const { start, end } = spanOf(session);
    const [startsAt, endsAt] = [Math.max(start, other.start), Math.min(end, other.end)].map(instantOf);
    overlaps.set(id, { id, artist: session.artistName, startsAt, endsAt, ...what });
  };
  // What was stored over a clash is named first.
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
