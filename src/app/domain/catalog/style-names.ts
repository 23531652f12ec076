import { currentLocale, isItalianLocale } from '../translate.ts';
import { findStyle, styleBySlug } from './styles.ts';

export interface StyleName {
  readonly slug?: string | null;
  /** Italian name. */
  readonly name: string;
}

export function styleDisplayName({ slug, name }: StyleName): string {
  if (isItalianLocale() || !slug) return name;
  return findStyle(slug)?.label[currentLocale()] ?? name;
}

export function styleNameBySlug(slug: string | null): string | null {
  const style = slug ? styleBySlug(slug) : undefined;
  return style ? styleDisplayName(style) : null;
}

/** Returns the style's name for use within a sentence. */
export function styleInlineName(style: StyleName): string {
  return isItalianLocale() ? style.name.toLocaleLowerCase('it') : styleDisplayName(style);
}

/** Translates the names of a record's styles. */
export function localizeStyles<T extends StyleName>(styles: readonly T[] | null | undefined): T[] {
  return (styles ?? []).map((style) => ({ ...style, name: styleDisplayName(style) }));
}
