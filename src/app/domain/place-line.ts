import type { Place } from '../../../contract/projects.ts';
import { joinParts, joinWithCommas } from './short-texts.ts';

/** "Ago Nero · Via Torino 5, Milano" */
export function placeLine(place: Place | null): string {
  return place ? joinParts(place.venue?.trim(), studioAddressLine(place)) : '';
}

/** "Via Torino 5, Milano". Doesn't add the city if the typed address already contains it. */
export function studioAddressLine({ address, city }: Pick<Place, 'address' | 'city'>): string {
  const [street, town] = [address?.trim() ?? '', city?.trim() ?? ''];
  // The street may be named after the city, so only look at what follows the street's name.
  const behind = street.replace(/^[^,\d]+(?=[,\d])/, '').toLowerCase();
  return behind.includes(town.toLowerCase()) ? street : joinWithCommas(street, town);
}
