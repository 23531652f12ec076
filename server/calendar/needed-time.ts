import type { HoursRule } from '../../contract/shared.ts';

/** Length of a session for a tattoo of this size, in minutes. */
const SITTINGS = [
  { upToCm: 5, minutes: 60 },
  { upToCm: 10, minutes: 120 },
  { upToCm: 15, minutes: 180 },
  { upToCm: 20, minutes: 240 },
  { upToCm: 30, minutes: 360 },
];
const MAX_MINUTES = 480;
const UNKNOWN = 180;

interface PlannedWork {
  readonly sizeCm: number | null;
  /** Length of each session in the artist's proposal. Null until there is one. */
  readonly estimatedHours?: number | null;
}

/**
 * Length of one session, in minutes: what the artist estimated, or else what the size of the tattoo needs.
 * Never longer than the artist's longest day, because longer work takes several sessions.
 */
export function neededMinutes(work: PlannedWork, longestDay = MAX_MINUTES): number {
  return Math.min(sittingOf(work), longestDay);
}

function sittingOf({ sizeCm, estimatedHours }: PlannedWork): number {
  if (estimatedHours) return Math.min(MAX_MINUTES, estimatedHours * 60);
  if (!sizeCm) return UNKNOWN;
  return SITTINGS.find(({ upToCm }) => sizeCm <= upToCm)?.minutes ?? MAX_MINUTES;
}

/** The longest day in these working hours, in minutes. Unlimited if there are none. */
export function longestDay(hours: readonly HoursRule[]): number {
  return hours.length ? Math.max(...hours.map(({ startMin, endMin }) => endMin - startMin)) : Infinity;
}
