/** The styles and moods in the wizard, grouped by family. */
import { MAX_STYLES } from '../../../../contract/limits.ts';
import { moodSlugLabel, styleSlugLabel } from '../../domain/brief/brief-labels.ts';
import { MOOD_FAMILIES } from '../../domain/catalog/moods.ts';
import { STYLE_FAMILIES, styleBySlug } from '../../domain/catalog/styles.ts';
import { translate } from '../../domain/translate.ts';
import { isMoodFamilyFull } from './answer-changes.ts';
import { MAX_MOODS_PER_FAMILY } from './brief-answers.ts';

export interface StyleItem {
  readonly slug: string;
  readonly name: string;
  readonly on: boolean;
  /** Whether the style can't be chosen because the maximum number is reached. */
  readonly blocked: boolean;
  /** Whether there is a sheet that explains the style. */
  readonly hasInfo: boolean;
}

export interface StyleGroup {
  readonly id: string;
  readonly name: string;
  readonly items: readonly StyleItem[];
  /** Label of the button that expands or collapses the family. Null if it has no more styles. */
  readonly moreLabel: string | null;
  readonly expanded: boolean;
}

export interface MoodGroup {
  readonly id: string;
  readonly name: string;
  /** Number of chosen moods and their maximum: "1 / 2". */
  readonly rule: string;
  readonly items: readonly {
    readonly slug: string;
    readonly name: string;
    readonly on: boolean;
    readonly full: boolean;
  }[];
}

/** Number of styles shown in a family until it is expanded. */
const SHORT_LIST = 3;

export function stylesFull(chosen: readonly string[]): boolean {
  return chosen.length >= MAX_STYLES;
}

export function briefStyleGroups(
  search: string,
  chosen: readonly string[],
  expandedFamilies: Readonly<Record<string, boolean>>,
): StyleGroup[] {
  const query = search.trim().toLowerCase();
  const isFull = stylesFull(chosen);
  return STYLE_FAMILIES.map(({ id, name, styleSlugs }) => {
    const found = styleSlugs
      .flatMap((slug) => styleBySlug(slug) ?? [])
      .map((style) => ({ ...style, shown: styleSlugLabel(style.slug) }))
      .filter((style) => [style.shown, style.name].some((text) => text.toLowerCase().includes(query)));
    const isUnfolded = !query && expandedFamilies[id] === true;
    const items = query || isUnfolded ? found : found.slice(0, SHORT_LIST);
    const hidden = found.length - items.length;
    const expanded = isUnfolded && found.length > SHORT_LIST;
    return {
      id,
      name: translate(name),
      items: items.map(({ slug, shown, hasInfo }) => {
        const on = chosen.includes(slug);
        return { slug, name: shown, on, blocked: !on && isFull, hasInfo };
      }),
      moreLabel: hidden ? moreText(hidden) : expanded ? translate('Mostra meno') : null,
      expanded,
    };
  }).filter(({ items }) => items.length > 0);
}

const moreText = (count: number) =>
  count === 1 ? translate('Mostra un altro') : translate('Mostra altri {n}', { n: count });

export function stylesCountText(count: number): string {
  return count === 1
    ? translate('Uno stile scelto · fino a 3')
    : translate('{n} stili scelti · fino a 3', { n: count });
}

export function moodFamilyGroups(chosen: readonly string[]): MoodGroup[] {
  return MOOD_FAMILIES.map(({ id, name, moods }) => {
    const isFull = isMoodFamilyFull(chosen, id);
    const count = moods.filter(({ slug }) => chosen.includes(slug)).length;
    return {
      id,
      name: translate(name),
      rule: `${count} / ${MAX_MOODS_PER_FAMILY}`,
      items: moods.map(({ slug }) => {
        const on = chosen.includes(slug);
        return { slug, name: moodSlugLabel(slug), on, full: !on && isFull };
      }),
    };
  });
}
