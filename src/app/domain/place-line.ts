import type { Place } from '../../../contract/projects.ts';
import { joinParts, joinWithCommas } from './short-texts.ts';

/** "Ago Nero · Via Torino 5, Milano" */
export function placeLine(place: Place | null): string {
  return place ? joinParts(place.venue?.trim(), studioAddressLine(place)) : '';
}

/** "Via Torino 5, Milano", also when whoever typed the address has named the city in it. */
export function studioAddressLine({ address, city }: Pick<Place, 'address' | 'city'>): string {
  const [street, town] = [address?.trim() ?? '', city?.trim() ?? ''];
  // A street may be called like the city: what counts comes behind its name.
  const behind = street.replace(/^[^,\d]+(?=[,\d])/, '').toLowerCase();
  return behind.includes(town.toLowerCase()) ? street : joinWithCommas(street, town);
}
