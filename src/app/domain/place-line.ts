import type { Place } from '../../../contract/projects.ts';
import { joinParts, joinWithCommas } from './short-texts.ts';

/** "Ago Nero · Via Torino 5, Milano" */
export function placeLine(place: Place | null): string {
  return place ? joinParts(place.venue?.trim(), joinWithCommas(place.address, place.city)) : '';
}
