import { translate } from '../translate.ts';
import { CITIES, cityKey, findCity } from './cities.ts';

/**
 * Warns about a city that isn't listed, because searches by distance can't find it. Returns an empty string while the
 * typed text may still become a listed name.
 */
export function unknownCityText(typed: string): string {
  const key = cityKey(typed);
  const isKnown = findCity(typed) || CITIES.some(({ name }) => cityKey(name).startsWith(key));
  return isKnown ? '' : translate('Non riconosco la città: scegline una vicina.');
}
