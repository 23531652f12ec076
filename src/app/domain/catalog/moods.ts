import { lazy } from '../lazy.ts';
import { everywhere, localized, type LocalizedText } from '../locales.ts';
import { slugify } from '../slug.ts';
import { msg } from '../translate.ts';

interface MoodFamilySource {
  readonly id: string;
  readonly name: string;
  readonly labels: readonly LocalizedText[];
}

export interface Mood {
  readonly slug: string;
  /** Italian name, which is also the stored value. */
  readonly name: string;
  readonly familyId: string;
  readonly label: LocalizedText;
}

export interface MoodFamily {
  readonly id: string;
  readonly name: string;
  readonly moods: readonly Pick<Mood, 'slug' | 'name'>[];
}

export const MOOD_CATALOGUE: readonly MoodFamilySource[] = [
  {
    id: 'atmosfera',
    name: msg('Atmosfera'),
    labels: [
      everywhere('Dark'),
      localized('Horror', 'Horror', 'Terror', 'Horreur', 'Horror'),
      localized('Medievale', 'Medieval', 'Medieval', 'Médiéval', 'Mittelalterlich'),
      localized('Sacro', 'Sacred', 'Sagrado', 'Sacré', 'Sakral'),
      localized('Surreale', 'Surreal', 'Surrealista', 'Surréaliste', 'Surreal'),
      localized('Onirico', 'Dreamlike', 'Onírico', 'Onirique', 'Traumhaft'),
      localized('Romantico', 'Romantic', 'Romántico', 'Romantique', 'Romantisch'),
      localized('Ironico', 'Ironic', 'Irónico', 'Ironique', 'Ironisch'),
    ],
  },
  {
    id: 'soggetto',
    name: msg('Soggetto'),
    labels: [
      localized('Botanico', 'Botanical', 'Botánico', 'Botanique', 'Botanisch'),
      localized('Animali', 'Animals', 'Animales', 'Animaux', 'Tiere'),
      localized('Insetti', 'Insects', 'Insectos', 'Insectes', 'Insekten'),
      everywhere('Anime'),
      everywhere('Cartoon'),
      localized('Mitologia', 'Mythology', 'Mitología', 'Mythologie', 'Mythologie'),
      localized('Occulto', 'Occult', 'Oculto', 'Occulte', 'Okkult'),
      localized('Nautico', 'Nautical', 'Náutico', 'Nautique', 'Maritim'),
      localized('Ritratti', 'Portraits', 'Retratos', 'Portraits', 'Porträts'),
    ],
  },
];

export const MOODS: readonly Mood[] = /* @__PURE__ */ MOOD_CATALOGUE.flatMap(({ id, labels }) =>
  labels.map((label) => ({ slug: slugify(label.it), name: label.it, familyId: id, label })),
);

export const MOOD_FAMILIES: readonly MoodFamily[] = /* @__PURE__ */ MOOD_CATALOGUE.map(({ id, name }) => ({
  id,
  name,
  moods: MOODS.filter((mood) => mood.familyId === id).map((mood) => ({ slug: mood.slug, name: mood.name })),
}));

const moodsBySlug = /* @__PURE__ */ lazy(() => new Map(MOODS.map((mood) => [mood.slug, mood])));

export function moodBySlug(slug: string): Mood | undefined {
  return moodsBySlug().get(slug);
}
