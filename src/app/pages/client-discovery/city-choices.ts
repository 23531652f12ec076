/** City search, for a client who picks their own city. */
import { CITIES, citySlug, otherCityNames } from '../../domain/catalog/cities.ts';
import type { CityChoice } from '../../domain/catalog/city-choice.ts';
import { foldAccents } from '../../domain/slug.ts';
import { translate } from '../../domain/translate.ts';
import type { LocateResult, OriginSource } from './origin.ts';

/** Large cities, offered before anything is typed. */
const LEADING_CITIES = [
  'Roma',
  'Milano',
  'Napoli',
  'Torino',
  'Palermo',
  'Genova',
  'Bologna',
  'Firenze',
  'Bari',
  'Catania',
  'Venezia',
  'Verona',
];
const CITY_CHOICE_MAX = 30;

const ITALIAN_CITY_CHOICES: readonly CityChoice[] = CITIES.filter(({ country }) => country === 'IT')
  .map(({ name, slug }) => ({ name, slug }))
  .sort((one, other) => place(one) - place(other) || one.name.localeCompare(other.name, 'it'));

function place({ name }: CityChoice): number {
  const index = LEADING_CITIES.indexOf(name);
  return index < 0 ? LEADING_CITIES.length : index;
}

/** Normalises a city name for comparison: "L'Aquila" becomes "l aquila". */
function foldCityName(name: string | null | undefined): string {
  return foldAccents(name ?? '')
    .replace(/[^a-z0-9]+/g, ' ')
    .trim();
}

export function sameCityName(one: string | null | undefined, other: string | null | undefined): boolean {
  const folded = foldCityName(one);
  return folded !== '' && folded === foldCityName(other);
}

/**
 * Returns the matching cities. Names with a word that starts with the query come first. Without a query,
 * returns the current city and the large ones.
 */
export function cityChoices(
  query: string,
  current: string | null,
  list: readonly CityChoice[] = ITALIAN_CITY_CHOICES,
  max = CITY_CHOICE_MAX,
): CityChoice[] {
  const typed = foldCityName(query);
  if (!typed) return leadingChoices(current?.trim() ?? '', list);
  const folded = list.map((choice) => ({
    choice,
    names: [foldCityName(choice.name), ...otherCityNames(choice.name)].join(' '),
  }));
  const begins = ({ names }: { names: string }) => ` ${names}`.includes(` ${typed}`);
  const holds = folded.filter(({ names }) => names.includes(typed));
  return [...holds.filter(begins), ...holds.filter((found) => !begins(found))]
    .slice(0, max)
    .map(({ choice }) => choice);
}

function leadingChoices(current: string, list: readonly CityChoice[]): CityChoice[] {
  const leading = list.filter(({ name }) => LEADING_CITIES.includes(name));
  if (!current || leading.some(({ name }) => sameCityName(name, current))) return leading;
  const known = list.find(({ name }) => sameCityName(name, current));
  return [known ?? { name: current, slug: citySlug(current) }, ...leading];
}

/** Value of the settings row for the client's city. */
export function cityChoiceLabel(city: string | null | undefined): string {
  return city?.trim() || translate('Scegli');
}

export function cityPickerLead(located: string | null, fallback: string): string {
  return located?.trim()
    ? translate('Da qui misuro le distanze di walk-in, guest spot e convention.')
    : translate(
        'Da qui misuro le distanze di walk-in, guest spot e convention. Finché non la scegli, uso {city}.',
        { city: fallback },
      );
}

export function citySourceNote(source: OriginSource | null): string {
  return source === 'device' ? translate('Dalla tua posizione') : '';
}

export function locateFailureText(result: Exclude<LocateResult, 'found'>, isNative: boolean): string {
  switch (result) {
    case 'denied':
      return isNative
        ? translate('Hai negato la posizione: la riattivi per Vellora nelle impostazioni del telefono.')
        : translate(
            'Il browser blocca la posizione: la sblocchi per questo sito nelle impostazioni del browser.',
          );
    case 'off':
      return translate('La posizione del telefono è spenta: accendila nelle impostazioni e riprova.');
    case 'far':
      return translate('Sei lontano dalle città che conosco: scegli la più vicina qui sotto.');
    case 'unavailable':
      return translate(
        'Non riesco a trovare la tua posizione adesso: riprova tra poco o scegli la città qui sotto.',
      );
  }
}
