/** How large a tattoo is that covers one zone, several, or each of several. */
import type { Brief, SizeScope } from '../../../contract/projects.ts';
import { isZonePair } from './body-map.ts';
import { clampSizeCm, selectionCapCm, type SizeRange, zoneCapCm } from './zone-sizes.ts';

/** Where a tattoo goes, and whether several zones are one. */
export interface ZoneScope {
  /** In the order picked. */
  readonly zoneSlugs: readonly string[];
  readonly sizeScope: SizeScope | null;
}

export interface BriefSizes extends ZoneScope {
  /** Of the whole piece, as the client chose it: it may not fit the zones. Null: nobody chose one. */
  readonly sizeCm: number | null;
  /** A design has its size already: no zone changes it. */
  readonly hasFixedSize: boolean;
  /** Of the wanted post that it answers: a size that nobody chose lies within. */
  readonly sizeRange: SizeRange | null;
  /** Of each zone, when the zones are separate tattoos. */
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

/** The left arm and the right one are one tattoo unless the client says otherwise. */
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

/** A size for each zone, where the client wants separate tattoos. */
export function separateSizes(sizes: BriefSizes): Record<string, number> | null {
  const { zoneSlugs } = sizes;
  if (zoneSlugs.length < 2 || effectiveScope(sizes) !== 'SEPARATE') return null;
  return Object.fromEntries(zoneSlugs.map((slug) => [slug, zoneSizeCm(sizes, slug)]));
}

/** The size that stands for the project: of separate tattoos, that of the largest. */
export function projectSizeCm(sizes: BriefSizes): number | null {
  const separate = separateSizes(sizes);
  if (separate) return Math.max(...Object.values(separate));
  return sizes.zoneSlugs.length ? combinedSizeCm(sizes) : sizes.sizeCm;
}

/**
 * What the client chose of a stored size. One that nobody chose stays open, so that it goes with the zones: the
 * device may know which it is, else it is one that looks like it.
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

/** One size, or one for each zone. None while it is open whether several zones are one tattoo. */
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
