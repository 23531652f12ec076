import { percentOf } from '../percent.ts';
import { msg } from '../translate.ts';
import { findZone } from './body-map.ts';

/** Largest size for unknown zones, and while no zone is selected. */
export const DEFAULT_ZONE_CAP_CM = 45;

export type SizePreset = readonly [name: string, cm: number];

export function zoneCapCm(slugOrName: string): number {
  return findZone(slugOrName)?.capCm ?? DEFAULT_ZONE_CAP_CM;
}

/** Returns the largest size that fits on all of the zones. */
export function selectionCapCm(slugsOrNames: readonly string[]): number {
  return slugsOrNames.length ? Math.min(...slugsOrNames.map(zoneCapCm)) : DEFAULT_ZONE_CAP_CM;
}

export function defaultSizeCm(capCm: number): number {
  return percentOf(capCm, 55);
}

/** Returns the smallest size that the slider allows. */
export function sizeStepCm(capCm: number): number {
  return Math.max(3, percentOf(capCm, 8));
}

/** The sizes that a wanted post asks for. */
export interface SizeRange {
  readonly sizeMinCm: number | null;
  readonly sizeMaxCm: number | null;
}

/**
 * Returns `sizeCm` if it fits the zone. Otherwise, returns the default size, adjusted to the range in `asked` but never
 * above `capCm`.
 */
export function clampSizeCm(
  sizeCm: number | null | undefined,
  capCm: number,
  asked?: SizeRange | null,
): number {
  if (sizeCm != null && sizeCm <= capCm) return sizeCm;
  const most = Math.min(capCm, asked?.sizeMaxCm || capCm);
  const least = Math.min(most, asked?.sizeMinCm ?? 0);
  return Math.min(most, Math.max(least, defaultSizeCm(capCm)));
}

/** Up to three sizes to choose from. Leaves out those that hardly differ from the previous one. */
export function sizePresets(capCm: number): SizePreset[] {
  const candidates: SizePreset[] = [
    [msg('Piccolo'), Math.max(3, percentOf(capCm, 25))],
    [msg('Medio'), defaultSizeCm(capCm)],
    [msg('Grande'), percentOf(capCm, 90)],
  ];
  return candidates.reduce<SizePreset[]>(
    (kept, preset) => (kept.length && preset[1] - kept[kept.length - 1][1] < 2 ? kept : [...kept, preset]),
    [],
  );
}

export function sizePresetName(capCm: number, sizeCm: number): string {
  return sizePresets(capCm).find(([, cm]) => cm === sizeCm)?.[0] ?? msg('Personalizzato');
}
