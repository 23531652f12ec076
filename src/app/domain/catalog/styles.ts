import { everywhere, localized, type LocaleCode, type LocalizedText } from '../locales.ts';
import { LEGACY_STYLE_MAP } from './legacy-styles.ts';
import { lazy } from '../lazy.ts';
import { slugify } from '../slug.ts';
import type { ThemeId } from './style-themes.ts';
import { msg } from '../translate.ts';

interface StyleSource {
  /** Italian name, which is also the stored value. */
  readonly name: string;
  readonly label: LocalizedText;
  readonly themeId: ThemeId;
  /** Whether the style has an explanation. */
  readonly hasInfo: boolean;
  readonly legacySlugs: readonly string[];
}

interface StyleFamilySource {
  readonly name: string;
  readonly styles: readonly StyleSource[];
}

export interface StyleFamily {
  readonly id: string;
  readonly name: string;
  readonly styleSlugs: readonly string[];
}

export interface Style extends StyleSource {
  readonly slug: string;
  readonly familyId: string;
  /** Index in the catalogue, across all families. */
  readonly position: number;
}

function style(
  label: LocalizedText,
  themeId: ThemeId,
  { hasInfo = false, legacySlugs = [] as readonly string[] } = {},
): StyleSource {
  return { name: label.it, label, themeId, hasInfo, legacySlugs };
}

export const STYLE_CATALOGUE: readonly StyleFamilySource[] = [
  {
    name: msg('Nero e grigio'),
    styles: [
      style(everywhere('Blackwork'), 'blackwork', { hasInfo: true, legacySlugs: ['medieval-engraving'] }),
      style(
        localized('Black & grey', 'Black & grey', 'Black & grey', 'Black & grey', 'Black & Grey'),
        'realistic',
        { hasInfo: true },
      ),
      style(everywhere('Dotwork'), 'blackwork', { hasInfo: true }),
      style(everywhere('Blackout'), 'blackwork'),
      style(everywhere('Whipshading'), 'blackwork'),
      style(everywhere('Sketch'), 'fineline'),
    ],
  },
  {
    name: msg('Fine e minimale'),
    styles: [
      style(everywhere('Fineline'), 'fineline', { hasInfo: true }),
      style(localized('Minimal', 'Minimal', 'Minimalista', 'Minimaliste', 'Minimal'), 'fineline'),
      style(
        localized('Micro-realismo', 'Micro-realism', 'Microrrealismo', 'Micro-réalisme', 'Mikrorealismus'),
        'fineline',
      ),
      style(localized('Single line', 'Single line', 'Single line', 'Single line', 'Single Line'), 'fineline'),
      style(everywhere('Handpoke'), 'fineline'),
    ],
  },
  {
    name: msg('Tradizionale'),
    styles: [
      style(everywhere('Traditional'), 'traditional', { hasInfo: true }),
      style(
        localized(
          'Neo-traditional',
          'Neo-traditional',
          'Neotradicional',
          'Néo-traditionnel',
          'Neo-Traditional',
        ),
        'traditional',
        { hasInfo: true, legacySlugs: ['neo-trad'] },
      ),
      style(localized('Giapponese', 'Japanese', 'Japonés', 'Japonais', 'Japanisch'), 'traditional', {
        legacySlugs: ['japanese'],
      }),
      style(everywhere('Chicano'), 'realistic'),
      style(localized('Tribale', 'Tribal', 'Tribal', 'Tribal', 'Tribal'), 'blackwork', {
        legacySlugs: ['tribal'],
      }),
      style(localized('Polinesiano', 'Polynesian', 'Polinesio', 'Polynésien', 'Polynesisch'), 'blackwork'),
      style(localized('Maori', 'Maori', 'Maorí', 'Maori', 'Maori'), 'blackwork'),
    ],
  },
  {
    name: msg('Realismo e illustrativo'),
    styles: [
      style(localized('Realismo', 'Realism', 'Realismo', 'Réalisme', 'Realismus'), 'realistic', {
        hasInfo: true,
        legacySlugs: ['realistic'],
      }),
      style(
        localized('Illustrativo', 'Illustrative', 'Ilustrativo', 'Illustratif', 'Illustrativ'),
        'horror',
        { hasInfo: true, legacySlugs: ['horror', 'surrealism'] },
      ),
      style(localized('Ritratto', 'Portrait', 'Retrato', 'Portrait', 'Porträt'), 'realistic'),
      style(localized('New school', 'New school', 'New school', 'New school', 'New School'), 'traditional'),
    ],
  },
  {
    name: msg('Grafico e ornamentale'),
    styles: [
      style(localized('Ornamentale', 'Ornamental', 'Ornamental', 'Ornemental', 'Ornamental'), 'blackwork', {
        hasInfo: true,
        legacySlugs: ['ornamental'],
      }),
      style(localized('Geometrico', 'Geometric', 'Geométrico', 'Géométrique', 'Geometrisch'), 'blackwork', {
        legacySlugs: ['geometric'],
      }),
      style(everywhere('Mandala'), 'blackwork'),
      style(localized('Astratto', 'Abstract', 'Abstracto', 'Abstrait', 'Abstrakt'), 'fineline'),
      style(
        localized('Biomeccanico', 'Biomechanical', 'Biomecánico', 'Biomécanique', 'Biomechanisch'),
        'horror',
        { legacySlugs: ['biomechanical'] },
      ),
      style(everywhere('Glitch'), 'blackwork'),
    ],
  },
  {
    name: msg('Lettering'),
    styles: [
      style(everywhere('Lettering'), 'realistic'),
      style(localized('Calligrafia', 'Calligraphy', 'Caligrafía', 'Calligraphie', 'Kalligrafie'), 'fineline'),
      style(localized('Gotico', 'Gothic', 'Gótico', 'Gothique', 'Gotisch'), 'medieval'),
      style(
        localized(
          'Numeri e date',
          'Numbers and dates',
          'Números y fechas',
          'Chiffres et dates',
          'Zahlen und Daten',
        ),
        'fineline',
      ),
    ],
  },
  {
    name: msg('Colori e pittorico'),
    styles: [
      style(localized('Acquerello', 'Watercolour', 'Acuarela', 'Aquarelle', 'Aquarell'), 'fineline', {
        hasInfo: true,
        legacySlugs: ['watercolor'],
      }),
      style(
        localized(
          'Realismo a colori',
          'Colour realism',
          'Realismo a color',
          'Réalisme couleur',
          'Farbrealismus',
        ),
        'realistic',
      ),
      style(localized('Trash polka', 'Trash polka', 'Trash polka', 'Trash polka', 'Trash Polka'), 'horror', {
        hasInfo: true,
      }),
      style(localized('Pastello', 'Pastel', 'Pastel', 'Pastel', 'Pastell'), 'fineline'),
    ],
  },
];

