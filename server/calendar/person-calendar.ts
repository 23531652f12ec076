import { sql } from 'drizzle-orm';
import type { CalendarConflict, HoursRule } from '../../contract/shared.ts';
import { DEFAULT_TIME_ZONE } from '../../src/app/domain/dates/day-keys.ts';
import { DAY, instantOf, MINUTE } from '../base/clock.ts';
import type { Database } from '../database/connect.ts';
import { isAnyOf } from '../database/is-any-of.ts';
import { users } from '../database/schema/accounts.ts';
import { artists, artistSettings } from '../database/schema/artists.ts';
import { busyTimes, calendarEntries, unavailablePeriods, workingHours } from '../database/schema/calendar.ts';
import { dayOf, journeys } from '../workplaces/workplace.ts';
import type { Day, OpeningHours, Stay } from './days.ts';
import { overlapsSpan, takesTime } from './entries.ts';
import { subtract, widen, type Span } from './spans.ts';

/** A time that is taken in a person's calendar. */
export interface Taken extends Span {
  readonly personId: string;
  /** Id of the appointment or block. Null for days off and for times from a linked calendar. */
  readonly entryId: string | null;
  readonly kind: CalendarConflict['kind'];
  /** Whether this is an upcoming appointment, which needs a pause before and after it. */
  readonly live: boolean;
  /** The client, or the reason why the time is taken. */
  readonly who: string | null;
  /** Studio in which the appointment takes place. Null if there is none, or if the appointment has to be moved. */
  readonly studioId: string | null;
}

/** The data that determines a person's free time. */
export interface PersonCalendar extends OpeningHours {
  readonly journeys: readonly Stay[];
  readonly pause: number;
  readonly maxPerDay: number | null;
  readonly taken: readonly Taken[];
}

/** Milliseconds since the epoch, which are faster to parse and compare than strings. */
const ms = (moment: unknown) => sql<number>`(extract(epoch FROM ${moment}) * 1000)::float8`;

const HOURS = sql<HoursRule[]>`(
  SELECT coalesce(json_agg(json_build_object(
    'weekday', ${workingHours.weekday}, 'startMin', ${workingHours.startMin}, 'endMin', ${workingHours.endMin})), '[]')
  FROM ${workingHours} WHERE ${workingHours.personId} = ${users.id})`;

/**
 * Selects the journeys on which people also work on weekdays that are free at home: those of up to two weeks. Leaves out
 * journeys that are over before the span.
 */
function selectShortJourneys(db: Database, { start }: Span) {
  const all = journeys(db);
  const { artistId, startsAt, endsAt } = all;
  return sql<Stay[]>`(
    SELECT coalesce(json_agg(json_build_object('from', ${dayOf(startsAt)}, 'to', ${dayOf(endsAt)})), '[]') FROM ${all}
    WHERE ${artistId} = ${artists.id} AND ${endsAt} > ${instantOf(start - DAY)}
      AND ${endsAt} < ${startsAt} + interval '14 days')`;
}

/**
 * Returns the calendars of these people, with everything that overlaps the span. An empty span is enough to know their
 * working hours from then on. People who don't exist are missing.
 */
export async function readCalendars(
  db: Database,
  personIds: readonly string[],
  span: Span,
): Promise<Map<string, PersonCalendar>> {
  const people = await db
    .select({
      id: users.id,
      zone: artists.timezone,
      bufferMin: artistSettings.bufferMin,
      maxPerDay: artistSettings.maxPerDay,
      hours: HOURS,
      journeys: selectShortJourneys(db, span),
    })
    .from(users)
    .leftJoin(artists, sql`${artists.userId} = ${users.id}`)
    .leftJoin(artistSettings, sql`${artistSettings.artistId} = ${artists.id}`)
    .where(isAnyOf(users.id, personIds));

  const taken = Map.groupBy(await readTaken(db, personIds, span), ({ personId }) => personId);
  return new Map(
    people.map(({ id, zone, bufferMin, maxPerDay, hours, journeys }) => [
      id,
      {
        zone: zone ?? DEFAULT_TIME_ZONE,
        pause: (bufferMin ?? 0) * MINUTE,
        maxPerDay,
        hours,
        journeys,
        taken: taken.get(id) ?? [],
      },
    ]),
  );
}

