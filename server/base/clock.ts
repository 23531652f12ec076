/** Moments as the database and every answer write them: UTC texts that compare as they follow each other. */

export const SECOND = 1000;
export const MINUTE = 60 * SECOND;
export const HOUR = 60 * MINUTE;
export const DAY = 24 * HOUR;

/** After every moment. */
export const NEVER = '9999';

/** The moment at these milliseconds since the epoch, or that another text names. */
export function instantOf(time: number | string): string {
  return new Date(time).toISOString();
}

/** The moment so many milliseconds from now. */
export function fromNow(ms = 0): string {
  return instantOf(Date.now() + ms);
}

/** The moment so many minutes after another one. */
export function endOf(start: string, minutes: number): string {
  return instantOf(Date.parse(start) + minutes * MINUTE);
}

/** Whether the moment has come, and since then also the given time. */
export function isPast(instant: string, since = 0): boolean {
  return Date.parse(instant) + since <= Date.now();
}

export function minutesBetween(start: string, end: string): number {
  return Math.round((Date.parse(end) - Date.parse(start)) / MINUTE);
}
