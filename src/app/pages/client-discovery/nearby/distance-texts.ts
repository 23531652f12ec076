import { formatDistance } from '../../../domain/measures.ts';

/** Shorter distances are rounded up to this one. */
const MIN_SHOWN_DISTANCE_KM = 0.1;

/**
 * Returns an empty string for 0 and null. Distances are measured between cities, so within one city there is
 * none to show.
 */
export function distanceText(km: number | null): string {
  return km ? formatDistance(Math.max(km, MIN_SHOWN_DISTANCE_KM)) : '';
}

/** Like `distanceText`, but with a non-breaking space before the unit, for use within a line. */
export function distanceTextNoBreak(km: number | null): string {
  return distanceText(km).replace(' ', '\u00a0');
}
