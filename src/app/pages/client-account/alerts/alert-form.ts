import type { AlertRequest } from '../../../../../contract/discovery.ts';
import { styleDisplayName } from '../../../domain/catalog/style-names.ts';
import { STYLE_LABELS } from '../../../domain/catalog/styles.ts';
import { foldAccents } from '../../../domain/slug.ts';
import { msg } from '../../../domain/translate.ts';

export const ALERT_KINDS = [
  { kind: 'STYLE_RADAR', label: msg('Uno stile') },
  { kind: 'ARTIST_BOOKS', label: msg('Un tatuatore') },
  { kind: 'GUEST_SPOT_CITY', label: msg('Una città') },
] as const;

/** Radius around the city, in kilometres. */
export const ALERT_RADII = [25, 50, 100, 150] as const;

const STYLES_SHOWN_FIRST = 9;

export interface AlertForm {
  readonly kind: (typeof ALERT_KINDS)[number]['kind'];
  readonly styleSlug: string | null;
  readonly radiusKm: (typeof ALERT_RADII)[number];
  /** Style alerts and city alerts share this field, so switching between them keeps the city. */
  readonly city: string;
  readonly artistSlug: string | null;
}

export function emptyAlertForm(city: string): AlertForm {
  return { kind: 'STYLE_RADAR', styleSlug: null, radiusKm: 50, city, artistSlug: null };
}

/** Returns null if a required field is missing. */
export function alertRequestFromForm(form: AlertForm): AlertRequest | null {
  const { kind, styleSlug, radiusKm, artistSlug } = form;
  const city = form.city.trim();
  const hasCity = city.length >= 2;
  switch (kind) {
    case 'STYLE_RADAR':
      return styleSlug && hasCity ? { kind, styleSlug, radiusKm, city } : null;
    case 'ARTIST_BOOKS':
      return artistSlug ? { kind, artistId: artistSlug } : null;
    case 'GUEST_SPOT_CITY':
      return hasCity ? { kind, city } : null;
  }
}

interface StyleChoice {
  readonly slug: string;
  readonly label: string;
}

/** Returns the styles that match the search. The chosen one is always among them. */
export function styleChoices(search: string, showsAll: boolean, chosen: string | null): StyleChoice[] {
  const typed = foldAccents(search).trim();
  const choices = STYLE_LABELS.map((style) => ({ slug: style.slug, label: styleDisplayName(style) }));
  const found = choices
    .filter(({ label }) => foldAccents(label).includes(typed))
    .slice(0, typed || showsAll ? choices.length : STYLES_SHOWN_FIRST);
  const held = choices.filter(({ slug }) => slug === chosen && !found.some((style) => style.slug === slug));
  return [...held, ...found];
}
