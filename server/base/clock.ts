/**
 * Times are ISO strings in UTC, in the database and in responses. Comparing them as strings gives their
 * order.
 */

export const SECOND = 1000;
export const MINUTE = 60 * SECOND;
export const HOUR = 60 * MINUTE;
export const DAY = 24 * HOUR;

/** Later than any time. */
export const NEVER = '9999';

/** Converts epoch milliseconds or another date string to an ISO string in UTC. */
export function instantOf(time: number | string): string {
  return new Date(time).toISOString();
}

export function isoNow(ms = 0): string {
  return instantOf(Date.now() + ms);
}

export function addMinutes(start: string, minutes: number): string {
  return instantOf(Date.parse(start) + minutes * MINUTE);
}

/** Whether the time passed at least `since` milliseconds ago. */
export function isPast(instant: string, since = 0): boolean {
  return Date.parse(instant) + since <= Date.now();
}

export function minutesBetween(start: string, end: string): number {
  return Math.round((Date.parse(end) - Date.parse(start)) / MINUTE);
}
