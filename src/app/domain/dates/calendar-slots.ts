import type { BookingStatus } from '../../../../contract/shared.ts';
import { DAY_MIN, DEFAULT_TIME_ZONE, type DateKey, dateKeyToInstant } from './day-keys.ts';

/** Calendars use half-hour steps. */
export const SNAP_MIN = 30;

/** A time slot in the calendar's own time zone. */
export interface CalendarSlot {
  readonly day: DateKey;
  /** Minutes from midnight. */
  readonly startMin: number;
  readonly durationMin: number;
}

export type SlotStart = Pick<CalendarSlot, 'day' | 'startMin'>;

/** Statuses of appointments that can still take place. */
export const LIVE_STATUSES: readonly BookingStatus[] = ['PENDING', 'CONFIRMED'];

export const isLiveStatus = (status: BookingStatus | null | undefined): boolean =>
  status != null && LIVE_STATUSES.includes(status);

/** A start time only counts as past once its half hour is over: 10:00 is still valid at 10:14, but not at 10:30. */
export function isPastSlot({ day, startMin }: SlotStart, today: DateKey, nowMin: number): boolean {
  return day === today ? startMin < Math.floor(nowMin / SNAP_MIN) * SNAP_MIN : day < today;
}

/** Rounds up to the next half hour, but not beyond 23:30, as midnight belongs to the next day. */
export const nextHalfHour = (minute: number): number =>
  Math.min(Math.ceil(minute / SNAP_MIN) * SNAP_MIN, DAY_MIN - SNAP_MIN);

/** Returns the slot's start in the server's format, ISO 8601 in UTC. */
export function slotInstant({ day, startMin }: SlotStart, zone = DEFAULT_TIME_ZONE): string {
  return dateKeyToInstant(zone, day, startMin).toISOString();
}
