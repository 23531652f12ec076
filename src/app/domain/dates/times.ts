import { DAY_MIN, DEFAULT_TIME_ZONE, type Instant, minutesOfDay, twoDigits } from './day-keys.ts';

export function formatTime(instant: Instant, zone = DEFAULT_TIME_ZONE): string {
  return formatMinutes(minutesOfDay(zone, instant));
}

export function formatTimeRange(start: Instant, end: Instant, zone = DEFAULT_TIME_ZONE): string {
  return `${formatTime(start, zone)} – ${formatTime(end, zone)}`;
}

/**
 * "09:30" for minutes from midnight. The end of the day is "24:00", and later times belong to the next day: "02:00".
 */
export function formatMinutes(minutes: number): string {
  const rounded = Math.max(0, Math.round(minutes));
  const whole = rounded > DAY_MIN ? rounded % DAY_MIN : rounded;
  return `${twoDigits(Math.floor(whole / 60))}:${twoDigits(whole % 60)}`;
}

/** Formats minutes from midnight without a leading zero, such as "9:30". */
export function formatClock(minutes: number): string {
  return formatMinutes(minutes).replace(/^0/, '');
}

/** "9:00 – 12:30" */
export function formatClockRange(start: number, end: number): string {
  return `${formatClock(start)} – ${formatClock(end)}`;
}

/** "9–13" or "09:30–13". Omits the minutes of full hours. */
export function formatMinutesRange(start: number, end: number): string {
  return [start, end]
    .map((minutes) => (minutes % 60 === 0 ? String(minutes / 60) : formatMinutes(minutes)))
    .join('–');
}
