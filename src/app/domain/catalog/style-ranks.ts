import { MAX_PAGE_STYLES } from '../../../../contract/limits.ts';
import { translate } from '../translate.ts';
import { styleNameBySlug } from './style-names.ts';

/** The styles on an artist's page, in the order of selection. */
export interface StyleRanks {
  /** Main styles, which count more than secondary ones when requests are matched. */
  readonly primary: readonly string[];
  readonly secondary: readonly string[];
}

/** 0: not selected, 1: main style, 2: secondary style. */
type StyleRank = 0 | 1 | 2;

interface RankedProfile {
  readonly stylesMain: readonly { readonly slug: string }[];
  readonly stylesSecondary: readonly { readonly slug: string }[];
}

export const EMPTY_STYLE_RANKS: StyleRanks = { primary: [], secondary: [] };

export function styleRankOf({ primary, secondary }: StyleRanks, slug: string): StyleRank {
  if (primary.includes(slug)) return 1;
  return secondary.includes(slug) ? 2 : 0;
}

/**
 * Moves a style to its next rank: main, secondary, not selected. Skips ranks that are full. Returns the same object if
 * nothing changes.
 */
export function cycleStyleRank(ranks: StyleRanks, slug: string): StyleRanks {
  const rank = styleRankOf(ranks, slug);
  let next = (rank + 1) % 3;
  if (next === 1 && ranks.primary.length >= MAX_PAGE_STYLES) next = 2;
  if (next === 2 && ranks.secondary.length >= MAX_PAGE_STYLES) next = 0;
  if (next === rank) return ranks;
  const others = (slugs: readonly string[]) => slugs.filter((other) => other !== slug);
  return {
    primary: [...others(ranks.primary), ...(next === 1 ? [slug] : [])],
    secondary: [...others(ranks.secondary), ...(next === 2 ? [slug] : [])],
  };
}

export function styleRanksHint({ primary, secondary }: StyleRanks): string {
  return translate(
    'Principali: {p}, secondari: {s} · massimo tre e tre. Tocca una volta per principale, due per secondario.',
    { p: primary.length, s: secondary.length },
  );
}

export function styleNamesOfRanks({ primary, secondary }: StyleRanks): string[] {
  return [...primary, ...secondary].map((slug) => styleNameBySlug(slug) ?? slug);
}

export function ranksFromProfile({ stylesMain, stylesSecondary }: RankedProfile): StyleRanks {
  return {
    primary: stylesMain.map(({ slug }) => slug),
    secondary: stylesSecondary.map(({ slug }) => slug),
  };
}

export function ranksToPayload({ primary, secondary }: StyleRanks) {
  return { styleSlugs: [...primary], secondaryStyleSlugs: [...secondary] };
}
