/**
 * The only code that decides whether a person has time. Anything that writes to a calendar goes through
 * `calendar-writes.ts`, which checks here first.
 */
import { sql } from 'drizzle-orm';
import type { CalendarConflict, Instant } from '../../contract/shared.ts';
import { DAY, HOUR, instantOf, isoNow, MINUTE } from '../base/clock.ts';
import type { Database } from '../database/connect.ts';
import { daysOf, openHours, type Day } from './days.ts';
import { longestDay } from './needed-time.ts';
import { freeStretches, obstaclesOf, readCalendars, type PersonCalendar } from './person-calendar.ts';
import { boundingSpan, intersect, overlap, spanOf, subtract, widen, type Span } from './spans.ts';
import { bookableTimes, type StudioTimes } from './studio-times.ts';

export interface PlannedTime {
  /** The account of the person who tattoos. */
  readonly personId: string;
  readonly startsAt: Instant;
  readonly endsAt: Instant;
  /** The appointment being moved, which doesn't conflict with itself. */
  readonly ignoreEntryId?: string;
  /** Only appointments need a pause between them, blocks don't. */
  readonly isBlock?: true;
}

/** The longest pause between appointments that an artist can choose. */
const LONGEST_PAUSE = HOUR;

/** Appointments start on the half hour. The half hour in progress can still be booked. */
const GRID = 30 * MINUTE;

/** Whether it is too late for an appointment to start at this time. */
export function hasBegun(startsAt: Instant): boolean {
  return Date.parse(startsAt) < Math.floor(Date.now() / GRID) * GRID;
}

/** SQL for the earliest start for which `hasBegun` is false. */
export const EARLIEST_START = sql`date_bin('30 minutes', now(), 'epoch')`;

/** Everything that conflicts with a planned time: overlaps first, then pauses that would be too short. */
export async function clashes(tx: Database, planned: PlannedTime): Promise<CalendarConflict[]> {
  const { personId, ignoreEntryId, isBlock } = planned;
  const span = spanOf(planned);
  const calendar = (await readCalendars(tx, [personId], withPauses(span))).get(personId);
  if (!calendar) return [];
  return obstaclesOf(isBlock ? { ...calendar, pause: 0 } : calendar, span, ignoreEntryId).map(
    ({ kind, start, end, who }) => ({
      kind,
      startsAt: instantOf(start),
      endsAt: instantOf(end),
      who,
    }),
  );
}

/**
 * Returns the times that are still free, each in the calendar of its own person. Uses a few queries for all
 * of them.
 */
export async function stillFree<T extends Pick<PlannedTime, 'personId' | 'startsAt' | 'endsAt'>>(
  db: Database,
  times: readonly T[],
): Promise<Set<T>> {
  if (!times.length) return new Set();
  const spans = times.map(spanOf);
  const calendars = await readCalendars(db, peopleOf(times), withPauses(boundingSpan(spans)));
  return new Set(
    times.filter((time, index) => {
      const calendar = calendars.get(time.personId);
      return calendar && !obstaclesOf(calendar, spans[index]).length;
    }),
  );
}

/**
 * The free stretches of at least `minutes` within a person's working hours, from now on, in chronological order.
 */
export async function freeTime(db: Database, personId: string, span: Span, minutes: number): Promise<Span[]> {
  return (await workTime(db, [personId], span, minutes)).get(personId)?.free ?? [];
}

interface WorkTime {
  readonly free: Span[];
  /** The longest stretch in which the person could work on an empty day, in minutes. */
  readonly longestDay: number;
}

/**
 * Like `freeTime`, for several people, with how long each could work on an empty day. With `studio`, only includes
 * times at which they can work there.
 */
export async function workTime(
  db: Database,
  personIds: readonly string[],
  span: Span,
  minutes: number,
  studio?: StudioTimes,
): Promise<Map<string, WorkTime>> {
  const calendars = await readCalendars(db, personIds, withNeighbours(span));
  const times = new Map<string, WorkTime>();
  for (const [personId, calendar] of calendars) {
    const days = daysOf(calendar.zone, span);
    const opening = studio ? bookableTimes(studio, personId, calendar, days) : openHours(calendar, days);
    const from = Math.max(span.start, nextStart());
    const stretches = freeStretches(calendar, days, { opening, from, length: minutes * MINUTE });
    times.set(personId, {
      free: stretches.filter(({ start }) => start < span.end),
      longestDay: Math.max(0, ...opening.map(({ start, end }) => end - start)) / MINUTE,
    });
  }
  return times;
}

