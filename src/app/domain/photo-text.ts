import type { Named } from '../../../contract/shared.ts';
import { joinWithCommas } from './short-texts.ts';
import { styleDisplayName } from './style-names.ts';
import { translate } from './translate.ts';

/** What a picture of a tattoo shows, for those who don't see it: its own words or else what is known of it. */
export function photoText(
  what: string,
  {
    alt,
    style,
    zone,
  }: { readonly alt: string | null; readonly style: Named | null; readonly zone: Named | null },
): string {
  return alt || joinWithCommas(what, style && styleDisplayName(style), zone && translate(zone.name));
}
