import { styleDisplayName } from '../../domain/catalog/style-names.ts';
import { STYLES } from '../../domain/catalog/styles.ts';

/** The most popular styles by their Italian names, in display order. */
export const QUICK_STYLE_NAMES = [
  'Blackwork',
  'Fineline',
  'Ornamentale',
  'Giapponese',
  'Traditional',
  'Realismo',
  'Dotwork',
  'Lettering',
];

export function quickStyles(names: readonly string[] = QUICK_STYLE_NAMES): { slug: string; name: string }[] {
  const find = (wanted: string) => STYLES.find(({ name }) => name.toLowerCase() === wanted.toLowerCase());
  return names
    .flatMap((name) => find(name) ?? [])
    .map((style) => ({ slug: style.slug, name: styleDisplayName(style) }));
}
