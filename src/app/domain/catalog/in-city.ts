import { translate } from '../translate.ts';

/** "a Milano", "ad Ancona" */
export function formatInCity(city: string): string {
  return translate('a {city}', { city });
}
