import { styleDisplayName } from './style-names.ts';
import { STYLE_FAMILIES, type Style, type StyleFamily, STYLES } from './styles.ts';
import { translate } from './translate.ts';

/** A family with those of its styles that a search left. */
export interface StyleFamilyGroup {
  readonly id: string;
  readonly name: string;
  readonly items: readonly { readonly slug: string; readonly name: string }[];
}

/** The styles whose shown name holds the search text, by family; families without any are left out. */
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
