import { translate } from '../translate.ts';
import { styleDisplayName } from './style-names.ts';
import { STYLE_FAMILIES, type Style, type StyleFamily, STYLES } from './styles.ts';

/** A style family, with only those styles that match a search. */
export interface StyleFamilyGroup {
  readonly id: string;
  readonly name: string;
  readonly items: readonly { readonly slug: string; readonly name: string }[];
}

/** Finds the styles whose translated name contains the search text, grouped by family. Leaves out empty families. */
export function styleFamilyGroups(
  search: string,
  families: readonly StyleFamily[] = STYLE_FAMILIES,
  styles: readonly Style[] = STYLES,
): StyleFamilyGroup[] {
  const wanted = search.trim().toLowerCase();
  const bySlug = new Map(styles.map((style) => [style.slug, style]));
  return families
    .map((family) => ({
      id: family.id,
      name: translate(family.name),
      items: family.styleSlugs
        .flatMap((slug) => bySlug.get(slug) ?? [])
        .map((style) => ({ slug: style.slug, name: styleDisplayName(style) }))
        .filter(({ name }) => name.toLowerCase().includes(wanted)),
    }))
    .filter(({ items }) => items.length > 0);
}

export function noStyleHits(search: string, groups: readonly StyleFamilyGroup[]): boolean {
  return search.trim() !== '' && groups.length === 0;
}
