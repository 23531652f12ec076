/** Describes a style and shows sample photos by artists who work in it. */
import type { StyleExamples } from '../../../../contract/directory.ts';
import { styleSlugLabel } from '../../domain/brief/brief-labels.ts';
import { STYLE_EXPLANATIONS } from '../../domain/catalog/style-explanations.ts';
import { styleBySlug } from '../../domain/catalog/styles.ts';
import { msg, translate } from '../../domain/translate.ts';
import { stylesFull } from './style-groups.ts';

export interface StyleCta {
  readonly action: 'add' | 'remove' | 'blocked';
  readonly label: string;
}

export interface StyleShot {
  /** If null, a stock image is chosen by `seed` and `styles`. */
  readonly src: string | null;
  readonly seed: string;
  readonly styles: string;
  readonly credit: { readonly slug: string; readonly name: string } | null;
}

export interface StyleInfoCard {
  readonly slug: string;
  readonly name: string;
  readonly description: string;
  readonly shots: readonly StyleShot[];
  readonly creditNote: string;
  readonly cta: StyleCta;
}

export interface GalleryStyle {
  readonly slug: string;
  readonly name: string;
  readonly seed: string;
  readonly short: string;
  readonly on: boolean;
}

const STYLE_CREDIT_NOTE = msg(
  'Esempi di artisti su Vellora, pubblicati con il loro consenso. Tocca il nome per aprire il profilo.',
);
const STYLE_NO_CREDIT_NOTE = msg(
  'Nessun artista su Vellora lavora ancora questo stile: gli esempi sono illustrativi.',
);

const SHOT_COUNT = 3;

export function styleCta({ styleSlugs }: { readonly styleSlugs: readonly string[] }, slug: string): StyleCta {
  const style = styleSlugLabel(slug);
  if (styleSlugs.includes(slug)) return { action: 'remove', label: translate('Togli {style}', { style }) };
  if (stylesFull(styleSlugs)) return { action: 'blocked', label: translate('Hai già tre stili') };
  return { action: 'add', label: translate('Seleziona {style}', { style }) };
}

export function styleGallery(chosen: readonly string[]): GalleryStyle[] {
  return Object.entries(STYLE_EXPLANATIONS).map(([slug, { title, short }]) => ({
    slug,
    name: styleSlugLabel(slug),
    seed: title,
    short: translate(short),
    on: chosen.includes(slug),
  }));
}

/** `examples` is null until they are loaded, or if that failed. */
export function styleInfoCard(
  slug: string,
  chosen: readonly string[],
  examples: StyleExamples | null = null,
): StyleInfoCard {
  const name = styleBySlug(slug)?.name ?? slug;
  const shots = Array.from({ length: SHOT_COUNT }, (_, index): StyleShot => {
    const example = examples?.items[index];
    const artist = example?.artist;
    return {
      src: example?.imageUrl ?? null,
      seed: `${name} ${index + 1}`,
      styles: name,
      credit: artist ? { slug: artist.slug, name: artist.displayName } : null,
    };
  });
  const hasCredit = shots.some(({ credit }) => credit !== null);
  const description = STYLE_EXPLANATIONS[slug]?.description;
  return {
    slug,
    name: styleSlugLabel(slug),
    description: description ? translate(description) : '',
    shots,
    creditNote: examples ? translate(hasCredit ? STYLE_CREDIT_NOTE : STYLE_NO_CREDIT_NOTE) : '',
    cta: styleCta({ styleSlugs: chosen }, slug),
  };
}
