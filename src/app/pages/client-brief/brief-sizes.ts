/** How large a tattoo is that covers one zone, several, or each of several. */
import type { SizeScope } from '../../../../contract/projects.ts';
import { isZonePair } from '../../domain/body-map.ts';
import { clampSizeCm, selectionCapCm, zoneCapCm } from '../../domain/zone-sizes.ts';
import type { BriefAnswers } from './brief-answers.ts';

type Sizes = Pick<BriefAnswers, 'zoneSlugs' | 'sizeScope' | 'sizeCm' | 'hasFixedSize' | 'sizeByZone'>;

/** The left arm and the right one are one tattoo unless the client says otherwise. */
export function effectiveScope({ sizeScope, zoneSlugs }: Sizes): SizeScope | null {
  if (sizeScope) return sizeScope;
  return zoneSlugs.length === 2 && isZonePair(zoneSlugs[0], zoneSlugs[1]) ? 'ONE' : null;
}

export function scopeSettled(sizes: Sizes): boolean {
  return sizes.zoneSlugs.length < 2 || effectiveScope(sizes) !== null;
}

export function isSingleSize(sizes: Sizes): boolean {
  return sizes.zoneSlugs.length < 2 || effectiveScope(sizes) === 'ONE';
}

export function combinedSizeCm({ sizeCm, hasFixedSize, zoneSlugs }: Sizes): number {
  return hasFixedSize && sizeCm !== null ? sizeCm : clampSizeCm(sizeCm, selectionCapCm(zoneSlugs));
}

export function zoneSizeCm(sizes: Sizes, slug: string): number {
  if (isSingleSize(sizes)) return combinedSizeCm(sizes);
  const capCm = zoneCapCm(slug);
  const ownCm = sizes.sizeByZone[slug];
  return ownCm === undefined ? clampSizeCm(sizes.sizeCm, capCm) : Math.min(ownCm, capCm);
}
