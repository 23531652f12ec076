import { twoDigits } from '../../../domain/day-keys.ts';

/** "9:30": the calendar writes hours without a leading zero. */
export function formatClock(minutes: number): string {
  const whole = Math.max(0, Math.round(minutes));
  return `${Math.floor(whole / 60)}:${twoDigits(whole % 60)}`;
}

/** "9:00 – 12:30" */
export function formatClockRange(start: number, end: number): string {
  return `${formatClock(start)} – ${formatClock(end)}`;
}
