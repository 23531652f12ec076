/** Form in which the staff creates a page for an artist who hasn't joined yet. */
import type { UnclaimedProfile, UnclaimedProfileBody } from '../../../../../contract/admin.ts';
import { UNCLAIMED_LIMITS } from '../../../../../contract/limits.ts';
import { styleDisplayName } from '../../../domain/catalog/style-names.ts';
import { STYLES, styleBySlug } from '../../../domain/catalog/styles.ts';
import { typedWebLink } from '../../../domain/contacts/web-link.ts';
import { foldAccents, slugify } from '../../../domain/slug.ts';
import { translate } from '../../../domain/translate.ts';

export interface UnclaimedForm {
  readonly displayName: string;
  readonly where: string;
  readonly city: string;
  readonly instagram: string;
  readonly sourceText: string;
  readonly sourceUrl: string;
  readonly styleSlugs: readonly string[];
}

export const EMPTY_FORM: UnclaimedForm = {
  displayName: '',
  where: '',
  city: '',
  instagram: '',
  sourceText: '',
  sourceUrl: '',
  styleSlugs: [],
};

type FormErrors = Partial<Record<keyof UnclaimedForm, string>>;

/** Returns the errors by field, in the order in which they are shown. */
export function checkUnclaimedForm(form: UnclaimedForm, known: readonly UnclaimedProfile[]): FormErrors {
  const texts = {
    displayName: nameError(form.displayName.trim(), known),
    where: whereError(form.where.trim()),
    city: form.city.trim().length > UNCLAIMED_LIMITS.city && translate('La città sta in 80 caratteri.'),
    instagram:
      !/^[A-Za-z0-9._]{0,30}$/.test(normalInstagram(form.instagram)) &&
      translate('Scrivi il nome utente Instagram, senza spazi.'),
    sourceText:
      form.sourceText.trim().length > UNCLAIMED_LIMITS.sourceText &&
      translate('La fonte sta in 300 caratteri.'),
    sourceUrl:
      form.sourceUrl.trim() &&
      (typedWebLink(form.sourceUrl)?.length ?? Infinity) > UNCLAIMED_LIMITS.sourceUrl &&
      translate('Il link della fonte non è un indirizzo web.'),
    styleSlugs: form.styleSlugs.length > UNCLAIMED_LIMITS.styles && translate('Al massimo 6 stili.'),
  };
  return Object.fromEntries(Object.entries(texts).filter(([, text]) => text)) as FormErrors;
}

function nameError(name: string, known: readonly UnclaimedProfile[]): string | undefined {
  if (!name) return translate('Scrivi il nome del tatuatore.');
  if (name.length > UNCLAIMED_LIMITS.displayName) return translate('Il nome sta in 80 caratteri.');
  const slug = slugify(name);
  if (!slug) return translate('Il nome deve avere almeno una lettera o un numero.');
  const same = known.find((page) => page.slug === slug);
  return same && translate('C’è già una pagina con questo nome: {name}.', { name: same.displayName });
}

function whereError(where: string): string | undefined {
  if (!where) return translate('Scrivi da dove viene: una città, un paese.');
  return where.length > UNCLAIMED_LIMITS.where
    ? translate('«Da dove viene» sta in 120 caratteri.')
    : undefined;
}

/** Returns the bare user name, even if the URL of a profile was typed. */
export function normalInstagram(typed: string): string {
  const text = typed.trim();
  const [, name] = /^(?:https?:\/\/)?(?:www\.)?instagram\.com\/([^/?#\s]*)/i.exec(text) ?? [];
  return (name ?? text).replace(/^@+/, '');
}

export function unclaimedBody(form: UnclaimedForm): UnclaimedProfileBody {
  return {
    displayName: form.displayName.trim(),
    where: form.where.trim(),
    city: form.city.trim() || null,
    instagram: normalInstagram(form.instagram) || null,
    styleSlugs: [...form.styleSlugs],
    sourceText: form.sourceText.trim() || null,
    sourceUrl: form.sourceUrl.trim() ? typedWebLink(form.sourceUrl) : null,
  };
}

export function toggleUnclaimedStyle(picked: readonly string[], slug: string): readonly string[] {
  if (picked.includes(slug)) return picked.filter((other) => other !== slug);
  return picked.length < UNCLAIMED_LIMITS.styles && styleBySlug(slug) ? [...picked, slug] : picked;
}

const MOST_MATCHES = 8;

/** Finds styles by their Italian or translated name. Leaves out those already picked. */
export function styleMatches(query: string, picked: readonly string[]): { slug: string; name: string }[] {
  const wanted = foldAccents(query).trim();
  if (!wanted) return [];
  return STYLES.filter(
    (style) =>
      !picked.includes(style.slug) &&
      [style.name, styleDisplayName(style)].some((name) => foldAccents(name).includes(wanted)),
  )
    .slice(0, MOST_MATCHES)
    .map((style) => ({ slug: style.slug, name: styleDisplayName(style) }));
}
