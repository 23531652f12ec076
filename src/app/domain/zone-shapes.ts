import { findZone } from './body-map.ts';
import { percentOf } from './percent.ts';
import { zoneCapCm } from './zone-sizes.ts';

/** The outline on which a size is previewed. */
export interface ZonePreviewShape {
  /** The long side in centimetres, equal to the zone's cap. */
  readonly L: number;
  /** The width in centimetres. */
  readonly W: number;
  /** The corner radius as a style value. */
  readonly r: string;
}

/** The first row whose words stand in a zone's name gives its width in percent of its length. */
const OUTLINES = [
  {
    words: /testa|viso|guancia|fronte|mento|orecchi|nuca|collo/i,
    widthPercent: 82,
    radius: '46% 46% 40% 40%',
  },
  { words: /schiena|torace|addome|petto|fianco|glute|bacino|costat/i, widthPercent: 80, radius: '20px' },
  {
    words: /mano|piede|polso|caviglia|ginocchio|gomito|spalla|scapola|dito|dita/i,
    widthPercent: 88,
    radius: '40%',
  },
  { words: /\binter[ao]\b|manica/i, widthPercent: 30, radius: '999px' },
];

const LIMB = { widthPercent: 52, radius: '999px' };

export function zonePreviewShape(slugOrName: string): ZonePreviewShape {
  const name = findZone(slugOrName)?.name ?? slugOrName;
  const outline = OUTLINES.find(({ words }) => words.test(name)) ?? LIMB;
  const L = zoneCapCm(slugOrName);
  return { L, W: percentOf(L, outline.widthPercent), r: outline.radius };
}
