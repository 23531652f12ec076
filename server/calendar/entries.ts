/** Decides which rows of `calendar_entries` take up time, are still to come or are over. */
import { and, eq, gt, inArray, isNotNull, isNull, ne, or, sql, type SQL } from 'drizzle-orm';
import type { BookingStatus } from '../../contract/shared.ts';
import { isLiveStatus, LIVE_STATUSES } from '../../src/app/domain/dates/calendar-slots.ts';
import { instantOf, isPast } from '../base/clock.ts';
import { calendarEntries } from '../database/schema/calendar.ts';
import type { Span } from './spans.ts';

const { kind, status, removedAt, cancelReason, cancelledAt, startsAt, endsAt, placeLost } = calendarEntries;

export type EntryRow = typeof calendarEntries.$inferSelect;
export type NewEntry = typeof calendarEntries.$inferInsert;

/** Whether an appointment is still to take place. */
export const isLive = ({ status }: Pick<EntryRow, 'status'>): boolean => isLiveStatus(status);

/** Whether an appointment is over, even if nobody came. */
export const isOver = ({ status, endsAt }: Pick<EntryRow, 'status' | 'endsAt'>): boolean =>
  status === 'COMPLETED' || isPast(endsAt);

/** Whether the appointment has to be moved, because the artist won't be at the agreed place. */
export const mustMove = (entry: Pick<EntryRow, 'status' | 'placeLost'>): boolean =>
  entry.placeLost && isLive(entry);

/** Whether the client can be notified by email. */
export const hasEmail = ({ clientUserId, clientEmail }: EntryRow): boolean =>
  clientUserId !== null || Boolean(clientEmail);

/** `hasEmail` in SQL. */
export const HAS_EMAIL = or(isNotNull(calendarEntries.clientUserId), isNotNull(calendarEntries.clientEmail));

/**
 * The effective status of an appointment. Not every artist ticks off past appointments, so a confirmed one
 * counts as completed once it is over. If it had to be moved, it counts as unconfirmed, because nobody knows
 * whether it took place.
 */
export function statusNow({
  status,
  endsAt,
  placeLost,
}: Pick<EntryRow, 'status' | 'endsAt' | 'placeLost'>): BookingStatus {
  if (status !== 'CONFIRMED' || !isPast(endsAt)) return status;
  return placeLost ? 'PENDING' : 'COMPLETED';
}

/** `statusNow` in SQL. */
export const STATUS_NOW = sql<BookingStatus>`
  CASE WHEN ${status} <> 'CONFIRMED' OR ${endsAt} > now() THEN ${status}
    WHEN ${placeLost} THEN 'PENDING' ELSE 'COMPLETED' END`;

/**
 * Matches appointments that weren't cancelled, even if the artist has hidden them: they still count for the
 * client and the request.
 */
export const isNotCancelled = ne(status, 'CANCELLED');

/**
 * Matches appointments that the artist cancelled after they had begun, because the client didn't come. Leaves out those
 * with `placeLost`, because the artist wasn't there either.
 */
export const isNoShow = and(eq(cancelReason, 'ARTIST'), gt(cancelledAt, startsAt), eq(placeLost, false));

/**
 * Matches entries that take up the person's time. Hidden entries don't, because only past or cancelled ones
 * can be hidden.
 */
export const takesTime = and(isNotCancelled, isNull(removedAt));

/** Matches appointments that take up time, upcoming or past. */
export const isBooking = and(eq(kind, 'BOOKING'), takesTime);

/** `isLive` in SQL, without hidden appointments. */
export const isLiveBooking = and(eq(kind, 'BOOKING'), inArray(status, [...LIVE_STATUSES]), isNull(removedAt));

/** Matches appointments that haven't started. */
export const isUpcoming = and(isLiveBooking, gt(startsAt, sql`now()`));

/** If `end` is absent, the span never ends. */
type From = Pick<Span, 'start'> & Partial<Span>;

/** Matches entries that overlap the span. Can use the indexes. */
export function overlapsSpan({ start, end }: From): SQL {
  const from = sql`${instantOf(start)}::timestamptz`;
  const to = sql`${end === undefined ? null : instantOf(end)}::timestamptz`;
  return sql`${calendarEntries.span} && tstzrange(${from}, ${to})`;
}

/** Matches entries that start at `start` or later, and before `end`. */
export function beginsWithin(span: From): SQL {
  return sql`(${overlapsSpan(span)} AND ${startsAt} >= ${instantOf(span.start)}::timestamptz)`;
}
