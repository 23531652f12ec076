import type { Named } from '../../../../contract/shared.ts';
import { styleDisplayName } from '../catalog/style-names.ts';
import { joinWithCommas } from '../short-texts.ts';
import { translate } from '../translate.ts';

/** Returns the photo's `alt` text if it has one. Otherwise, describes the tattoo's style and zone. */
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
