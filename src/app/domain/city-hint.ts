import { CITIES, cityKey, findCity } from './cities.ts';
import { translate } from './translate.ts';

/** Clients nearby find nobody in a city that isn't listed. Silent while the name may still become a listed one. */
export function cityHint(typed: string): string {
  const key = cityKey(typed);
  const isKnown = findCity(typed) || CITIES.some(({ name }) => cityKey(name).startsWith(key));
  return isKnown ? '' : translate('Non riconosco la città: scegline una vicina.');
}
