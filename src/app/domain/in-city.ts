import { isItalianLocale, translate } from './translate.ts';

/** "a Milano", "ad Ancona" */
export function formatInCity(city: string): string {
  if (!isItalianLocale()) return translate('a {city}', { city });
  return `${/^\s*[aà]/i.test(city) ? 'ad' : 'a'} ${city}`;
}
