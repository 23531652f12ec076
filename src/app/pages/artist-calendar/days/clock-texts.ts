import { formatMinutes } from '../../../domain/dates/times.ts';

/** "9:30": minutes from midnight as a time without a leading zero. */
export function formatClock(minutes: number): string {
  return formatMinutes(minutes).replace(/^0/, '');
}

/** "9:00 – 12:30" */
export function formatClockRange(start: number, end: number): string {
  return `${formatClock(start)} – ${formatClock(end)}`;
}
