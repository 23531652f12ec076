/** Moments as the database and every answer write them: UTC texts that compare as they follow each other. */

export const SECOND = 1000;
export const MINUTE = 60 * SECOND;
export const HOUR = 60 * MINUTE;
export const DAY = 24 * HOUR;

/** The moment so many milliseconds from now. */
export function fromNow(ms = 0): string {
  return new Date(Date.now() + ms).toISOString();
}

/** Whether the moment has come, and since then also the given time. */
export function isPast(instant: string, since = 0): boolean {
  return Date.parse(instant) + since <= Date.now();
}

export function minutesBetween(start: string, end: string): number {
  return Math.round((Date.parse(end) - Date.parse(start)) / MINUTE);
}
