/** Which rows of `calendar_entries` count, and for what. */
import { and, eq, gt, inArray, isNull, ne, sql, type SQL } from 'drizzle-orm';
import type { BookingStatus } from '../../contract/shared.ts';
import { isLiveStatus, LIVE_STATUSES } from '../../src/app/domain/calendar-slots.ts';
import { instantOf, isPast } from '../base/clock.ts';
import { calendarEntries } from '../database/schema/calendar.ts';
import type { Span } from './spans.ts';

const { kind, status, removedAt, startsAt, endsAt } = calendarEntries;

export type EntryRow = typeof calendarEntries.$inferSelect;
export type NewEntry = typeof calendarEntries.$inferInsert;

/** An appointment that is still to be done. */
export const isLive = ({ status }: Pick<EntryRow, 'status'>): boolean => isLiveStatus(status);

/** An appointment whose time has passed, whether or not anybody came. */
export const isOver = ({ status, endsAt }: Pick<EntryRow, 'status' | 'endsAt'>): boolean =>
  status === 'COMPLETED' || isPast(endsAt);

/**
 * The status of an appointment as it counts. Not every artist ticks off what is over: what was agreed on has taken
 * place. Of a date that nobody confirmed that can't be known.
 */
export const statusNow = ({ status, endsAt }: Pick<EntryRow, 'status' | 'endsAt'>): BookingStatus =>
  status === 'CONFIRMED' && isPast(endsAt) ? 'COMPLETED' : status;

/** The same in a query. */
export const STATUS_NOW = sql<BookingStatus>`
  CASE WHEN ${status} = 'CONFIRMED' AND ${endsAt} <= now() THEN 'COMPLETED' ELSE ${status} END`;

/**
 * An appointment that wasn't called off. What its artist has put away counts too: for the client and the
 * request it has taken place.
 */
export const isKept = ne(status, 'CANCELLED');

/** Leaves its person no time for anything else. Only what is over or called off can be put away. */
export const takesTime = and(isKept, isNull(removedAt));

/** An appointment that leaves no time for anything else: to come, or done. */
export const isBooking = and(eq(kind, 'BOOKING'), takesTime);

/** An appointment that is still to be done, as a condition. */
export const isLiveBooking = and(eq(kind, 'BOOKING'), inArray(status, [...LIVE_STATUSES]), isNull(removedAt));

/** An appointment that hasn't begun. */
export const isToCome = and(isLiveBooking, gt(startsAt, sql`now()`));

/** Without an end: for ever. */
type From = Pick<Span, 'start'> & Partial<Span>;

/** Shares time with the span, by what the indexes know. */
export function meets({ start, end }: From): SQL {
  const from = sql`${instantOf(start)}::timestamptz`;
  const to = sql`${end === undefined ? null : instantOf(end)}::timestamptz`;
  return sql`${calendarEntries.span} && tstzrange(${from}, ${to})`;
}

/** Begins at `start` or later, and before `end`. */
export function beginsWithin(span: From): SQL {
  return sql`(${meets(span)} AND ${startsAt} >= ${instantOf(span.start)}::timestamptz)`;
}
