/**
 * The one place that says whether a person has time. Whoever writes into a calendar goes through
 * `taking-time.ts`, which asks here first.
 */
import type { CalendarConflict, Instant } from '../../contract/shared.ts';
import { DAY, fromNow, HOUR, instantOf, MINUTE } from '../base/clock.ts';
import type { Database } from '../database/connect.ts';
import { daysOf, openHours, type Day } from './days.ts';
import { longestDay } from './needed-time.ts';
import { freeStretches, obstaclesOf, readCalendars, type PersonCalendar } from './person-calendar.ts';
import { around, common, spanOf, widen, without, type Span } from './spans.ts';
import { openingOf, type StudioTimes } from './studio-times.ts';

export interface PlannedTime {
  /** The account of whoever tattoos. */
  readonly personId: string;
  readonly startsAt: Instant;
  readonly endsAt: Instant;
  /** An appointment that is being moved isn't in its own way. */
  readonly ignoreEntryId?: string;
  /** Only appointments want a pause between them. */
  readonly isBlock?: true;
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

/** Those of the times in which their people still have nothing else, with a few queries for all of them. */
export async function stillFree<T extends Pick<PlannedTime, 'personId' | 'startsAt' | 'endsAt'>>(
  db: Database,
  times: readonly T[],
): Promise<Set<T>> {
  if (!times.length) return new Set();
  const spans = times.map(spanOf);
  const calendars = await readCalendars(db, peopleOf(times), withPauses(around(spans)));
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
  readonly studio?: StudioTimes;
}

/** The free stretches of people's working hours, from now on, in their order. */
export async function freeTime(
  db: Database,
  personIds: readonly string[],
  span: Span,
  options: FreeTimeOptions,
): Promise<Map<string, Span[]>> {
  const times = await workTime(db, personIds, span, options);
  return new Map([...times].map(([personId, { free }]) => [personId, free]));
}

interface WorkTime {
  readonly free: Span[];
  /** The longest stretch in which the person is there at all, in minutes. */
  readonly longestDay: number;
}

/** The same with what people could do on an empty day. */
export async function workTime(
  db: Database,
  personIds: readonly string[],
  span: Span,
  { minutes, studio }: FreeTimeOptions,
): Promise<Map<string, WorkTime>> {
  const calendars = await readCalendars(db, personIds, withNeighbours(span));
  const times = new Map<string, WorkTime>();
  for (const [personId, calendar] of calendars) {
    const days = daysOf(calendar.zone, span);
    const opening = studio
      ? openingOf(studio, personId, calendar, days)
      : openHours(calendar.zone, days, calendar.hours);
    const from = Math.max(span.start, nextStart());
    const stretches = freeStretches(calendar, days, { opening, from, length: minutes * MINUTE });
    times.set(personId, {
      free: stretches.filter(({ start }) => start < span.end),
      longestDay: Math.max(0, ...opening.map(({ start, end }) => end - start)) / MINUTE,
    });
  }
  return times;
}

/** A session that somebody looks for in a person's calendar. */
interface WantedSession {
  readonly personId: string;
  readonly minutes: number;
}

/**
 * When it could first be. Null: the person keeps no hours then, and agrees on every date. What isn't possible at all
 * is missing.
 */
type FirstFree<T extends WantedSession> = Map<T, Instant | null>;

/** Almost everybody has time within the first days: the rest of the year is read only for those who don't. */
const SEARCHES = [10, 45, 183, 366];

/** So far ahead a free time is looked for. */
export const SEARCHED = Math.max(...SEARCHES) * DAY;

/** When each of these sessions could first be, but for the time in which the people are away. */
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
      const { zone, hours } = calendar;
      const theirDays = daysIn.get(zone) ?? daysOf(zone, span);
      daysIn.set(zone, theirDays);
      const working = openHours(zone, theirDays, hours);
      const first = firstIn(calendar, theirDays, session, working, session.away);
      if (first !== undefined) found.set(session, first);
    }
  }
  return found;
}

/** When each of these sessions could first be during a time of its own, such as a stay elsewhere. */
export async function firstFreeDuring<T extends WantedSession & { readonly during: Span }>(
  db: Database,
  sessions: readonly T[],
): Promise<FirstFree<T>> {
  const found: FirstFree<T> = new Map();
  if (!sessions.length) return found;
  const all = around(sessions.map(({ during }) => during));
  const calendars = await readCalendars(db, peopleOf(sessions), withNeighbours(all));
  for (const session of sessions) {
    const calendar = calendars.get(session.personId);
    if (!calendar) continue;
    const days = daysOf(calendar.zone, session.during);
    const working = common(openHours(calendar.zone, days, calendar.hours), [session.during]);
    const first = firstIn(calendar, days, session, working);
    if (first !== undefined) found.set(session, first);
  }
  return found;
}

const peopleOf = (times: readonly Pick<PlannedTime, 'personId'>[]) => [
  ...new Set(times.map(({ personId }) => personId)),
];

/** A session that is longer than the person ever works takes a whole day. */
function firstIn(
  calendar: PersonCalendar,
  days: readonly Day[],
  { minutes }: WantedSession,
  working: readonly Span[],
  away: readonly Span[] = [],
): Instant | null | undefined {
  if (!working.length) return null;
  const length = Math.min(minutes, longestDay(calendar.hours)) * MINUTE;
  const opening = away.length ? without(working, away) : working;
  const [first] = freeStretches(calendar, days, { from: nextStart(), length, opening });
  return first && instantOf(first.start);
}

/** Whether a person who keeps working hours has no free one left within so many days. */
export async function isCalendarFull(db: Database, personId: string, days: number): Promise<boolean> {
  const hour = { personId, minutes: 60 };
  const next = (await firstFree(db, [hour])).get(hour);
  return next === undefined || (next !== null && next > fromNow(days * DAY));
}

/** The earliest tidy time at which somebody could still begin. */
export function nextStart(): number {
  return Math.ceil(Date.now() / GRID) * GRID;
}

/** An appointment just outside the span may want its pause in it. */
const withPauses = (span: Span): Span => widen(span, LONGEST_PAUSE);

/** Whole days count their appointments, too. */
const withNeighbours = (span: Span): Span => widen(span, DAY + LONGEST_PAUSE);
