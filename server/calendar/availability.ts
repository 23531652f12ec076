import type { CalendarConflict, Instant } from '../../contract/shared.ts';
import { DEFAULT_TIME_ZONE } from '../../src/app/domain/day-keys.ts';
import { DAY, HOUR, instantOf, MINUTE } from '../clock.ts';
import type { Database } from '../database/connect.ts';
import { daysOf, type Day } from './days.ts';
import { freeStretches, obstaclesOf, readCalendars, readStation } from './person-calendar.ts';
import { spanOf, type Span } from './spans.ts';
import { openingOf, readStudio } from './studio-times.ts';

/**
 * The one place that says whether a person has time. Whoever writes into a calendar holds the person's lock
 * (`lockPerson`), asks here, and then writes.
 */

export interface PlannedTime {
  /** The account of whoever tattoos. */
  readonly personId: string;
  readonly startsAt: Instant;
  readonly endsAt: Instant;
  /** An appointment that is being moved isn't in its own way. */
  readonly ignoreEntryId?: string;
  /** The chair that has to be free too. */
  readonly stationId?: string | null;
}

/** No pause between appointments is longer. */
const LONGEST_PAUSE = HOUR;

/** Appointments start on the half hour, and one may still start in the half hour that runs. */
const GRID = 30 * MINUTE;

/** Whether an appointment can't begin then any more. */
export function hasBegun(startsAt: Instant): boolean {
  return Date.parse(startsAt) < Math.floor(Date.now() / GRID) * GRID;
}

/** Everything in the way of a planned time: real overlaps first, then pauses that would be too short. */
export async function clashes(tx: Database, planned: PlannedTime): Promise<CalendarConflict[]> {
  const span = spanOf(planned);
  const around = { start: span.start - LONGEST_PAUSE, end: span.end + LONGEST_PAUSE };
  const calendar = (await readCalendars(tx, [planned.personId], around)).get(planned.personId);
  if (!calendar) return [];
  const obstacles = obstaclesOf(calendar, span, planned.ignoreEntryId);
  const seated = planned.stationId
    ? await readStation(tx, planned.stationId, span, planned.ignoreEntryId)
    : [];
  return [
    // Who sits in the chair is a colleague's client.
    ...seated.map((other) => ({ ...other, kind: 'APPOINTMENT' as const, who: null })),
    ...obstacles,
  ].map(({ kind, start, end, who }) => ({ kind, startsAt: instantOf(start), endsAt: instantOf(end), who }));
}

interface FreeTimeOptions {
  /** Only stretches that hold so much in one piece. */
  readonly minutes: number;
  /** Only while the person can work in this studio. */
  readonly studioId?: string;
}

/** The free stretches of a person's working hours, from now on, in their order. */
export async function freeTime(
  db: Database,
  personId: string,
  span: Span,
  { minutes, studioId }: FreeTimeOptions,
): Promise<Span[]> {
  const calendar = (await readCalendars(db, [personId], withNeighbours(span))).get(personId);
  if (!calendar) return [];
  const days = daysOf(calendar.zone, span);
  const studio = studioId && (await readStudio(db, studioId, personId));
  const stretches = freeStretches(calendar, days, {
    opening: studio ? openingOf(studio, calendar, days) : undefined,
    from: Math.max(span.start, nextStart()),
    length: minutes * MINUTE,
  });
  return stretches.filter(({ start }) => start < span.end);
}

/** Almost everybody has time within the first days: the rest is read only for those who don't. */
const SEARCHES = [10, 45, 183];

/** When each of these people next has so much time in one piece. Whoever has none within half a year is missing. */
export async function firstFree(
  db: Database,
  personIds: readonly string[],
  minutes: number,
): Promise<Map<string, Instant>> {
  const found = new Map<string, Instant>();
  const from = nextStart();
  for (const days of SEARCHES) {
    const open = personIds.filter((id) => !found.has(id));
    if (!open.length) break;
    const span = { start: from, end: from + days * DAY };
    const daysIn = new Map<string, Day[]>([[DEFAULT_TIME_ZONE, daysOf(DEFAULT_TIME_ZONE, span)]]);
    for (const [id, calendar] of await readCalendars(db, open, withNeighbours(span))) {
      const { zone } = calendar;
      const theirDays = daysIn.get(zone) ?? daysOf(zone, span);
      daysIn.set(zone, theirDays);
      const [first] = freeStretches(calendar, theirDays, { from, length: minutes * MINUTE });
      if (first) found.set(id, instantOf(first.start));
    }
  }
  return found;
}

/** The earliest tidy time at which somebody could still begin. */
function nextStart(): number {
  return Math.ceil(Date.now() / GRID) * GRID;
}

/** Whole days count their appointments, and those around the span want their pause. */
function withNeighbours({ start, end }: Span): Span {
  return { start: start - DAY - HOUR, end: end + DAY + HOUR };
}
