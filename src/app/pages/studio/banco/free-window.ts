/** Start times and lengths for booking an artist who is free now. */
import { BOOKING_DURATIONS } from '../../../domain/bookings/booking-options.ts';
import { nextHalfHour, SNAP_MIN } from '../../../domain/dates/calendar-slots.ts';

/** An artist's free time today, in minutes from midnight. */
export interface CounterWindow {
  readonly fromMin: number;
  readonly untilMin: number;
}

/**
 * Start times to choose from: the next half hour, and every full hour with at least an hour left after it.
 * `chosen` is always included.
 */
export function counterStarts({ fromMin, untilMin }: CounterWindow, chosen: number): number[] {
  const first = nextHalfHour(fromMin);
  const starts = new Set([first, chosen]);
  for (let start = (Math.floor(first / 60) + 1) * 60; start <= untilMin - 60; start += 60) starts.add(start);
  return [...starts].sort((one, other) => one - other);
}

/** Lengths to choose from: the usual ones that fit, and the longest one possible. */
export function counterLengths(startMin: number, untilMin: number): number[] {
  const room = Math.floor((untilMin - startMin) / SNAP_MIN) * SNAP_MIN;
  if (room < 60) return [Math.max(SNAP_MIN, room)];
  const longest = Math.min(room, Math.max(...BOOKING_DURATIONS));
  const lengths = new Set([...BOOKING_DURATIONS.filter((length) => length <= room), longest]);
  return [...lengths].sort((one, other) => one - other);
}

/** Returns the length if it fits, or else the longest one that does. */
export function fitCounterLength(startMin: number, length: number, untilMin: number): number {
  const lengths = counterLengths(startMin, untilMin);
  return lengths.findLast((each) => each <= length) ?? lengths[0];
}
