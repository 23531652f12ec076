import type { BookingStatus } from '../../../contract/shared.ts';
import { DAY_MIN, DEFAULT_TIME_ZONE, type DateKey, dateKeyToInstant } from './day-keys.ts';

/** Calendars move in half hours. */
export const SNAP_MIN = 30;

/** A place in a calendar, by the clock of the calendar's own time zone. */
export interface CalendarSlot {
  readonly day: DateKey;
  /** From midnight. */
  readonly startMin: number;
  readonly durationMin: number;
}

export type SlotStart = Pick<CalendarSlot, 'day' | 'startMin'>;

/** Those of an appointment that is still to be done. */
export const LIVE_STATUSES: readonly BookingStatus[] = ['PENDING', 'CONFIRMED'];

export const isLiveStatus = (status: BookingStatus | null | undefined): boolean =>
  status != null && LIVE_STATUSES.includes(status);

/** At 10:14 a start at 10:00 still stands; from 10:30 on it is past. */
export function isPastSlot({ day, startMin }: SlotStart, today: DateKey, nowMin: number): boolean {
  return day === today ? startMin < Math.floor(nowMin / SNAP_MIN) * SNAP_MIN : day < today;
}

/** The next half hour of the day. The last one stays after it has begun: the next would be tomorrow's. */
export const nextHalfHour = (minute: number): number =>
  Math.min(Math.ceil(minute / SNAP_MIN) * SNAP_MIN, DAY_MIN - SNAP_MIN);

/** When it begins, as the server stores and answers moments. */
export function slotInstant({ day, startMin }: SlotStart, zone = DEFAULT_TIME_ZONE): string {
  return dateKeyToInstant(zone, day, startMin).toISOString();
}
