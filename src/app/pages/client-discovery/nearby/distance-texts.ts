import { formatDistance } from '../../../domain/measures.ts';

/** Nobody is nearer than a walk round the corner. */
const MIN_SHOWN_DISTANCE_KM = 0.1;

/** Distances lie between cities: within one there is none to tell. */
export function distanceText(km: number | null): string {
  return km ? formatDistance(Math.max(km, MIN_SHOWN_DISTANCE_KM)) : '';
}

/** The same for the middle of a line: number and unit stay together. */
export function distanceTextNoBreak(km: number | null): string {
  return distanceText(km).replace(' ', '\u00a0');
}
