import { percentOf } from '../percent.ts';
import { findZone } from './body-map.ts';
import { zoneCapCm } from './zone-sizes.ts';

/** The outline on which a size is previewed. */
export interface ZonePreviewShape {
  /** Length in centimetres, equal to the zone's largest recommended size. */
  readonly L: number;
  /** Width in centimetres. */
  readonly W: number;
  /** Corner radius as a CSS value. */
  readonly r: string;
}

/** Outlines by words in the zone's name. The first match applies. */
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