export const STYLE_FAMILIES: readonly StyleFamily[] = /* @__PURE__ */ STYLE_CATALOGUE.map((family) => ({
  id: slugify(family.name),
  name: family.name,
  styleSlugs: family.styles.map(({ name }) => slugify(name)),
}));

export const STYLES: readonly Style[] = /* @__PURE__ */ STYLE_CATALOGUE.flatMap((family) =>
  family.styles.map((source) => ({ ...source, slug: slugify(source.name), familyId: slugify(family.name) })),
).map((source, position) => ({ ...source, position }));

export const STYLE_LABELS: readonly Pick<Style, 'slug' | 'name' | 'label' | 'themeId'>[] = STYLES;

const stylesBySlug = /* @__PURE__ */ lazy(() => new Map(STYLES.map((style) => [style.slug, style])));

/** Only finds current slugs, unlike `findStyle`. */
export function styleBySlug(slug: string): Style | undefined {
  return stylesBySlug().get(slug);
}

/** Also finds slugs of the earlier catalogue. Returns the style that replaced them on artists' profiles. */
export function findStyle(slug: string): Style | undefined {
  return styleBySlug(slug) ?? styleBySlug(LEGACY_STYLE_MAP.get(slug)?.artist ?? '');
}

export function currentStyleSlug(slug: string | null | undefined): string | null {
  return findStyle(slug ?? '')?.slug ?? null;
}

export function styleLabelIn(slug: string, locale: LocaleCode): string {
  return findStyle(slug)?.label[locale] ?? slug;
}
