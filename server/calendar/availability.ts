import { eq } from 'drizzle-orm';
import type { CalendarConflict, Instant } from '../../contract/shared.ts';
import { DEFAULT_TIME_ZONE } from '../../src/app/domain/day-keys.ts';
import { DAY, fromNow, HOUR, instantOf, MINUTE } from '../clock.ts';
import type { Database } from '../database/connect.ts';
import { workingHours } from '../database/schema/calendar.ts';
import { daysOf, type Day } from './days.ts';
import { freeStretches, obstaclesOf, readCalendars } from './person-calendar.ts';
import { spanOf, widen, type Span } from './spans.ts';
import { openingOf, readStudio } from './studio-times.ts';

/**
 * The one place that says whether a person has time. Whoever writes into a calendar goes through
 * `taking-time.ts`, which asks here first.
 */

export interface PlannedTime {
  /** The account of whoever tattoos. */
  readonly personId: string;
  readonly startsAt: Instant;
  readonly endsAt: Instant;
  /** An appointment that is being moved isn't in its own way. */
  readonly ignoreEntryId?: string;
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
  const { personId, ignoreEntryId } = planned;
  const span = spanOf(planned);
  const calendar = (await readCalendars(tx, [personId], withPauses(span))).get(personId);
  if (!calendar) return [];
  return obstaclesOf(calendar, span, ignoreEntryId).map(({ kind, start, end, who }) => ({
    kind,
    startsAt: instantOf(start),
    endsAt: instantOf(end),
    who,
  }));
}

/** Those of the times in which their people still have nothing else, with a few queries for all of them. */
export async function stillFree<T extends Pick<PlannedTime, 'personId' | 'startsAt' | 'endsAt'>>(
  db: Database,
  times: readonly T[],
): Promise<Set<T>> {
  if (!times.length) return new Set();
  const spans = times.map(spanOf);
  const all = {
    start: Math.min(...spans.map(({ start }) => start)),
    end: Math.max(...spans.map(({ end }) => end)),
  };
  const people = [...new Set(times.map(({ personId }) => personId))];
  const calendars = await readCalendars(db, people, withPauses(all));
  return new Set(
    times.filter((time, index) => {
      const calendar = calendars.get(time.personId);
      return calendar && !obstaclesOf(calendar, spans[index]).length;
    }),
  );
}

interface FreeTimeOptions {
  /** Only stretches that hold so much in one piece. */
  readonly minutes: number;
  /** Only while the people can work in this studio. */
  readonly studioId?: string;
}

/** The free stretches of people's working hours, from now on, in their order. */
export async function freeTime(
  db: Database,
  personIds: readonly string[],
  span: Span,
  { minutes, studioId }: FreeTimeOptions,
): Promise<Map<string, Span[]>> {
  const calendars = await readCalendars(db, personIds, withNeighbours(span));
  const studio = studioId ? await readStudio(db, studioId) : null;
  const free = new Map<string, Span[]>();
  for (const [personId, calendar] of calendars) {
    const days = daysOf(calendar.zone, span);
    const stretches = freeStretches(calendar, days, {
      opening: studio ? openingOf(studio, personId, calendar, days) : undefined,
      from: Math.max(span.start, nextStart()),
      length: minutes * MINUTE,
    });
    free.set(
      personId,
      stretches.filter(({ start }) => start < span.end),
    );
  }
  return free;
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

/** Whether a person who keeps working hours has no free one left within so many days. */
export async function isCalendarFull(db: Database, personId: string, days: number): Promise<boolean> {
  const next = (await firstFree(db, [personId], 60)).get(personId);
  if (next) return next > fromNow(days * DAY);
  return (await db.$count(workingHours, eq(workingHours.personId, personId))) > 0;
}

/** The earliest tidy time at which somebody could still begin. */
export function nextStart(): number {
  return Math.ceil(Date.now() / GRID) * GRID;
}

/** An appointment just outside the span may want its pause in it. */
const withPauses = (span: Span): Span => widen(span, LONGEST_PAUSE);

/** Whole days count their appointments, too. */
const withNeighbours = (span: Span): Span => widen(span, DAY + LONGEST_PAUSE);
