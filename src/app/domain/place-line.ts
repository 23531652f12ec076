import type { Place } from '../../../contract/projects.ts';
import { joinParts, joinWithCommas } from './short-texts.ts';
import { translate } from './translate.ts';

/** "Ago Nero · Via Torino 5, Milano" */
export function placeLine(place: Place | null): string {
  return place ? joinParts(place.venue?.trim(), studioAddressLine(place)) : '';
}

/** Tells the client that the artist won't be at the agreed place, and hasn't named another one. */
export const lostPlaceLines = (artist: string): string[] => [
  translate('{artist} quel giorno non ci sarà.', { artist }),
  agreeAnewText(artist),
];

export const agreeAnewText = (artist: string): string =>
  translate('Accordati con {artist} su un’altra data o un altro posto.', { artist });

/** "Via Torino 5, Milano". Doesn't add the city if the typed address already contains it. */
export function studioAddressLine({ address, city }: Pick<Place, 'address' | 'city'>): string {
  const [street, town] = [address?.trim() ?? '', city?.trim() ?? ''];
  // The street may be named after the city, so only look at what follows the street's name.
  const behind = street.replace(/^[^,\d]+(?=[,\d])/, '').toLowerCase();
  return behind.includes(town.toLowerCase()) ? street : joinWithCommas(street, town);
}