/** A session to find time for in a person's calendar. */
interface WantedSession {
  readonly personId: string;
  readonly minutes: number;
}

/**
 * The earliest possible start of each session. Null if the person has no working hours and agrees on every
 * date. Sessions that aren't possible are missing. Starts tomorrow, because a request can't be agreed on today.
 */
type FirstFree<T extends WantedSession> = Map<T, Instant | null>;

/**
 * How many days ahead to search in each round. Almost everybody has time within the first days, so the longer
 * searches are rarely needed.
 */
const SEARCHES = [10, 45, 183, 366];

/** How far ahead free time is searched. */
export const SEARCH_RANGE = Math.max(...SEARCHES) * DAY;

/** Earliest possible start of each session, skipping the days in `away`. */
export async function firstFree<T extends WantedSession & { readonly away?: readonly Span[] }>(
  db: Database,
  sessions: readonly T[],
): Promise<FirstFree<T>> {
  const found: FirstFree<T> = new Map();
  const now = nextStart();
  let start = now;
  for (const days of SEARCHES) {
    const open = sessions.filter((session) => !found.has(session));
    if (!open.length) break;
    const span = { start, end: now + days * DAY };
    start = span.end;
    const daysIn = new Map<string, Day[]>();
    const calendars = await readCalendars(db, peopleOf(open), withNeighbours(span));
    for (const session of open) {
      const calendar = calendars.get(session.personId);
      if (!calendar) continue;
      const { zone } = calendar;
      const theirDays = daysIn.get(zone) ?? daysOf(zone, span);
      daysIn.set(zone, theirDays);
      const working = openHours(calendar, theirDays);
      const away = theirDays.filter((day) => session.away?.some((journey) => overlap(journey, day)));
      const first = firstIn(calendar, theirDays, session, working, away);
      if (first !== undefined) found.set(session, first);
    }
  }
  return found;
}

/** Earliest possible start of each session within its own `during`, such as a guest spot. */
export async function firstFreeDuring<T extends WantedSession & { readonly during: Span }>(
  db: Database,
  sessions: readonly T[],
): Promise<FirstFree<T>> {
  const found: FirstFree<T> = new Map();
  if (!sessions.length) return found;
  const all = boundingSpan(sessions.map(({ during }) => during));
  const calendars = await readCalendars(db, peopleOf(sessions), withNeighbours(all));
  for (const session of sessions) {
    const calendar = calendars.get(session.personId);
    if (!calendar) continue;
    const days = daysOf(calendar.zone, session.during);
    const working = intersect(openHours(calendar, days), [session.during]);
    const first = firstIn(calendar, days, session, working);
    if (first !== undefined) found.set(session, first);
  }
  return found;
}

const peopleOf = (times: readonly Pick<PlannedTime, 'personId'>[]) => [
  ...new Set(times.map(({ personId }) => personId)),
];

/**
 * Finds the earliest start of a session. A session longer than the person's longest day takes that whole day.
 */
function firstIn(
  calendar: PersonCalendar,
  days: readonly Day[],
  { minutes }: WantedSession,
  working: readonly Span[],
  away: readonly Span[] = [],
): Instant | null | undefined {
  const nextDay = days.find(({ start }) => start > Date.now());
  if (!nextDay) return undefined;
  if (!working.length) return null;
  const length = Math.min(minutes, longestDay(calendar.hours)) * MINUTE;
  const opening = away.length ? subtract(working, away) : working;
  const [first] = freeStretches(calendar, days, { from: nextDay.start, length, opening });
  return first && instantOf(first.start);
}

/** Whether a person with working hours has no free hour within the next `days` days. */
export async function isCalendarFull(db: Database, personId: string, days: number): Promise<boolean> {
  const hour = { personId, minutes: 60 };
  const next = (await firstFree(db, [hour])).get(hour);
  return next === undefined || (next !== null && next > isoNow(days * DAY));
}

/** The next half hour. Free time is searched from then on, although the current half hour can still be booked. */
export function nextStart(): number {
  return Math.ceil(Date.now() / GRID) * GRID;
}

/** Widens the span, because an appointment just outside it may need its pause inside. */
const withPauses = (span: Span): Span => widen(span, LONGEST_PAUSE);

/** Widens the span by a day as well, because the number of appointments per day is limited. */
const withNeighbours = (span: Span): Span => widen(span, DAY + LONGEST_PAUSE);
