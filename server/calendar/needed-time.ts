import type { HoursRule } from '../../contract/shared.ts';

/** How long a piece of this size sits, in minutes. */
const SITTINGS = [
  { upToCm: 5, minutes: 60 },
  { upToCm: 10, minutes: 120 },
  { upToCm: 15, minutes: 180 },
  { upToCm: 20, minutes: 240 },
  { upToCm: 30, minutes: 360 },
];
const LONGEST = 480;
const UNKNOWN = 180;

interface PlannedWork {
  readonly sizeCm: number | null;
  /** As far as the artist has estimated them. */
  readonly estimatedHours?: number | null;
  readonly sessions?: number | null;
}

/**
 * The time that a request needs in one piece: what the artist estimated, else what its size asks for. Never more
 * than the artist's longest day: what takes longer is done in several.
 */
export function neededMinutes(work: PlannedWork, longestDay = LONGEST): number {
  return Math.min(sittingOf(work), longestDay);
}

function sittingOf({ sizeCm, estimatedHours, sessions }: PlannedWork): number {
  if (estimatedHours) return Math.min(LONGEST, Math.ceil((estimatedHours * 2) / (sessions || 1)) * 30);
  if (!sizeCm) return UNKNOWN;
  return SITTINGS.find(({ upToCm }) => sizeCm <= upToCm)?.minutes ?? LONGEST;
}

/** How many minutes somebody with these hours works at most in a day. Without hours there is no limit. */
export function longestDay(hours: readonly HoursRule[]): number {
  return hours.length ? Math.max(...hours.map(({ startMin, endMin }) => endMin - startMin)) : Infinity;
}
