import { formatMinutes } from '../../../domain/dates/times.ts';

/** Formats minutes from midnight without a leading zero, such as "9:30". */
export function formatClock(minutes: number): string {
  return formatMinutes(minutes).replace(/^0/, '');
}

/** "9:00 – 12:30" */
export function formatClockRange(start: number, end: number): string {
  return `${formatClock(start)} – ${formatClock(end)}`;
}
