/** When somebody who is free now can begin, and how long they can work. */
import { BOOKING_DURATIONS } from '../../../domain/booking-options.ts';
import { nextHalfHour, SNAP_MIN } from '../../../domain/calendar-slots.ts';

/** Minutes of today between which the person is free. */
export interface CounterWindow {
  readonly fromMin: number;
  readonly untilMin: number;
}

/** The next half hour, then every full hour that leaves one to work in. */
export function counterStarts({ fromMin, untilMin }: CounterWindow, chosen: number): number[] {
  const first = nextHalfHour(fromMin);
  const starts = new Set([first, chosen]);
  for (let start = (Math.floor(first / 60) + 1) * 60; start <= untilMin - 60; start += 60) starts.add(start);
  return [...starts].sort((one, other) => one - other);
}

/** The usual lengths that fit, and all that is left. */
export function counterLengths(startMin: number, untilMin: number): number[] {
  const room = Math.floor((untilMin - startMin) / SNAP_MIN) * SNAP_MIN;
  if (room < 60) return [Math.max(SNAP_MIN, room)];
  const longest = Math.min(room, Math.max(...BOOKING_DURATIONS));
  const lengths = new Set([...BOOKING_DURATIONS.filter((length) => length <= room), longest]);
  return [...lengths].sort((one, other) => one - other);
}

/** The length itself when it fits, else the longest one below it. */
export function fitCounterLength(startMin: number, length: number, untilMin: number): number {
  const lengths = counterLengths(startMin, untilMin);
  return lengths.findLast((each) => each <= length) ?? lengths[0];
}
