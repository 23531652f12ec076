/** Zones, styles and moods: checks the slugs in requests, and looks up their records for responses. */
import type { Named, ZoneRef } from '../../contract/shared.ts';
import { zoneBySlug } from '../../src/app/domain/catalog/body-map.ts';
import { LEGACY_STYLE_MAP } from '../../src/app/domain/catalog/legacy-styles.ts';
import { moodBySlug } from '../../src/app/domain/catalog/moods.ts';
import { currentStyleSlug, styleBySlug } from '../../src/app/domain/catalog/styles.ts';
import { HttpError } from '../base/errors.ts';

export const zonesOf = (slugs: readonly string[]): ZoneRef[] =>
  slugs.flatMap((slug) => {
    const zone = zoneBySlug(slug);
    return zone ? [{ slug, name: zone.name, regionId: zone.regionId }] : [];
  });
export const stylesOf = (slugs: readonly string[]): Named[] =>
  slugs.flatMap((slug) => named(slug, styleBySlug(slug)));
export const moodsOf = (slugs: readonly string[]): Named[] =>
  slugs.flatMap((slug) => named(slug, moodBySlug(slug)));

const named = (slug: string, value: { name: string } | undefined): Named[] =>
  value ? [{ slug, name: value.name }] : [];

export function acceptZones(slugs: readonly string[]): string[] {
  return accept(slugs, (slug) => Boolean(zoneBySlug(slug)));
}

export function acceptMoods(slugs: readonly string[]): string[] {
  return accept(slugs, (slug) => Boolean(moodBySlug(slug)));
}

/** Replaces styles of the previous catalogue with current ones, or with the mood of the same meaning. */
export function acceptStyles(slugs: readonly string[]): { styleSlugs: string[]; moodSlugs: string[] } {
  const found = slugs.map((slug) => {
    const legacy = LEGACY_STYLE_MAP.get(slug);
    const style = styleBySlug(slug) ? slug : legacy?.project;
    if (!style && !legacy) throw new HttpError('INVALID');
    return { style, mood: legacy?.mood };
  });
  return {
    styleSlugs: distinct(found.flatMap(({ style }) => style ?? [])),
    moodSlugs: distinct(found.flatMap(({ mood }) => mood ?? [])),
  };
}

/**
 * Returns the current slug of a style. Also accepts slugs of the previous catalogue. Throws if the style is
 * unknown.
 */
export function knownStyle(slug: string): string {
  const current = currentStyleSlug(slug);
  if (!current) throw new HttpError('INVALID');
  return current;
}

function accept(slugs: readonly string[], isKnown: (slug: string) => boolean): string[] {
  if (!slugs.every(isKnown)) throw new HttpError('INVALID');
  return distinct(slugs);
}

export const distinct = <T>(values: readonly T[]): T[] => [...new Set(values)];
