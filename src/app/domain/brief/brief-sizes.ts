/** Sizes of a tattoo on one zone, of one tattoo across several zones, and of separate tattoos. */
import type { Brief, SizeScope } from '../../../../contract/projects.ts';
import { isZonePair } from '../catalog/body-map.ts';
import { clampSizeCm, selectionCapCm, type SizeRange, zoneCapCm } from '../catalog/zone-sizes.ts';

/** The selected zones, and whether they make one tattoo or separate ones. */
export interface ZoneScope {
  /** In the order of selection. */
  readonly zoneSlugs: readonly string[];
  readonly sizeScope: SizeScope | null;
}

export interface BriefSizes extends ZoneScope {
  /** Size of the whole tattoo as the client chose it, even if it doesn't fit the zones. Null until chosen. */
  readonly sizeCm: number | null;
  /** True for a flash design, whose size doesn't depend on the zones. */
  readonly hasFixedSize: boolean;
  /** Size range of the wanted post that the brief responds to. A default size stays within it. */
  readonly sizeRange: SizeRange | null;
  /** Size on each zone, if the zones are separate tattoos. */
  readonly sizeByZone: Readonly<Record<string, number>>;
}

export function storedSizes(brief: Brief): BriefSizes {
  return {
    zoneSlugs: brief.zones.map(({ slug }) => slug),
    sizeScope: brief.sizeScope,
    sizeCm: brief.sizeCm,
    hasFixedSize: brief.entryMode === 'FLASH',
    sizeRange: null,
    sizeByZone: { ...brief.sizeByZone },
  };
}

/** The same zone on both sides of the body counts as one tattoo, unless the client says otherwise. */
export function effectiveScope({ sizeScope, zoneSlugs }: ZoneScope): SizeScope | null {
  if (sizeScope) return sizeScope;
  return zoneSlugs.length === 2 && isZonePair(zoneSlugs[0], zoneSlugs[1]) ? 'ONE' : null;
}

export function scopeSettled(zones: ZoneScope): boolean {
  return zones.zoneSlugs.length < 2 || effectiveScope(zones) !== null;
}

export function isSingleSize(sizes: BriefSizes): boolean {
  return sizes.zoneSlugs.length < 2 || effectiveScope(sizes) === 'ONE';
}

export function combinedSizeCm({ sizeCm, hasFixedSize, sizeRange, zoneSlugs }: BriefSizes): number {
  if (hasFixedSize && sizeCm !== null) return sizeCm;
  return clampSizeCm(sizeCm, selectionCapCm(zoneSlugs), sizeRange);
}

/** Returns the size on each zone, or null unless the client wants separate tattoos. */
export function separateSizes(sizes: BriefSizes): Record<string, number> | null {
  const { zoneSlugs } = sizes;
  if (zoneSlugs.length < 2 || effectiveScope(sizes) !== 'SEPARATE') return null;
  return Object.fromEntries(zoneSlugs.map((slug) => [slug, zoneSizeCm(sizes, slug)]));
}

/** Returns a single size for the project. For separate tattoos, this is the size of the largest one. */
export function projectSizeCm(sizes: BriefSizes): number | null {
  const separate = separateSizes(sizes);
  if (separate) return Math.max(...Object.values(separate));
  return sizes.zoneSlugs.length ? combinedSizeCm(sizes) : sizes.sizeCm;
}

/**
 * Returns the stored size if the client chose it. Returns null if it is only a default, so that it keeps following the
 * zones. `known` is this device's copy of the brief, which can tell the two apart. Without a matching copy, a size
 * equal to the default counts as not chosen.
 */
export function chosenSizeCm(stored: BriefSizes, known: BriefSizes | undefined): number | null {
  const { sizeCm, zoneSlugs, hasFixedSize } = stored;
  if (known && projectSizeCm(known) === sizeCm) return known.sizeCm;
  if (hasFixedSize || !zoneSlugs.length) return sizeCm;
  const isOpen = separateSizes(stored) !== null || sizeCm === combinedSizeCm({ ...stored, sizeCm: null });
  return isOpen ? null : sizeCm;
}

export function zoneSizeCm(sizes: BriefSizes, slug: string): number {
  if (isSingleSize(sizes)) return combinedSizeCm(sizes);
  const capCm = zoneCapCm(slug);
  const ownCm = sizes.sizeByZone[slug];
  return ownCm === undefined ? clampSizeCm(sizes.sizeCm, capCm, sizes.sizeRange) : Math.min(ownCm, capCm);
}

/**
 * Returns one size, or one for each separate tattoo. Empty until the client has said whether several zones are one
 * tattoo.
 */
function sizeList(sizes: BriefSizes): number[] {
  const { zoneSlugs } = sizes;
  if (!zoneSlugs.length || !scopeSettled(sizes)) return [];
  return isSingleSize(sizes) ? [combinedSizeCm(sizes)] : zoneSlugs.map((slug) => zoneSizeCm(sizes, slug));
}

/** "22 cm", or "8 cm / 12 cm" for separate tattoos. */
export function sizesText(sizes: BriefSizes): string {
  return sizeList(sizes)
    .map((cm) => `${cm} cm`)
    .join(' / ');
}