async function readTaken(db: Database, personIds: readonly string[], span: Span): Promise<Taken[]> {
  const from = sql`${instantOf(span.start)}::timestamptz`;
  const to = sql`${instantOf(span.end)}::timestamptz`;
  const { id, personId, kind, status, startsAt, endsAt, studioId, placeLost } = calendarEntries;
  const zone = sql`coalesce(${artists.timezone}, ${DEFAULT_TIME_ZONE})`;
  const firstDay = sql`${unavailablePeriods.startsOn}::timestamp AT TIME ZONE ${zone}`;
  const lastDay = sql`(${unavailablePeriods.endsOn} + 1)::timestamp AT TIME ZONE ${zone}`;
  const { rows } = await db.execute<Taken & Record<string, unknown>>(sql`
    SELECT ${personId} AS "personId", ${id} AS "entryId",
      CASE ${kind} WHEN 'BOOKING' THEN 'APPOINTMENT' ELSE 'BLOCKED' END AS kind,
      ${kind} = 'BOOKING' AND ${status} <> 'COMPLETED' AS live,
      CASE ${kind} WHEN 'BOOKING' THEN ${calendarEntries.clientName} ELSE ${calendarEntries.notes} END AS who,
      CASE WHEN NOT ${placeLost} THEN ${studioId} END AS "studioId", ${ms(startsAt)} AS start, ${ms(endsAt)} AS end
    FROM ${calendarEntries}
    WHERE ${isAnyOf(personId, personIds)} AND ${overlapsSpan(span)} AND ${takesTime}
    UNION ALL
    SELECT ${busyTimes.personId}, NULL, 'BUSY', false, ${busyTimes.title}, NULL,
      ${ms(busyTimes.startsAt)}, ${ms(busyTimes.endsAt)}
    FROM ${busyTimes}
    WHERE ${isAnyOf(busyTimes.personId, personIds)} AND ${busyTimes.startsAt} < ${to} AND ${busyTimes.endsAt} > ${from}
    UNION ALL
    SELECT ${unavailablePeriods.personId}, NULL, 'UNAVAILABLE', false, ${unavailablePeriods.note}, NULL,
      ${ms(firstDay)}, ${ms(lastDay)}
    FROM ${unavailablePeriods} LEFT JOIN ${artists} ON ${artists.userId} = ${unavailablePeriods.personId}
    WHERE ${isAnyOf(unavailablePeriods.personId, personIds)}
      AND ${unavailablePeriods.endsOn} >= ${from}::date - 1 AND ${unavailablePeriods.startsOn} <= ${to}::date + 1`);
  return rows;
}

/**
 * Everything in the person's calendar that conflicts with the span: overlaps first, then pauses that would be
 * too short, each in chronological order.
 */
export function obstaclesOf({ taken, pause }: PersonCalendar, span: Span, ignoredEntryId?: string): Taken[] {
  const inTheWay = (margin: number) => (other: Taken) =>
    other.entryId !== (ignoredEntryId ?? '') &&
    other.start < span.end + margin &&
    span.start - margin < other.end;
  const overlaps = taken.filter(inTheWay(0));
  const tooClose = taken.filter((other) => other.live && inTheWay(pause)(other) && !overlaps.includes(other));
  const earliest = (one: Taken, other: Taken) => one.start - other.start;
  return [...overlaps.sort(earliest), ...tooClose.sort(earliest)];
}

/**
 * The free stretches within `opening` that last at least `length`, from `from` on. A day is full once it has
 * as many appointments as the person wants.
 */
export function freeStretches(
  { taken, pause, maxPerDay }: PersonCalendar,
  days: readonly Day[],
  { from, length, opening }: { from: number; length: number; opening: readonly Span[] },
): Span[] {
  const appointments = taken.filter(({ kind }) => kind === 'APPOINTMENT');
  const isFull = (day: Day) =>
    maxPerDay !== null &&
    appointments.filter(({ start }) => day.start <= start && start < day.end).length >= maxPerDay;
  const gone = [
    ...taken.map((other) => (other.live ? widen(other, pause) : other)),
    ...days.filter(isFull),
    { start: -Infinity, end: from },
  ];
  return subtract(opening, gone).filter(({ start, end }) => end - start >= length);
}
